import { promiseTimeout } from '@vueuse/core'
import { failureText, httpStatusOf, isRateLimited, watchPlayer } from './http.ts'
import type { ReadResult } from './page.ts'

const RETRY_MS = 300
const MISSING_RETRY_MS = 3000

/** Answers what the call brings, or `otherwise` after a line in the log. */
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

/** Fails as the call does, after a line in the log. */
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

/** What is not there any more was deleted by an earlier try whose answer was lost. */
export async function unlessGone(deletion: Promise<unknown>): Promise<void> {
  try {
    await deletion
  } catch (error) {
    if (httpStatusOf(error) !== 404) throw error
  }
}

/** A read whose screen tells a failure from an empty answer. */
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

/** The state that a screen shows for a call that rejects, and has logged why. */
export const settled = <Data>(call: Promise<Data>): Promise<ReadResult<Data, NothingToShow>> =>
  call.then(
    (data) => ({ status: 'ok' as const, data }),
    (error: unknown) => ({ status: GONE.get(httpStatusOf(error) as 403) ?? ('error' as const) }),
  )

/** The same for a call that answers null when it fails. */
export const unlessNull = <Data>(call: Promise<Data | null>): Promise<ReadResult<Data>> =>
  call.then((data) => (data === null ? { status: 'error' } : { status: 'ok', data }))

/** A read of something that may be gone: that is no failure, and not logged. */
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

/** For what is known to be there: a service that is just being renewed may not find it for a moment. */
export const retryOnceWhenMissing = retryOnceWhen((error) => httpStatusOf(error) === 404, MISSING_RETRY_MS)

const LOST_ANSWER = new Set([408, 502, 504])
/** Whether the service may have done what the call asked, though its answer never came, or can't be read. */
export function isAnswerLost(error: unknown): boolean {
  const status = httpStatusOf(error) ?? 0
  return status < 300 || LOST_ANSWER.has(status)
}
/** For calls that the service knows again by their key: it may have done what they ask though no answer came. */
export const retryOnceWhenLost = retryOnceWhen(isAnswerLost)

/** Deletes something, and asks once more when the answer is lost. */
export const untilGone = (remove: () => Promise<unknown>) => unlessGone(retryOnceWhenLost(remove))

export const isGone = (remove: () => Promise<unknown>, failure: string) => isDone(untilGone(remove), failure)

/** Fails as a change does, unless it was made though its answer was lost: `findDone` asks the service what stands now. */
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
