/** Calls that come while one runs share the next run, which begins after it. */
export function oneAtATime(run: () => Promise<void>): () => Promise<void> {
  let current: Promise<void> = Promise.resolve()
  let next: Promise<void> | undefined

  async function runNext(earlier: Promise<void>) {
    await earlier.catch(() => {})
    next = undefined
    await run()
  }

  return () => {
    next ??= current = runNext(current)
    return next
  }
}
