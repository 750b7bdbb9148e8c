import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { type EarnedAchievement, useAchievementsApi } from '../../../domain/achievements/achievements-api.ts'

const showcasedIds = (list: readonly EarnedAchievement[]) =>
  list
    .filter(({ showcased }) => showcased)
    .toSorted((a, b) => (a.sortOrder ?? 0) - (b.sortOrder ?? 0))
    .map(({ achievementId }) => achievementId)

/** Which achievements a profile shows, and in what order, while its owner chooses. */
export const useAchievementsDraft = defineStore('profile-achievements-draft', () => {
  const api = useAchievementsApi()
  const all = shallowRef<readonly EarnedAchievement[]>([])
  const showcased = shallowRef<readonly string[]>([])
  const saved = shallowRef<readonly string[]>([])
  const state = ref<'idle' | 'loading' | 'done' | 'error'>('idle')
  /** Answers to questions of an earlier editing are no longer wanted. */
  let session = 0

  async function load(userId: string) {
    const own = session
    state.value = 'loading'
    try {
      const answer = await api.getAchievements(userId)
      if (own !== session) return
      all.value = answer
      saved.value = showcased.value = showcasedIds(answer)
      state.value = 'done'
    } catch {
      if (own === session) state.value = 'error'
    }
  }

  /** The service shows new ones by itself: they join both lists, and don't count as a change. */
  async function addNewlyEarned(userId: string) {
    const own = session
    const answer = await api.getAchievements(userId).catch(() => []) // they join at the next chance
    if (own !== session || state.value !== 'done' || answer.length === 0) return
    const known = new Set(all.value.map(({ achievementId }) => achievementId))
    const added = showcasedIds(answer.filter(({ achievementId }) => !known.has(achievementId)))
    all.value = answer
    saved.value = [...saved.value, ...added]
    showcased.value = [...showcased.value, ...added]
  }

  const isChanged = computed(() => state.value === 'done' && saved.value.join() !== showcased.value.join())

  return {
    all,
    showcased,
    state,
    /** Those that show, in their order, then the others. */
    ordered: computed(() => {
      const byId = new Map(all.value.map((each) => [each.achievementId, each]))
      const shown = showcased.value.flatMap((id) => byId.get(id) ?? [])
      return [...shown, ...all.value.filter((each) => !shown.includes(each))]
    }),
    load,
    addNewlyEarned,
    toggle(id: string) {
      if (!all.value.some(({ achievementId }) => achievementId === id)) return
      showcased.value = showcased.value.includes(id)
        ? showcased.value.filter((each) => each !== id)
        : [...showcased.value, id]
    },
    move(id: string, step: number) {
      const from = showcased.value.indexOf(id)
      const to = from + step
      if (from < 0 || to < 0 || to >= showcased.value.length) return
      showcased.value = showcased.value.toSpliced(from, 1).toSpliced(to, 0, id)
    },
    changeCount: () => Number(isChanged.value),
    async save(userId: string) {
      if (!isChanged.value) return
      await addNewlyEarned(userId)
      const sent = showcased.value
      await api.updateShowcase(userId, { achievementIds: sent })
      saved.value = sent
    },
    discard: () => void (showcased.value = saved.value),
    reset() {
      session++
      all.value = saved.value = showcased.value = []
      state.value = 'idle'
    },
  }
})
