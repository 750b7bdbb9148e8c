/** How values travel between host and page: JSON, in which bytes stand as `{ $bytes: base64 }`. */

function holdsBytes(value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false
  if (value instanceof Uint8Array) return true
  for (const key in value) if (holdsBytes((value as Record<string, unknown>)[key])) return true
  return false
}

function packBytes(this: Record<string, unknown>, key: string, value: unknown) {
  const original = this[key] // `JSON.stringify` has already turned a Buffer into a list of numbers in `value`
  return original instanceof Uint8Array ? { $bytes: Buffer.from(original).toString('base64') } : value
}

export function toWire(value: unknown): { json: string | undefined; hasBytes: boolean } {
  const hasBytes = holdsBytes(value)
  return { json: hasBytes ? JSON.stringify(value, packBytes) : JSON.stringify(value), hasBytes }
}

export function fromWire(value: unknown): unknown {
  if (typeof value !== 'object' || value === null) return value
  const { $bytes } = value as { $bytes?: unknown }
  if (typeof $bytes === 'string') return new Uint8Array(Buffer.from($bytes, 'base64'))
  if (Array.isArray(value)) return value.map(fromWire)
  return Object.fromEntries(Object.entries(value).map(([key, each]) => [key, fromWire(each)]))
}
