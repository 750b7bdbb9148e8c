import { setTimeout as delay } from 'node:timers/promises'

const PATIENCE_MS = 2000
const STEP_MS = 5

/**
 * Looks again and again for something that is about to appear on the desktop. Undefined when it doesn't. `after` delays
 * the time limit until something else has happened.
 */
export async function soon<T>(
  find: () => Promise<T | undefined> | T | undefined,
  after: Promise<unknown> = Promise.resolve(),
): Promise<T | undefined> {
  let deadline = Infinity
  const beginToCount = () => void (deadline = Date.now() + PATIENCE_MS)
  after.then(beginToCount, beginToCount)
  while (Date.now() < deadline) {
    const found = await find()
    if (found) return found
    await delay(STEP_MS)
  }
  return undefined
}
