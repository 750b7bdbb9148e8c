/** What a notification carries beside its words; every value is checked where it is read. */
export type Metadata = Readonly<Record<string, unknown>>

export function textOf(metadata: Metadata, name: string): string | undefined {
  const value = metadata[name]
  return typeof value === 'string' && value !== '' ? value : undefined
}

export const flagOf = (metadata: Metadata, name: string): boolean =>
  metadata[name] === true || metadata[name] === 'true'

export function pictureOf(metadata: Metadata, name: string): string | undefined {
  const address = textOf(metadata, name)
  return address && /^https?:\/\//i.test(address) ? address : undefined
}
