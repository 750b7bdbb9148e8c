import { shallowRef, type Ref } from 'vue'

/** The options that this machine offers; undefined until it has answered, or if it can't. */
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
