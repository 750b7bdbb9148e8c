import { createEventHook, tryOnScopeDispose } from '@vueuse/core'

const reconnected = createEventHook<void>()
let isBroken = false

/**
 * The service can be reached again after a break: what it told in between, nobody has heard. Ends with its scope, or by
 * what it answers.
 */
export function onReconnected(catchUp: () => unknown): () => void {
  const { off } = reconnected.on(() => void catchUp())
  tryOnScopeDispose(off)
  return off
}

/** For who hears the service's news: from now on some may be missed. */
export function noteBreak() {
  isBroken = true
}

/** Everything is heard again. However many noticed the break, it ends once. */
export function noteReturn() {
  if (!isBroken) return
  isBroken = false
  void reconnected.trigger()
}

window.addEventListener('offline', noteBreak)
