import { createEventHook, tryOnScopeDispose } from '@vueuse/core'

const reconnected = createEventHook<void>()
let isBroken = false

/**
 * Calls `catchUp` when the service can be reached again after a break: its news of the time in between was missed. Ends
 * with the component that calls this, or by the function that it returns.
 */
export function onReconnected(catchUp: () => unknown): () => void {
  const { off } = reconnected.on(() => void catchUp())
  tryOnScopeDispose(off)
  return off
}

/** To be called by whoever receives the service's news: from now on, some may be missed. */
export function noteBreak() {
  isBroken = true
}

/** For a break that may go on: whoever listens asks the service by itself, as no news comes. */
export const catchUp = () => void reconnected.trigger()

/** Everything is heard again. However many noticed the break, it ends once. */
export function noteReturn() {
  if (!isBroken) return
  isBroken = false
  catchUp()
}

window.addEventListener('offline', noteBreak)
