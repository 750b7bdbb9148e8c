import { isRecord } from '../../../../shared/is-record.ts'

/** Sets a field inside of nested objects, such as "text.color". Undefined removes the field. */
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
