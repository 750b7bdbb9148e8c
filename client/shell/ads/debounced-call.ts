import { useTimeoutFn } from '@vueuse/core'

/** Calls back once nobody has asked for it again for a while. */
export function useDebouncedCall<Args extends unknown[]>(callback: (...args: Args) => void, delayMs: number) {
  const { start, stop } = useTimeoutFn(callback, delayMs, { immediate: false })
  return { schedule: start, cancel: stop }
}
