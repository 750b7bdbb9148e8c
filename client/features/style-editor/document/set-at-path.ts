import { isRecord } from '../../../../shared/is-record.ts'

/** Writes a field deep within a record, such as "text.color"; nothing in place of a value takes the field out. */
export function setAtPath(record: object, path: string, value: unknown): void {
  const keys = path.split('.')
  const last = keys.pop() ?? ''
  let target = record as Record<string, unknown>
  for (const key of keys) {
    if (!isRecord(target[key])) target[key] = {}
    target = target[key] as Record<string, unknown>
  }
  if (value === undefined) delete target[last]
  else target[last] = value
}
