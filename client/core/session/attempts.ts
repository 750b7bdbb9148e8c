import { retryOnceWhenLost } from '../service/quiet.ts'
import { readStoredJson, writeStored } from '../stored-values.ts'
import { useAuthenticationStore } from './auth-store.ts'

/** Whoever begins the same thing a day later means another one. */
const KEPT_MS = 24 * 60 * 60_000

interface StoredAttempt {
  readonly requestKey: string
  /** In epoch milliseconds. */
  readonly begunAt: number
  /** What the last try asked for, as text. */
  readonly wanted: string
  readonly hasVaried: boolean
}

export interface Attempt {
  /** By which the service knows a request that is repeated, and does only once what it asks. */
  readonly requestKey: string
  /** An earlier try asked for something else: if it was the one that worked, that is what was made. */
  readonly hasVaried: boolean
  /** The thing is made: the next of its kind is another one. */
  end(): void
}

type Attempts = Readonly<Record<string, StoredAttempt>>

/** By the place where they are stored, which the page may not be allowed to use. */
const known = new Map<string, Attempts>()

// Another tab of the player's tries the same things.
window.addEventListener('storage', ({ key }) => known.delete(key ?? ''))

function attemptsAt(place: string): Attempts {
  const stored = known.get(place) ?? (readStoredJson(place) as Attempts | undefined) ?? {}
  return Object.fromEntries(Object.entries(stored).filter(([, { begunAt }]) => Date.now() - begunAt < KEPT_MS))
}

function keep(place: string, attempts: Attempts) {
  known.set(place, attempts)
  writeStored(place, JSON.stringify(attempts))
}

/**
 * One more try of the player's to have something made. Its key belongs to the thing, from whichever dialog they try and
 * also after a reload, until the service has answered: it may have made the thing, and only the answer was lost.
 */
export function beginAttempt(thing: string, wantedNow: object): Attempt {
  const place = `kestova.attempts.${useAuthenticationStore().currentUser?.userId ?? ''}`
  const attempts = attemptsAt(place)
  const wanted = JSON.stringify(wantedNow)
  const before = attempts[thing] ?? { requestKey: crypto.randomUUID(), begunAt: Date.now(), wanted, hasVaried: false }
  const { requestKey } = before
  const hasVaried = before.hasVaried || before.wanted !== wanted
  keep(place, { ...attempts, [thing]: { ...before, wanted, hasVaried } })
  return {
    requestKey,
    hasVaried,
    end() {
      const { [thing]: _, ...others } = attemptsAt(place)
      keep(place, others)
    },
  }
}

/** Has a thing made, once, and as it is wanted now: an earlier try may have made it as it was then. */
export async function makeOnce<Wanted extends object>(
  thing: string,
  wanted: Wanted,
  create: (wanted: Wanted, requestKey: string) => Promise<{ readonly id: string }>,
  update: (id: string, wanted: Wanted) => Promise<unknown>,
) {
  const attempt = beginAttempt(thing, wanted)
  const { id } = await retryOnceWhenLost(() => create(wanted, attempt.requestKey))
  if (attempt.hasVaried) await update(id, wanted)
  attempt.end()
}
