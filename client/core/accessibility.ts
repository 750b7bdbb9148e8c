/*
 * Keeps three on-off choices in a Pinia store and mirrors them to localStorage, which is read
 * once, when the store is set up.
 */
import { defineStore } from 'pinia'
import { reactive, toRefs } from 'vue'

const KEY = 'kestova.accessibility'

function readStored(): Readonly<Record<string, unknown>> {
  try {
    // A stored "null" parses to null, and Object() makes that an empty record, so the lookups
    // below cannot throw.
    return Object(JSON.parse(localStorage.getItem(KEY) ?? '{}'))
  } catch {
    return {}
  }
}

export const useAccessibilityStore = defineStore('accessibility', () => {
  const stored = readStored()
  // Each choice is on unless exactly false was stored.
  const choices = reactive({
    autoplayVideos: stored['autoplayVideos'] !== false,
    achievementSound: stored['achievementSound'] !== false,
    animations: stored['animations'] !== false,
  })

  const setter = (name: keyof typeof choices) => (on: boolean) => {
    choices[name] = on
    try {
      localStorage.setItem(KEY, JSON.stringify(choices))
    } catch {
      // The choice holds for this visit all the same.
    }
  }

  return {
    ...toRefs(choices),
    setAutoplayVideos: setter('autoplayVideos'),
    setAchievementSound: setter('achievementSound'),
    setAnimations: setter('animations'),
  }
})
