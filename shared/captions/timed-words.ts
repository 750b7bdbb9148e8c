import type { CaptionWord, ManifestCaption } from '../records/clip-manifest.ts'

/** A word of a caption with the time at which it is spoken. */
export interface TimedWord extends CaptionWord {
  /** The space that follows it, line breaks included; empty after the last word. */
  separator: string
}

/** A row of words as it is shown, with its spaces and line breaks. */
export const textOf = (words: readonly TimedWord[]): string =>
  words.map(({ text, separator }, index) => (index < words.length - 1 ? text + separator : text)).join('')

const keyOf = (text: string) => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

/** Spreads words without times of their own over a stretch, by their length. */
function share(words: readonly TimedWord[], startSec: number, endSec: number): TimedWord[] {
  const total = words.reduce((sum, { text }) => sum + text.length, 0)
  let spoken = 0
  return words.map((word, index) => {
    const at = (letters: number) => startSec + ((endSec - startSec) * letters) / total
    const from = at(spoken)
    spoken += word.text.length
    return { ...word, startSec: from, endSec: index === words.length - 1 ? endSec : at(spoken) }
  })
}

/**
 * The words of a caption's text with their times. Words that the player hasn't changed keep the time at which they were
 * heard.
 */
export function timeCueWords({ startSec, endSec, text, words: heard = [] }: ManifestCaption): TimedWord[] {
  if (endSec <= startSec) return []
  const spoken = heard.flatMap((word) => (keyOf(word.text) ? [{ ...word, key: keyOf(word.text) }] : []))
  const timed: TimedWord[] = []
  let untimed: TimedWord[] = []
  let next = 0
  const flush = (until: number) => {
    const from = timed.at(-1)?.endSec ?? startSec
    timed.push(...share(untimed, from, Math.max(from, until)))
    untimed = []
  }
  for (const [, word = '', space = ''] of text.trim().matchAll(/(\S+)(\s*)/g)) {
    const key = keyOf(word)
    const at = key ? spoken.findIndex((each, index) => index >= next && each.key === key) : -1
    const match = spoken[at]
    const entry = { text: word, separator: space, startSec, endSec }
    if (!match) {
      untimed.push(entry)
      continue
    }
    flush(match.startSec)
    timed.push({ ...entry, startSec: match.startSec, endSec: match.endSec })
    next = at + 1
  }
  flush(endSec)
  return timed
}
