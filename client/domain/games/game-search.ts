import { watchDebounced } from '@vueuse/core'
import { ref, shallowRef } from 'vue'
import { useGamesApi } from './games-api.ts'
import { mapUnifiedSearchHits, type UnifiedGameEntry } from './unified-game-search.ts'

const DEBOUNCE_MS = 250
const MAX_RESULTS = 6

/** Games by what is typed. Answers to an earlier text are dropped. */
export function useGameSearch() {
  const query = ref('')
  const results = shallowRef<readonly UnifiedGameEntry[]>([])
  const isLoading = ref(false)
  const active = ref(0)
  let latest = 0

  async function search(text: string) {
    latest += 1
    const me = latest
    isLoading.value = text !== ''
    const hits = text ? await useGamesApi().searchGamesUnified(text, 0, MAX_RESULTS) : []
    if (me !== latest) return
    results.value = mapUnifiedSearchHits(hits)
    active.value = 0
    isLoading.value = false
  }
  watchDebounced(query, (text) => search(text.trim()), { debounce: DEBOUNCE_MS })

  function move(step: number) {
    const count = results.value.length
    if (count > 0) active.value = (active.value + step + count) % count
  }

  return { query, results, isLoading, active, move }
}
