import { useDebounceFn } from '@vueuse/core'
import { computed, onScopeDispose, ref } from 'vue'
import type { ActivityFilters } from '../../../domain/activities/activities-api.ts'
import { useActivitiesStore } from '../../../domain/activities/activities-store.ts'

type Range = readonly [low: number, high: number]
type Bound = 'minTotalPlayers' | 'maxTotalPlayers' | 'minRemainingPlayers' | 'maxRemainingPlayers'

const MOST_PLAYERS = 150
export const TOTAL_PLAYERS = [2, MOST_PLAYERS] as const
export const REMAINING_PLAYERS = [0, MOST_PLAYERS] as const
const PAUSE_MS = 300

/** The sliders for the number of players. The list is loaded once both have stopped moving. */
export function usePlayerRanges() {
  const activities = useActivitiesStore()
  const moved = ref<Partial<ActivityFilters>>({})
  const forget = () => (moved.value = {})
  onScopeDispose(forget)

  const send = useDebounceFn(() => {
    const changes = moved.value
    if (Object.keys(changes).length === 0) return
    forget()
    void activities.applyFilters(changes)
  }, PAUSE_MS)

  const rangeOf = (lowest: Bound, highest: Bound, [min, max]: Range) =>
    computed({
      get(): Range {
        const filters = { ...activities.filters, ...moved.value }
        return [filters[lowest] ?? min, filters[highest] ?? max]
      },
      set([low, high]) {
        const changes = { [lowest]: low > min ? low : undefined, [highest]: high < max ? high : undefined }
        moved.value = { ...moved.value, ...changes }
        void send()
      },
    })

  return {
    total: rangeOf('minTotalPlayers', 'maxTotalPlayers', TOTAL_PLAYERS),
    remaining: rangeOf('minRemainingPlayers', 'maxRemainingPlayers', REMAINING_PLAYERS),
    forget,
  }
}
