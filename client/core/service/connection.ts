import { createEventHook, tryOnScopeDispose } from '@vueuse/core'

const reconnected = createEventHook<void>()

/** The service can be reached again after a break: what it told in between, nobody has heard. Ends with its scope. */
export function onReconnected(catchUp: () => unknown): void {
  tryOnScopeDispose(reconnected.on(() => void catchUp()).off)
}
export const announceReconnection = () => void reconnected.trigger()

window.addEventListener('online', announceReconnection)
