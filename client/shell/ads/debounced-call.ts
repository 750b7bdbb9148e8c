import { onScopeDispose } from 'vue'

/** Calls back once nobody has asked for it again for a while. */
export function useDebouncedCall<Args extends unknown[]>(callback: (...args: Args) => void, delayMs: number) {
  let timer: ReturnType<typeof setTimeout> | undefined
  const cancel = () => clearTimeout(timer)
  onScopeDispose(cancel)
  return {
    schedule(...args: Args) {
      cancel()
      timer = setTimeout(() => callback(...args), delayMs)
    },
    cancel,
  }
}
