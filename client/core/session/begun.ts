import { onScopeDispose, watch } from 'vue'
import { forgetStored, readStoredJson, writeStored } from '../stored-values.ts'
import { useAuthenticationStore } from './auth-store.ts'

/** How long an unfinished text is kept. */
const KEPT_MS = 24 * 60 * 60_000

interface Stored<Content> {
  readonly userId: string
  /** In epoch milliseconds. */
  readonly keptAt: number
  readonly content: Content
}

const placeOf = (thing: string) => `kestova.begun.${thing}`

export const currentPlayer = () => useAuthenticationStore().currentUser?.userId ?? ''

/** What this player left there within the last day. */
export function readBegun<Content extends object>(thing: string, userId: string): Content | undefined {
  const stored = readStoredJson(placeOf(thing)) as Stored<Content> | undefined
  const isOwn = stored?.userId === userId && Date.now() - stored.keptAt < KEPT_MS
  return isOwn ? stored.content : undefined
}

export function writeBegun<Content extends object>(thing: string, userId: string, content: Content) {
  writeStored(placeOf(thing), JSON.stringify({ userId, keptAt: Date.now(), content } satisfies Stored<Content>))
}

export const forgetBegun = (thing: string) => forgetStored(placeOf(thing))

/**
 * Keeps an unfinished text in case the machine is shut down, which closes an editor without a question. `read` returns
 * the present contents; undefined when there is nothing to keep. `take` gets what was left there the last time, once.
 * `forget` is for a draft that the player has given up.
 */
export function useBegun<Content extends object>(thing: string, read: () => Content | undefined) {
  const userId = currentPlayer()
  let left = readBegun<Content>(thing, userId)

  function forget() {
    left = undefined
    forgetBegun(thing)
  }
  function keep() {
    const content = read()
    forget()
    if (content) writeBegun(thing, userId, content)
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
