/*
 * Cuts each caption into consecutive lines that together fill exactly its time. The words get
 * times first, then the number of lines is settled from the word limit and the time available, and
 * last the start of each line is fitted between its neighbours. A line ends where the next begins,
 * so there are no gaps or overlaps.
 */
import type { ManifestCaption } from '../records/clip-manifest.ts'
import { textOf, type TimedWord, timeCueWords } from './timed-words.ts'

/** Parts captions into short lines, one after the other. */

const LINE_MIN_SEC = 0.1
/** Ends that were added up may fall just short of a whole line. */
const SLACK = 1e-9

/** At most so many words a line; 0 leaves captions whole. */
export const splitCueLines = (cues: readonly ManifestCaption[], maxWords: number): ManifestCaption[] =>
  maxWords >= 1 ? cues.flatMap((cue) => splitCue(cue, Math.floor(maxWords))) : [...cues]

function splitCue(cue: ManifestCaption, maxWords: number): ManifestCaption[] {
  const { startSec, endSec } = cue
  // Without a duration there are no timed words to part, so the caption stays as it is.
  if (endSec <= startSec) return [cue]
  // Only captions with heard words follow speech; the others give every word the same time,
  // whatever its length.
  const words = cue.words ? timeCueWords(cue) : evenWords(cue)
  // 0.3 / 0.1 comes out just below 3 in floating point, and without the slack a line would be
  // lost.
  const room = Math.floor((endSec - startSec) / LINE_MIN_SEC + SLACK)
  // The time available wins over the word limit. Empty text gives 0 lines and leaves the caption
  // whole.
  const lineCount = Math.min(Math.ceil(words.length / maxWords), Math.max(1, room))
  if (lineCount <= 1) return [cue]

  // Rounding up can need fewer lines than planned: 5 words in 4 lines make 2 a line, so 3 lines.
  // That is why the length is worked out again below.
  const perLine = Math.ceil(words.length / lineCount)
  const lines = Array.from({ length: Math.ceil(words.length / perLine) }, (_, index) =>
    words.slice(index * perLine, (index + 1) * perLine),
  )
  const starts = lineStarts(lines, cue)
  return lines.map((line, index) => {
    const from = starts[index] ?? startSec
    const until = starts[index + 1] ?? endSec
    return {
      ...cue,
      startSec: from,
      endSec: until,
      text: textOf(line),
      ...(cue.words && { words: wordsWithin(cue.words, from, until) }),
    }
  })
}

/** Each line begins with its first word, but lasts long enough to be seen. */
function lineStarts(lines: readonly TimedWord[][], { startSec, endSec }: ManifestCaption): number[] {
  // Going forward, a line whose first word comes too early is pushed to 0.1 seconds after the line
  // before.
  const starts: number[] = []
  for (const [index, [first]] of lines.entries()) {
    const earliest = index === 0 ? startSec : (starts[index - 1] ?? startSec) + LINE_MIN_SEC
    starts.push(index === 0 ? startSec : Math.max(first?.startSec ?? earliest, earliest))
  }
  // Then late starts are pulled back to leave 0.1 seconds for this line and each one after it: the
  // second of three lines in a caption ending at 1 starts by 0.8.
  return starts.map((start, index) =>
    index === 0 ? start : Math.min(start, endSec - LINE_MIN_SEC * (lines.length - index)),
  )
}

function evenWords(cue: ManifestCaption): TimedWord[] {
  const words = timeCueWords(cue)
  const slot = (cue.endSec - cue.startSec) / words.length
  return words.map((word, index) => ({
    ...word,
    startSec: cue.startSec + index * slot,
    endSec: cue.startSec + (index + 1) * slot,
  }))
}

/**
 * A word that runs across the border is cut and appears in both lines; words wholly outside end up
 * without duration and drop out.
 */
const wordsWithin = (words: NonNullable<ManifestCaption['words']>, from: number, until: number) =>
  words
    .map((word) => ({ ...word, startSec: Math.max(word.startSec, from), endSec: Math.min(word.endSec, until) }))
    .filter(({ startSec, endSec }) => endSec > startSec)
