import type { CaptionWord, ManifestCaption } from '../../../shared/records/clip-manifest.ts'

export const MAX_CUES = 2000
export const MIN_CUE_SEC = 0.1
/** Times that differ by less are the same. */
export const CUE_SLACK_SEC = 0.005

const wordsOf = (text: string) => text.split(/\s+/).filter((word) => word !== '')

export const isSameCue = (a: CaptionWord, b: CaptionWord) =>
  a.startSec === b.startSec && a.endSec === b.endSec && a.text === b.text

/** The submitted words that the host timed itself; nothing unless they are the cue's text, word for word. */
export function reuseStoredWords(
  submitted: readonly CaptionWord[],
  cue: CaptionWord,
  stored: readonly ManifestCaption[],
): CaptionWord[] | undefined {
  const left = stored.flatMap(({ words = [] }) => words)
  const kept = submitted.filter((word) => {
    const index = left.findIndex((known) => isSameCue(known, word))
    if (index === -1 || word.startSec < cue.startSec || word.endSec > cue.endSec) return false
    left.splice(index, 1)
    return true
  })
  const texts = wordsOf(cue.text)
  const isWhole = kept.length === texts.length && kept.every(({ text }, index) => text === texts[index])
  return isWhole ? kept : undefined
}

/** The stored caption of which a cue is a part. */
export function findCoveringCaption(stored: readonly ManifestCaption[], cue: CaptionWord): ManifestCaption | undefined {
  const texts = wordsOf(cue.text)
  if (texts.length === 0) return undefined
  return stored.find((caption) => {
    if (caption.startSec > cue.startSec + CUE_SLACK_SEC || caption.endSec < cue.endSec - CUE_SLACK_SEC) return false
    const words = wordsOf(caption.text)
    return words.some((_, from) => texts.every((text, index) => words[from + index] === text))
  })
}
