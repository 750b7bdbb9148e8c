/**
 * Reads a number in the player's language; undefined for anything else. A point or comma that can't be a thousands
 * separator counts as the decimal point in all languages, because German phones only have a comma, whatever the
 * language of the page.
 */
export function readNumber(typed: string, locale: string): number | undefined {
  const parts = new Intl.NumberFormat(locale).formatToParts(12_345)
  // Japanese keyboards can type full-width digits. French separates thousands with one of several kinds of spaces.
  const group = parts.find(({ type }) => type === 'group')?.value.normalize('NFKC') ?? ','
  const number = new RegExp(`^([-−]?)(\\d{1,3}(?:[${group}]\\d{3})+|\\d*)(?:[.,](\\d*))?$`)
  const [, sign, whole = '', fraction = ''] = number.exec(typed.normalize('NFKC').trim()) ?? []
  if (!whole && !fraction) return undefined
  const value = Number(`${whole.replaceAll(group, '')}.${fraction}0`)
  if (!Number.isFinite(value)) return undefined
  return sign ? -value : value
}
