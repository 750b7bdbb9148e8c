import { useEventListener } from '@vueuse/core'
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { useAchievementsApi, type AchievementProgress } from './achievements-api.ts'
import { onTourVisitReported } from './tour-visits.ts'

/** The signed-in player's achievements, earned and to come. */
export const useAchievementProgressStore = defineStore('achievementProgress', () => {
  const api = useAchievementsApi()
  const items = shallowRef<readonly AchievementProgress[]>([])
  const loadedFor = ref('')
  const loadingFor = ref('')
  let lastUser = ''
  /** Answers to older loads are dropped. */
  let generation = 0

  const onboarding = computed(() => items.value.filter((item) => item.onboarding))
  const onboardingEarned = computed(() => onboarding.value.filter((item) => item.earnedAt).length)
  const unearned = computed(() => items.value.filter((item) => !item.earnedAt))
  const remaining = computed(() => unearned.value.filter((item) => !item.onboarding))
  const phase = computed(() => {
    if (onboarding.value.length === 0) return 'loading'
    return onboardingEarned.value === onboarding.value.length ? 'done' : 'active'
  })

  function clear() {
    generation += 1
    lastUser = ''
    items.value = []
    loadedFor.value = ''
    loadingFor.value = ''
  }

  async function load(userId: string) {
    if (loadedFor.value && loadedFor.value !== userId) clear()
    lastUser = userId
    loadingFor.value = userId
    const own = ++generation
    try {
      const progress = await api.getProgress()
      if (own !== generation) return
      items.value = progress
      loadedFor.value = userId
    } catch {
      // What is shown stays.
    } finally {
      if (own === generation) loadingFor.value = ''
    }
  }

  async function ensureLoaded(userId: string) {
    if (loadedFor.value !== userId && loadingFor.value !== userId) await load(userId)
  }

  async function refresh() {
    if (lastUser) await load(lastUser)
  }

  onSessionEnd('achievement progress', clear)
  onTourVisitReported(() => void refresh())
  // Clips and screenshots are taken while a game has the keyboard.
  useEventListener(window, 'focus', () => phase.value === 'active' && void refresh())

  return {
    items,
    loadedFor,
    loadingFor,
    onboarding,
    onboardingEarned,
    unearned,
    remaining,
    phase,
    load,
    ensureLoaded,
    refresh,
    clear,
  }
})
