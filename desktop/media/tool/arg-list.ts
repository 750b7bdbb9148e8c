/**
 * An argument list that reads like a command line: argList`-i ${file} -c copy`. Blanks part the written words alone; a
 * value never becomes more than one argument, whatever it holds.
 */
export function argList({ raw }: TemplateStringsArray, ...values: readonly (string | number)[]): string[] {
  const list = ['']
  const append = (text: string) => list.push((list.pop() ?? '') + text)
  for (const [index, text] of raw.entries()) {
    const written = index === 0 ? text.trimStart() : text
    const [rest = '', ...words] = (index === raw.length - 1 ? written.trimEnd() : written).split(/\s+/)
    append(rest)
    list.push(...words)
    const value = values[index]
    if (value !== undefined) append(String(value))
  }
  return list
}

/** A number as ffmpeg takes it: no exponent, no needless zeros. */
export const decimal = (value: number, digits = 3) => String(Number(value.toFixed(digits)))
