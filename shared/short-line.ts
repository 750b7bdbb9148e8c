/** The text on one line. If it is too long, it ends after a whole word, also in languages without spaces. */
export function shortLine(text: string, mostLetters: number): string {
  const line = text.replace(/[\s\p{Cc}]+/gu, ' ').trim()
  if (line.length <= mostLetters) return line
  const lastStart = (granularity: 'word' | 'grapheme') =>
    new Intl.Segmenter(undefined, { granularity }).segment(line).containing(mostLetters)?.index
  // A single word that is too long is cut between two letters.
  const end = lastStart('word') || lastStart('grapheme')
  return `${line.slice(0, end).replace(/[\s,;:–-]+$/, '')}…`
}
