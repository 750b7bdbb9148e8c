import { shallowRef, type Ref } from 'vue'

/** What this machine has to choose from; undefined until it has answered, and where it cannot say. */
export function useOffered<Option>(
  list: (() => Promise<readonly Option[]>) | undefined,
): Ref<readonly Option[] | undefined> {
  const options = shallowRef<readonly Option[]>()
  list?.().then(
    (found) => (options.value = found),
    () => {},
  )
  return options
}
