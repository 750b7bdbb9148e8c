import { computed, ref, type Ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useTypedSearch } from './use-typed-search.ts'

/** The suggestions for a text field: options, or a text that says why there are none. */
export function useSuggestions<Option>(
  text: Ref<string>,
  {
    find,
    beforehand,
    minLength,
  }: {
    find: (query: string) => Promise<readonly Option[]>
    /** Suggestions until enough is typed. */
    beforehand: () => readonly Option[]
    minLength: () => number
  },
) {
  const { t } = useI18n()
  const { answer, state, search, searchNow, stop, clear } = useTypedSearch(find)
  const isActive = ref(false)
  const query = computed(() => text.value.trim())
  const isEnough = computed(() => query.value.length >= minLength())

  watch(
    [query, isActive],
    () => {
      if (!isEnough.value) clear() // results may have changed when the same text is typed again later
      else if (isActive.value) search(query.value)
      else stop()
    },
    { flush: 'sync' }, // otherwise, "no matches" would flash up
  )

  const options = computed(() => {
    if (!isActive.value) return []
    if (!isEnough.value) return beforehand()
    return answer.value?.text === query.value ? answer.value.found : []
  })
  const hasFailed = computed(() => state.value === 'error')
  const note = computed(() => {
    if (!isActive.value || !isEnough.value || options.value.length > 0) return ''
    if (hasFailed.value) return t('globalSearch.failed')
    return state.value === 'loading' ? t('globalSearch.searching') : t('globalSearch.noMatches', { query: query.value })
  })

  return { isActive, query, options, note, hasFailed, retry: () => searchNow(query.value) }
}
