import { promiseTimeout } from '@vueuse/core'
import { failureText, httpStatusOf, isRateLimited, watchPlayer } from './http.ts'
import type { ReadResult } from './page.ts'

/*
 * What to do when a call to the service fails:
 *
 * - Log it and go on without an answer: `orNull`, `isDone`, or `quietly` for any other value. `logged` still rejects.
 * - Show on the screen why there is nothing: `readResult` and `findResult`. For calls that have logged their failure
 *   themselves, `settled` and `unlessNull`.
 * - Try once more: `retryOnce…`, or `unlessMade` where the service refuses what is done already.
 * - Delete something, although it may be gone already: `isGone`, or `untilGone`, which rejects.
 */

const RETRY_MS = 300
const MISSING_RETRY_MS = 3000

/** Never rejects: a failure is logged after the words `failure`, and `otherwise` gives the answer. */
export async function quietly<Answer, Otherwise>(
  call: Promise<Answer>,
  failure: string,
  otherwise: (error: unknown) => Otherwise,
): Promise<Answer | Otherwise> {
  try {
    return await call
  } catch (error) {
    console.error(failure, failureText(error))
    return otherwise(error)
  }
}

/** Rejects as the call does, and logs the failure. */
export const logged = <Answer>(call: Promise<Answer>, failure: string): Promise<Answer> =>
  quietly(call, failure, (error) => {
    throw error
  })

export const orNull = <Answer>(call: Promise<Answer>, failure: string) => quietly(call, failure, () => null)

export const isDone = (call: Promise<unknown>, failure: string) =>
  quietly(
    call.then(() => true),
    failure,
    () => false,
  )

/** For a screen that shows whether there is nothing, or reading has failed. */
export const readResult = <Data>(call: Promise<Data>, failure: string): Promise<ReadResult<Data>> =>
  quietly(
    call.then((data) => ({ status: 'ok' as const, data })),
    failure,
    () => ({ status: 'error' as const }),
  )

const GONE = new Map([
  [403, 'private'],
  [404, 'not-found'],
  [410, 'not-found'],
] as const)
/** Why a screen has nothing to show: it is not for this player, it is not there, or no answer came. */
export type NothingToShow = 'private' | 'not-found' | 'error'

/** Turns a call that rejects into the state that a screen shows. The call itself has logged why it failed. */
export const settled = <Data>(call: Promise<Data>): Promise<ReadResult<Data, NothingToShow>> =>
  call.then(
    (data) => ({ status: 'ok' as const, data }),
    (error: unknown) => ({ status: GONE.get(httpStatusOf(error) as 403) ?? ('error' as const) }),
  )

/** The same for a call that answers null when it fails. */
export const unlessNull = <Data>(call: Promise<Data | null>): Promise<ReadResult<Data>> =>
  call.then((data) => (data === null ? { status: 'error' } : { status: 'ok', data }))

/** For reading something that may not exist any more: "not-found" is no failure then, and not logged. */
export async function findResult<Data>(
  call: Promise<Data | undefined>,
  failure: string,
): Promise<ReadResult<Data, 'error' | 'not-found'>> {
  const found = call.catch((error: unknown) => {
    if (httpStatusOf(error) === 404) return undefined
    throw error
  })
  const answer = await readResult(found, failure)
  return answer.status === 'ok' && answer.data === undefined
    ? { status: 'not-found' }
    : (answer as ReadResult<Data, 'error' | 'not-found'>)
}

const retryOnceWhen =
  (isWorthIt: (error: unknown) => boolean, waitMs = RETRY_MS) =>
  async <Result>(call: () => Promise<Result>): Promise<Result> => {
    const isSamePlayer = watchPlayer()
    try {
      return await call()
    } catch (error) {
      if (!isWorthIt(error)) throw error
      await promiseTimeout(waitMs)
      if (!isSamePlayer()) throw error
      return call()
    }
  }

/** The service takes only so many calls at once; a moment later it may take this one. */
export const retryOnceOn429 = retryOnceWhen(isRateLimited)

/** For what is known to exist: while the service is being updated, it may not find it for a moment. */
export const retryOnceWhenMissing = retryOnceWhen((error) => httpStatusOf(error) === 404, MISSING_RETRY_MS)

const LOST_ANSWER = new Set([408, 502, 504])
/**
 * Whether the service may have done what the call asked although it failed here: its answer never came, or can't be
 * read.
 */
export function isAnswerLost(error: unknown): boolean {
  const status = httpStatusOf(error) ?? 0
  return status < 300 || LOST_ANSWER.has(status)
}
/**
 * Only for calls that may safely come twice, such as those with a `requestKey`: the first may have been carried out.
 */
export const retryOnceWhenLost = retryOnceWhen(isAnswerLost)

interface MadeOptions<Made> {
  /** How the service refuses a change that is made already. */
  refusal?: 404 | 409
  /** What the first try would have answered. */
  answer?: () => Made | Promise<Made>
}

/**
 * Makes a change, and asks once more when the answer is lost. If the service then refuses because there is nothing left
 * to do, the first try was carried out. When it refuses the first time, the change fails.
 */
export function unlessMade<Answer, Made = void>(
  change: () => Promise<Answer>,
  { refusal = 409, answer = () => undefined as Made }: MadeOptions<Made> = {},
): Promise<Answer | Made> {
  let isRepeated = false
  return retryOnceWhenLost(async () => {
    try {
      return await change()
    } catch (error) {
      if (isRepeated && httpStatusOf(error) === refusal) return answer()
      isRepeated = true
      throw error
    }
  })
}

/** A deletion that finds nothing has succeeded: an earlier try was carried out, and only its answer was lost. */
export async function unlessGone(deletion: Promise<unknown>): Promise<void> {
  try {
    await deletion
  } catch (error) {
    if (httpStatusOf(error) !== 404) throw error
  }
}

/** Deletes something, and asks once more when the answer is lost. */
export const untilGone = (remove: () => Promise<unknown>) => unlessGone(retryOnceWhenLost(remove))

export const isGone = (remove: () => Promise<unknown>, failure: string) => isDone(untilGone(remove), failure)

/**
 * Waits for a change that must not be asked for twice. If its answer is lost, `findDone` looks up whether the service
 * has made it after all.
 */
export async function unlessDone<Answer, Done>(
  change: Promise<Answer>,
  findDone: () => Promise<Done | undefined>,
): Promise<Answer | Done> {
  try {
    return await change
  } catch (error) {
    const done = isAnswerLost(error) ? await findDone().catch(() => undefined) : undefined
    if (done === undefined) throw error
    return done
  }
}
