/*
 * Keeps a short list of search terms for each player in a ref and in storage. Every change goes
 * through one function that updates both, and a change of player loads the other list.
 */
import { ref, watch } from 'vue'
import { forgetStored, readStoredJson, writeStored } from '../../core/stored-values.ts'

const MAX_TERMS = 8

/** The player's searches on this machine, newest first. */
export function useRecentSearches(userId: () => string | undefined) {
  const terms = ref<readonly string[]>([])
  // Built anew on each call, so that it follows the current player.
  const key = () => `kestova.recentSearches:${userId() ?? 'guest'}`

  /** Loads them again, because another window may have added some. */
  function reload() {
    const stored = readStoredJson(key())
    terms.value = Array.isArray(stored)
      ? stored.filter((term): term is string => typeof term === 'string').slice(0, MAX_TERMS)
      : []
  }
  watch(userId, reload, { immediate: true })

  function keep(next: readonly string[]) {
    terms.value = next
    if (next.length > 0) writeStored(key(), JSON.stringify(next))
    else forgetStored(key())
  }

  return {
    terms,
    reload,
    add(text: string) {
      const term = text.trim()
      // Ignores case, so "RAIN" moves an earlier "rain" to the front in its new spelling.
      const isOther = (other: string) => other.toLocaleLowerCase() !== term.toLocaleLowerCase()
      if (term) keep([term, ...terms.value.filter(isOther)].slice(0, MAX_TERMS))
    },
    remove: (term: string) => keep(terms.value.filter((other) => other !== term)),
    clear: () => keep([]),
  }
}
