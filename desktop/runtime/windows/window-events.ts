/*
 * Keeps the listeners of a window's events in one set per event and calls them synchronously, in
 * the order they were added.
 */
import type { AppWindow, WindowEvents } from '../runtime.ts'

export interface WindowEmitter {
  on: AppWindow['on']
  emit<E extends keyof WindowEvents>(event: E, ...detail: WindowEvents[E] extends void ? [] : [WindowEvents[E]]): void
}

export function createWindowEmitter(): WindowEmitter {
  const listeners = new Map<keyof WindowEvents, Set<(detail: never) => void>>()
  return {
    on(event, listener) {
      const own = listeners.get(event) ?? new Set()
      // A listener added twice for an event is held once, so either returned function removes it.
      listeners.set(event, own.add(listener))
      return () => {
        own.delete(listener)
      }
    },
    emit(event, ...detail) {
      for (const listener of listeners.get(event) ?? []) listener(detail[0] as never)
    },
  }
}
