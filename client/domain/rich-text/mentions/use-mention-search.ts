import { useTimeoutFn } from '@vueuse/core'
import { ref, shallowRef } from 'vue'
import { globalSearch } from '../../search/global-search.ts'
import type { Person } from '../../people/person.ts'
import { isMentionHandle } from './mention.ts'

const SEARCH_DELAY_MS = 300
const MAX_PEOPLE = 5

/** People whose names fit what is being typed; none until the typing pauses. */
export function useMentionSearch() {
  const people = shallowRef<readonly Person[]>([])
  const active = ref(0)
  let question = 0

  async function find(query: string) {
    const asked = ++question
    const found = await globalSearch(query).then(
      ({ users }) => users.filter(({ displayName }) => isMentionHandle(displayName)).slice(0, MAX_PEOPLE),
      () => [],
    )
    if (asked !== question) return
    people.value = found
    active.value = 0
  }
  const timer = useTimeoutFn(find, SEARCH_DELAY_MS, { immediate: false })

  return {
    people,
    active,
    search: (query: string) => timer.start(query),
    step(by: 1 | -1) {
      const { length } = people.value
      active.value = (active.value + by + length) % length
    },
    clear() {
      timer.stop()
      question++
      people.value = []
      active.value = 0
    },
  }
}
