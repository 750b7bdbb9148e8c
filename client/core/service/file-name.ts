// oxlint-disable-next-line no-control-regex -- such characters are what goes
const HIDDEN_CHARACTERS = /[\u0000-\u001f\u007f\u200e\u200f\u202a-\u202e\u2066-\u2069]/g

/**
 * Slashes become spaces, so a name can't point into another folder: `../../etc` turns into `.. ..
 * etc`.
 */
const clean = (name: string) => name.replace(HIDDEN_CHARACTERS, '').replace(/[/\\]/g, ' ').trim() || undefined

/**
 * `decodeURIComponent` throws on a broken sequence such as `%E0%A4%A`; the plain name then gets
 * its turn.
 */
function decode(name: string): string | undefined {
  try {
    return clean(decodeURIComponent(name))
  } catch {
    return undefined
  }
}

/** The name that a download's Content-Disposition header gives it. */
export function fileNameFromDisposition(header: string | null | undefined): string | undefined {
  if (typeof header !== 'string') return undefined
  const extended = /filename\*\s*=\s*([^';]*)'[^';]*'([^;]*)/i.exec(header)
  const charset = extended?.[1]?.trim().toLowerCase()
  // Percent signs are decoded as UTF-8 only, so a name in another charset is passed over.
  const name = charset === '' || charset === 'utf-8' ? decode(extended?.[2]?.trim() ?? '') : undefined
  if (name) return name
  const plain = /filename\s*=\s*(?:"([^"]*)"|([^;]*))/i.exec(header)
  return clean(plain?.[1] ?? plain?.[2] ?? '')
}
