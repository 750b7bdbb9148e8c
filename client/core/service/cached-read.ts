const KEEP_MS = 60_000

interface Entry {
  result: Promise<unknown>
  startedAt: number
}
const entries = new Map<string, Entry>()

/** Shares one read for a minute. An empty answer or a failure is not kept. */
export function cachedRead<Result>(
  userId: string | undefined,
  name: string,
  read: () => Promise<Result>,
): Promise<Result> {
  const key = `${userId ?? 'guest'}:${name}`
  const known = entries.get(key)
  if (known && Date.now() - known.startedAt < KEEP_MS) return known.result as Promise<Result>

  const entry: Entry = { result: read(), startedAt: Date.now() }
  entries.set(key, entry)
  const drop = () => {
    if (entries.get(key) === entry) entries.delete(key)
  }
  entry.result.then((result) => result || drop(), drop)
  return entry.result as Promise<Result>
}
