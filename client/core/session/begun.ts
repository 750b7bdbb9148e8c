import { onScopeDispose, watch } from 'vue'
import { forgetStored, readStoredJson, writeStored } from '../stored-values.ts'
import { useAuthenticationStore } from './auth-store.ts'

/** Whoever comes back a day later begins anew. */
const KEPT_MS = 24 * 60 * 60_000

interface Stored<Content> {
  readonly userId: string
  /** In epoch milliseconds. */
  readonly keptAt: number
  readonly content: Content
}

/**
 * Keeps what a player has begun until its editor goes in order. The machine may be shut down before, and asks nobody.
 * `read` answers nothing while there is nothing to keep. `take` gives what was left there the last time, once; `forget` is
 * for a draft that is given up.
 */
export function useBegun<Content extends object>(thing: string, read: () => Content | undefined) {
  const place = `kestova.begun.${thing}`
  const userId = useAuthenticationStore().currentUser?.userId ?? ''
  const stored = readStoredJson(place) as Stored<Content> | undefined
  const isOwn = stored?.userId === userId && Date.now() - stored.keptAt < KEPT_MS
  let left = isOwn ? stored.content : undefined

  function forget() {
    left = undefined
    forgetStored(place)
  }
  function keep() {
    const content = read()
    forget()
    if (content) writeStored(place, JSON.stringify({ userId, keptAt: Date.now(), content } satisfies Stored<Content>))
  }
  watch(() => JSON.stringify(read()), keep) // whatever in it changes
  onScopeDispose(() => {
    if (!left) forget() // what could not be taken yet waits for the next time
  })
  return {
    take() {
      const taken = left
      left = undefined
      return taken
    },
    forget,
  }
}
