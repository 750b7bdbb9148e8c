/*
 * Keeps the player's choices on video, sound and animations, and combines them with the system's
 * wish for less motion. Each setter changes the shared reactive object and then stores all of it,
 * while the system's wish is only read.
 */
import { useMediaQuery } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, reactive, toRefs } from 'vue'
import { readStoredJson, writeStored } from '../stored-values.ts'
import { STILLNESS } from './motion.ts'

const KEY = 'kestova.accessibility'

export const useAccessibilityStore = defineStore('accessibility', () => {
  // Object() makes an empty object of null or undefined, so the lookups below can't throw. A
  // choice is off only if false was stored for it.
  const stored: Readonly<Record<string, unknown>> = Object(readStoredJson(KEY))
  const choices = reactive({
    autoplayVideos: stored['autoplayVideos'] !== false,
    achievementSound: stored['achievementSound'] !== false,
    animations: stored['animations'] !== false,
  })

  const isStill = useMediaQuery(STILLNESS)

  const setter = (name: keyof typeof choices) => (on: boolean) => {
    choices[name] = on
    writeStored(KEY, JSON.stringify(choices))
  }

  return {
    ...toRefs(choices),
    /** The system asks for less motion. */
    isStill,
    playsByItself: computed(() => choices.autoplayVideos && !isStill.value),
    setAutoplayVideos: setter('autoplayVideos'),
    setAchievementSound: setter('achievementSound'),
    setAnimations: setter('animations'),
  }
})
