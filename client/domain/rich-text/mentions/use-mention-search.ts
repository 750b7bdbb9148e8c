/*
 * Searches for people while a name is typed and keeps track of the highlighted one. A typed query
 * goes through `findPeople`, and its answer feeds both the list and the keyboard steps.
 */
import { computed, ref, watch } from 'vue'
import { useTypedSearch } from '../../../widgets/options/use-typed-search.ts'
import { globalSearch } from '../../search/global-search.ts'
import { isMentionHandle } from './mention.ts'

const MAX_PEOPLE = 5

async function findPeople(query: string) {
  const { users } = await globalSearch(query)
  // Filters before cutting, so names that can't be mentioned take none of the five places.
  return users.filter(({ displayName }) => isMentionHandle(displayName)).slice(0, MAX_PEOPLE)
}

/** People whose names fit what is being typed; none until the typing pauses. */
export function useMentionSearch() {
  const { answer, search, clear } = useTypedSearch(findPeople)
  const people = computed(() => answer.value?.found ?? [])
  const active = ref(0)
  // A new list may be shorter, so the highlight returns to the first person.
  watch(people, () => (active.value = 0))

  function step(by: 1 | -1) {
    const { length } = people.value
    // Adding the length keeps a step back from going negative: with three people, 0 - 1 + 3 leads
    // to 2, the last.
    active.value = (active.value + by + length) % length
  }

  return { people, active, search, step, clear }
}
