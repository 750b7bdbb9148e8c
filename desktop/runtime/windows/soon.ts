import { setTimeout as delay } from 'node:timers/promises'

const PATIENCE_MS = 2000
const STEP_MS = 5

/** Looks for what the desktop is about to show; nothing when it does not come. What follows something else may wait for that first. */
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
