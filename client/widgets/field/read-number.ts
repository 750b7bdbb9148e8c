/**
 * The number that a player typed as their language writes it, or undefined. What cannot part thousands is a decimal point
 * in any language: German phones offer a comma alone, whatever the language of the page.
 */
export function readNumber(typed: string, locale: string): number | undefined {
  const parts = new Intl.NumberFormat(locale).formatToParts(12_345)
  // Japanese keyboards write wide digits, and French thousands are parted by one of several spaces.
  const group = parts.find(({ type }) => type === 'group')?.value.normalize('NFKC') ?? ','
  const number = new RegExp(`^([-−]?)(\\d{1,3}(?:[${group}]\\d{3})+|\\d*)(?:[.,](\\d*))?$`)
  const [, sign, whole = '', fraction = ''] = number.exec(typed.normalize('NFKC').trim()) ?? []
  if (!whole && !fraction) return undefined
  const value = Number(`${whole.replaceAll(group, '')}.${fraction}0`)
  if (!Number.isFinite(value)) return undefined
  return sign ? -value : value
}
