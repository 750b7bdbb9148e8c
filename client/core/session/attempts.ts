import { retryOnceWhenLost } from '../service/quiet.ts'
import { readStoredJson, writeStored } from '../stored-values.ts'
import { useAuthenticationStore } from './auth-store.ts'

const DAY_MS = 24 * 60 * 60_000

interface StoredAttempt {
  readonly requestKey: string
  /** In epoch milliseconds. */
  readonly begunAt: number
  readonly keptDays?: number
  /** What the last try asked for, as text. */
  readonly wanted: string
  readonly hasVaried: boolean
}

export interface Attempt {
  /** Lets the service recognise a repeated request, so that what it asks for is done only once. */
  readonly requestKey: string
  /** An earlier attempt had other contents. If that one was carried out, the thing was made with those. */
  readonly hasVaried: boolean
  /** The thing is made: the next of its kind is another one. */
  end(): void
}

type Attempts = Readonly<Record<string, StoredAttempt>>

/** By the place where they are stored, which the page may not be allowed to use. */
const known = new Map<string, Attempts>()

// Another tab of the player's tries the same things.
window.addEventListener('storage', ({ key }) => known.delete(key ?? ''))

const isKept = ({ begunAt, keptDays = 1 }: StoredAttempt) => Date.now() - begunAt < keptDays * DAY_MS

function attemptsAt(place: string): Attempts {
  const stored = known.get(place) ?? (readStoredJson(place) as Attempts | undefined) ?? {}
  return Object.fromEntries(Object.entries(stored).filter(([, attempt]) => isKept(attempt)))
}

function keep(place: string, attempts: Attempts) {
  known.set(place, attempts)
  writeStored(place, JSON.stringify(attempts))
}

/**
 * Begins another attempt of the player to create something. All attempts for the same thing have the same key, also
 * from other dialogs and after a reload, until the service has answered. So it is created only once, even if an answer
 * was lost. After `keptDays`, the same request counts as a new one.
 */
export function beginAttempt(thing: string, wantedNow: object, keptDays = 1): Attempt {
  const place = `kestova.attempts.${useAuthenticationStore().currentUser?.userId ?? ''}`
  const attempts = attemptsAt(place)
  const wanted = JSON.stringify(wantedNow)
  const before = attempts[thing] ?? { requestKey: crypto.randomUUID(), begunAt: Date.now(), wanted, hasVaried: false }
  const { requestKey } = before
  const hasVaried = before.hasVaried || before.wanted !== wanted
  keep(place, { ...attempts, [thing]: { ...before, wanted, hasVaried, keptDays } })
  return {
    requestKey,
    hasVaried,
    end() {
      const { [thing]: _, ...others } = attemptsAt(place)
      keep(place, others)
    },
  }
}

/**
 * Creates something once, with its latest contents. If an earlier attempt has created it with older ones, it is changed.
 * `thing` names a single draft, which another tab may still show afterwards; so the attempt is not ended.
 */
export async function makeOnce<Wanted extends object>(
  thing: string,
  wanted: Wanted,
  create: (wanted: Wanted, requestKey: string) => Promise<{ readonly id: string }>,
  update: (id: string, wanted: Wanted) => Promise<unknown>,
) {
  const attempt = beginAttempt(thing, wanted)
  const { id } = await retryOnceWhenLost(() => create(wanted, attempt.requestKey))
  if (attempt.hasVaried) await update(id, wanted)
}

/**
 * For what can't be changed any more: an earlier attempt has made it with other contents, and only its answer was lost.
 * Once `remove` has deleted that, `make` is called again, as for something new. Otherwise, the answer of `remove` counts.
 */
export async function makeAnew<Made, Failure = never>(
  attempts: readonly Attempt[],
  remove: () => Promise<'removed' | Failure>,
  make: () => Promise<Made>,
): Promise<Made | Failure> {
  const removal = await remove()
  if (removal !== 'removed') return removal
  for (const attempt of attempts) attempt.end()
  return make()
}
