/**
 * What of an answer a screen can't do without, written as a small example of it: `{ title: '', items: [{ id: '' }] }`
 * is a record with a text and a list of records that have an id. Only what would break the screen belongs into it, as
 * the service may leave out or add anything else. Where nothing may come, `{ nothingOr: { title: '' } }`.
 */
export type Needs<Value> = null extends Value
  ? { readonly nothingOr: Example<NonNullable<Value>> }
  : undefined extends Value
    ? { readonly nothingOr: Example<NonNullable<Value>> }
    : Example<Value>

type Example<Value> = Value extends string
  ? ''
  : Value extends number
    ? 0
    : Value extends boolean
      ? false
      : Value extends readonly (infer Row)[]
        ? readonly [] | readonly [Example<Row>]
        : Value extends object
          ? { readonly [Name in keyof Value]?: Example<NonNullable<Value[Name]>> | Needs<Value[Name]> }
          : never

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function usableRows(rows: readonly unknown[], needed: unknown): readonly unknown[] | undefined {
  const found = rows.map((row) => usable(row, needed)).filter((row) => row !== undefined)
  if (found.length === rows.length) return found
  console.warn(`Left out ${rows.length - found.length} of ${rows.length} rows that cannot be shown`)
  return found.length > 0 ? found : undefined
}

/**
 * The answer, if it has what is needed, else undefined. Rows that lack something are left out of their list; when all
 * do, the list counts as missing.
 */
export function usable(value: unknown, needed: unknown): unknown {
  if (Array.isArray(needed)) {
    if (!Array.isArray(value)) return undefined
    return needed.length === 0 ? value : usableRows(value, needed[0])
  }
  if (!isRecord(needed)) return typeof value === typeof needed ? value : undefined
  if ('nothingOr' in needed) return value === undefined || value === null ? null : usable(value, needed['nothingOr'])
  if (!isRecord(value)) return undefined
  const parts = Object.entries(needed).map(([name, need]) => [name, usable(value[name], need)] as const)
  if (parts.some(([, part]) => part === undefined)) return undefined
  return { ...value, ...Object.fromEntries(parts) }
}
