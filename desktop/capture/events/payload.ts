/*
 * Reads raw game payloads of uncertain shape into plain records, lists, texts and numbers. Objects
 * and lists may arrive as themselves or as JSON text, so objectOf and listOf accept both and give
 * undefined for the rest. parseArrival builds on them to bring both channels to one shape, while
 * fieldOf finds a field whose spelling differs from game to game. Nothing is kept between calls.
 */
import { normaliseKey } from '../../../shared/game-events/keys.ts'
import { isRecord } from '../../../shared/is-record.ts'
import { parseJson } from '../../../shared/parse-json.ts'

export type Fields = Readonly<Record<string, unknown>>
export type Channel = 'new-game-event' | 'new-info-update'

export interface Arrival {
  /** The feature of an event, the category of an info. */
  scope: string
  key: string
  value: unknown
}

/** Games send objects as they are or as JSON text. */
export function objectOf(value: unknown): Fields | undefined {
  const object = typeof value === 'string' ? parseJson(value) : value
  return isRecord(object) ? object : undefined
}

export const listOf = (value: unknown): readonly unknown[] | undefined => {
  const list = typeof value === 'string' ? parseJson(value) : value
  return Array.isArray(list) ? list : undefined
}

const textOf = (value: unknown): string | undefined => {
  // Zero becomes "0" and so counts as text, while blank text becomes undefined and lets a fallback
  // take over.
  if (typeof value === 'number') return String(value)
  return typeof value === 'string' ? value.trim() || undefined : undefined
}

/**
 * Zero and false are real answers, so a plain truth test would lose them.
 */
const isFilled = (value: unknown) => value !== null && value !== undefined && value !== ''

/** The first of the names that has a value. Names are given in normalised form. */
export function fieldOf(object: Fields, names: readonly string[]): unknown {
  const fields = new Map<string, unknown>()
  for (const [name, value] of Object.entries(object)) {
    const normal = normaliseKey(name)
    // Of two spellings with the same normalised name, the first in the object wins, even when it
    // is empty.
    if (!fields.has(normal)) fields.set(normal, value)
  }
  return names.map((name) => fields.get(name)).find(isFilled)
}

export const fieldText = (object: Fields, names: readonly string[]) => textOf(fieldOf(object, names))

export function parseArrival(channel: Channel, payload: unknown): Arrival | undefined {
  const fields = objectOf(payload)
  if (!fields) return undefined
  const scope = textOf(channel === 'new-game-event' ? fields['feature'] : fields['category']) ?? ''
  const key = textOf(fields['key']) ?? textOf(fields['name']) ?? ''
  const value = fields['value'] ?? fields['data']
  // An empty scope or key alone is no reason to drop an arrival; only one without scope, key and
  // value is.
  return scope || key || value !== undefined ? { scope, key, value } : undefined
}

const numberForms = { decimal: /^-?\d+(\.\d+)?$/, integer: /^-?\d+$/, count: /^\d+$/, any: /\S/ }

export function readNumber(value: unknown, form: keyof typeof numberForms = 'decimal'): number | undefined {
  if (typeof value !== 'number' && typeof value !== 'string') return undefined
  const number = Number(value)
  // The pattern is needed besides the finite check, because Number turns blank text into 0 and
  // "1e3" into 1000; only "any" lets the latter through.
  return Number.isFinite(number) && numberForms[form].test(String(value).trim()) ? number : undefined
}

export const readTruth = (value: unknown) =>
  value === true || value === 1 || (typeof value === 'string' && ['true', '1'].includes(value.toLowerCase()))
