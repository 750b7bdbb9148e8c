import { normaliseKey } from '../../../shared/game-events/keys.ts'
import type { Arrival, Fields } from './payload.ts'

export const REDACTED = '<redacted>'
const MAX_DEPTH = 8
const MAX_LOG_LENGTH = 160
const SECRET_NAME = /token|password|passwd|secret|apikey|credential/
const WITHHELD: ReadonlySet<string> = new Set(['chat', 'party', 'store', 'inventory'])

/** Features that tell about other people or purchases. They aren't requested, and never logged. */
export const isWithheldScope = (scope: string) => WITHHELD.has(normaliseKey(scope))

export const hasSecretName = (name: unknown) => typeof name === 'string' && SECRET_NAME.test(normaliseKey(name))
export const hidesValue = (scope: unknown, key: unknown) =>
  (typeof scope === 'string' && normaliseKey(scope) === 'credentials') || hasSecretName(key)
const canBeSecret = (value: unknown) => typeof value !== 'number' && typeof value !== 'boolean'

function redactText(text: string, depth: number) {
  if (!/^\s*[{[]/.test(text)) return text
  try {
    const parsed: unknown = JSON.parse(text)
    const redacted = redactAt(parsed, depth)
    return redacted === parsed ? text : JSON.stringify(redacted)
  } catch {
    return text
  }
}

function redactFields(fields: Fields, depth: number) {
  const hidden = hidesValue(fields['feature'] ?? fields['category'], fields['key'] ?? fields['name'])
  const entries = Object.entries(fields).map(([name, value]) => {
    const secret = hasSecretName(name) || (hidden && (name === 'value' || name === 'data'))
    return [name, secret && canBeSecret(value) ? REDACTED : redactAt(value, depth + 1)] as const
  })
  return entries.some(([name, value]) => value !== fields[name]) ? Object.fromEntries(entries) : fields
}

function redactAt(value: unknown, depth: number): unknown {
  if (typeof value === 'string') return redactText(value, depth)
  if (typeof value !== 'object' || value === null) return value
  if (depth > MAX_DEPTH) return REDACTED
  if (!Array.isArray(value)) return redactFields(value as Fields, depth)
  const items: unknown[] = value.map((item) => redactAt(item, depth + 1))
  return items.some((item, index) => item !== value[index]) ? items : value
}

/** The value with every secret in it hidden; the same value when there is none. */
export const redact = (value: unknown): unknown => redactAt(value, 0)

export const redactArrival = ({ scope, key, value }: Arrival): unknown =>
  hidesValue(scope, key) && canBeSecret(value) && value !== undefined ? REDACTED : redact(value)

/** A value as JSON text; a word in brackets for what has none. */
export function jsonText(value: unknown): string {
  try {
    return JSON.stringify(value) ?? `[${typeof value}]`
  } catch {
    return '[unserializable]'
  }
}

/** The first characters of a text, the last of which says that more was there. */
export const shortened = (text: string, kept: number) => `${text.slice(0, kept)}…`

export function logText(value: unknown): string {
  const text = typeof value === 'string' ? value : jsonText(value)
  return text.length > MAX_LOG_LENGTH ? shortened(text, MAX_LOG_LENGTH - 3) : text
}
