import { computed, ref, watch } from 'vue'
import { useTypedSearch } from '../../widgets/options/use-typed-search.ts'
import { useGamesApi } from './games-api.ts'

const PAUSE_MS = 250
const MAX_RESULTS = 6

/** Games by what is typed. */
export function useGameSearch() {
  const query = ref('')
  const { answer, state, search, clear } = useTypedSearch(
    (text) => useGamesApi().searchGamesUnified(text, 0, MAX_RESULTS),
    PAUSE_MS,
  )
  const results = computed(() => answer.value?.found ?? [])
  const isLoading = computed(() => state.value === 'loading')
  watch(query, (text) => (text.trim() ? search(text.trim()) : clear()))

  return { query, results, isLoading }
}
