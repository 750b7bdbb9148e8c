import { defineStore } from 'pinia'
import { computed, shallowRef } from 'vue'
import { type EarnedAchievement, useAchievementsApi } from '../../../domain/achievements/achievements-api.ts'

const showcasedIds = (list: readonly EarnedAchievement[]) =>
  list
    .filter(({ showcased }) => showcased)
    .toSorted((a, b) => (a.sortOrder ?? 0) - (b.sortOrder ?? 0))
    .map(({ achievementId }) => achievementId)

/** Which achievements a profile shows, and in which order, while they are being edited. */
export const useAchievementsDraft = defineStore('profile-achievements-draft', () => {
  const api = useAchievementsApi()
  /** Undefined until they have been loaded. */
  const all = shallowRef<readonly EarnedAchievement[]>()
  const showcased = shallowRef<readonly string[]>([])
  const saved = shallowRef<readonly string[]>([])

  /**
   * The service shows new achievements automatically, so they are added to both lists. That isn't a change by the
   * player.
   */
  function follow(earned: readonly EarnedAchievement[]) {
    const known = new Set(all.value?.map(({ achievementId }) => achievementId))
    const added = showcasedIds(earned.filter(({ achievementId }) => !known.has(achievementId)))
    all.value = earned
    saved.value = [...saved.value, ...added]
    showcased.value = [...showcased.value, ...added]
  }

  const isChanged = computed(() => saved.value.join() !== showcased.value.join())

  return {
    all,
    showcased,
    /** The achievements that are shown, in their order, then the others. */
    ordered: computed(() => {
      const earned = all.value ?? []
      const byId = new Map(earned.map((each) => [each.achievementId, each]))
      const shown = showcased.value.flatMap((id) => byId.get(id) ?? [])
      return [...shown, ...earned.filter((each) => !shown.includes(each))]
    }),
    follow,
    toggle(id: string) {
      if (!all.value?.some(({ achievementId }) => achievementId === id)) return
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
      // Includes achievements that were earned meanwhile, so that saving doesn't hide them.
      const earned = await api.getAchievements(userId).catch(() => undefined)
      if (earned) follow(earned)
      const sent = showcased.value
      await api.updateShowcase(userId, { achievementIds: sent })
      saved.value = sent
    },
    discard: () => void (showcased.value = saved.value),
    reset() {
      all.value = undefined
      saved.value = showcased.value = []
    },
  }
})
