import { onScopeDispose } from 'vue'

const WINDOW_MS = 400

interface DoubleTapOptions {
  onSingle?: (event: MouseEvent) => void
  onDouble: (event: MouseEvent) => void
  windowMs?: number
}

/** Tells one press from two. A single one counts only once no second one can follow. */
export function useDoubleTap({ onSingle, onDouble, windowMs = WINDOW_MS }: DoubleTapOptions) {
  let timer: number | undefined

  function cancel() {
    window.clearTimeout(timer)
    timer = undefined
  }

  function onClick(event: MouseEvent) {
    if (timer !== undefined) {
      cancel()
      return onDouble(event)
    }
    timer = window.setTimeout(() => {
      timer = undefined
      onSingle?.(event)
    }, windowMs)
  }

  onScopeDispose(cancel)
  return { onClick, cancel }
}
