/*
 * Samples the data that games send, when its switch is on: the first value of a key is written at
 * once, later ones are merely counted. The counts of a game are written and dropped when it is
 * summarised, and closing summarises the games that remain.
 */
import { jsonText, shortened } from '../redaction.ts'
import { isSwitchedOn, openLogFile, type LogFile } from './log-file.ts'

const MAX_VALUE_LENGTH = 4_096

interface Shape {
  channel: string
  owGameId: string
  scope: string
  key: string
  value?: unknown
}

/** Keeps the first value of every key that a game sends, and how often each came. */
export interface GepShapeDump {
  observe(shape: Shape): void
  summarise(owGameId: string): void
  close(): void
}

function storedValue(value: unknown): unknown {
  if (value === undefined || value === null) return null
  const text = jsonText(value)
  if (text.length > MAX_VALUE_LENGTH) return shortened(text, MAX_VALUE_LENGTH - 1)
  // Text that opens like an array although the value is none is stored as that text, not as the
  // value.
  return text.startsWith('[') && !Array.isArray(value) ? text : value
}

function createGepShapeDump(log: Pick<LogFile, 'writeLine' | 'close'>): GepShapeDump {
  const games = new Map<string, Map<string, number>>()
  // Outlives a summary: a game that starts again is counted from zero, but its known keys are not
  // written a second time.
  const seen = new Set<string>()
  const write = (line: object) => log.writeLine(jsonText(line))

  function summarise(owGameId: string) {
    const counts = games.get(owGameId)
    games.delete(owGameId)
    if (counts) write({ kind: 'summary', at: Date.now(), owGameId, counts: Object.fromEntries(counts) })
  }

  return {
    observe({ channel, owGameId, scope, key, value }) {
      const counts = games.get(owGameId) ?? new Map<string, number>()
      games.set(owGameId, counts)
      const name = `${channel}|${scope}/${key}`
      const count = counts.get(name) ?? 0
      counts.set(name, count + 1)
      if (seen.has(`${owGameId}|${name}`)) return
      seen.add(`${owGameId}|${name}`)
      write({ kind: 'shape', at: Date.now(), channel, owGameId, scope, key, value: storedValue(value) })
    },
    summarise,
    close() {
      // Each call deletes the key just visited, which a Map allows during iteration without
      // missing the others.
      for (const owGameId of games.keys()) summarise(owGameId)
      log.close()
    },
  }
}

export function openGepShapeDump(userData: string): GepShapeDump | undefined {
  if (!isSwitchedOn('KESTOVA_GEP_SHAPE_DUMP')) return undefined
  const log = openLogFile(userData, 'kestova-gep-shapes', 'gep-shapes')
  if (log) console.log(`[gep] shape dump enabled → ${log.directory}`)
  return log && createGepShapeDump(log)
}
