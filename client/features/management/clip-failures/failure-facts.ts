import type { ClipFailure } from './clip-failures-api.ts'

const GIB = 1024 ** 3

/** Puts each entry into its own line. A text that isn't a list of entries stays as it is. */
export function formatLogTail(text: string | null | undefined): string {
  if (!text) return ''
  try {
    const entries: unknown = JSON.parse(text)
    if (!Array.isArray(entries)) return text
    return entries.map(({ at, level, message }) => `[${at}] ${level} ${message}`).join('\n')
  } catch {
    return text
  }
}

const saidNumber = (value: number | null | undefined) => value?.toString()

/** The situation in which the clip failed. Facts that the desktop hasn't reported are undefined. */
export function factsOf(failure: ClipFailure, word: (key: string) => string, [yes, no]: readonly [string, string]) {
  const saidChoice = (value: boolean | null | undefined) =>
    typeof value === 'boolean' ? (value ? yes : no) : undefined
  const { clipsFolderFreeBytes: freeBytes } = failure
  const values = {
    game: failure.game,
    clipLength: saidNumber(failure.clipLengthSeconds),
    captureHeight: saidNumber(failure.captureHeight),
    clippingEnabled: saidChoice(failure.clippingEnabled),
    recordMicrophone: saidChoice(failure.recordMicrophone),
    bufferArmed: saidChoice(failure.bufferArmed),
    freeSpace: typeof freeBytes === 'number' ? `${(freeBytes / GIB).toFixed(1)} GB` : undefined,
    os: failure.osRelease,
  }
  return Object.entries(values).map(([key, value]) => ({ key, label: word(`fields.${key}`), value: value ?? null }))
}
