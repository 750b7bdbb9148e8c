/*
 * Turns typed text into at most six games and lets a list of them be worked by keyboard.
 * `useGameList` adds to `useGameSearch` a highlight that starts over with each set of results, and
 * a key handler for the text field.
 */
import { computed, ref, watch } from 'vue'
import { useOptionKeys } from '../../widgets/options/use-option-keys.ts'
import { useTypedSearch } from '../../widgets/options/use-typed-search.ts'
import type { Game } from './game.ts'
import { useGamesApi } from './games-api.ts'

const PAUSE_MS = 250
const MAX_RESULTS = 6

/** Finds games by what is typed. */
export function useGameSearch() {
  const query = ref('')
  const { answer, state, search, clear } = useTypedSearch(
    (text) => useGamesApi().searchGamesUnified(text, 0, MAX_RESULTS),
    PAUSE_MS,
  )
  const results = computed(() => answer.value?.found ?? [])
  const loading = computed(() => state.value === 'loading')
  // Text of nothing but spaces clears the results instead of searching.
  watch(query, (text) => (text.trim() ? search(text.trim()) : clear()))

  return { query, results, loading }
}

/** The same for a list that is worked from its text field. */
export function useGameList({ pick, close }: { pick: (game: Game) => void; close: () => void }) {
  const search = useGameSearch()
  const { results } = search
  const keys = useOptionKeys({
    count: () => results.value.length,
    choose(index) {
      const game = results.value[index]
      if (game) pick(game)
    },
    isRound: false,
  })
  // The first row is highlighted, or -1 when there are none.
  watch(results, ({ length }) => (keys.highlighted.value = Math.min(0, length - 1)))

  function onKey(event: KeyboardEvent) {
    if (keys.onKey(event)) return
    // Enter with nothing to choose must not submit a surrounding form.
    if (event.key === 'Enter' || event.key === 'Escape') event.preventDefault()
    if (event.key !== 'Escape') return
    // Keeps an outer dialog from closing on the same Escape.
    event.stopPropagation()
    close()
  }

  return { ...search, keys, onKey }
}
