import type { CaptionWord, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import { FRAME_SEC, type Loudness } from './loudness.ts'
import { spokenWords } from './transcript.ts'

type WordedCue = ManifestCaption & { words: CaptionWord[] }

const ONSET_EARLIER_SEC = 0.25
const ONSET_LATER_SEC = 0.15
/** A word begins where it is so much louder than in the frames before. */
const ONSET_RISE = 2.5
const ONSET_FRAMES = 5

const PAUSE_SEC = 1
const PAUSE_SILENCE_SEC = 0.6
const NEAR_SEC = 0.2

const MIN_SPOKEN_SEC = 0.1
/** How long a caption stays after the voice. */
const AFTERGLOW_SEC = 0.3
const CLEAR_END_SEC = 0.4
const LONGEST_LAST_WORD_SEC = 1

const hasWords = (cue: ManifestCaption): cue is WordedCue => (cue.words?.length ?? 0) > 0

/** Frames at which a sound sets in. */
function isOnset({ rms, floor }: Loudness, frame: number): boolean {
  const risesAt = (at: number) => {
    const before = rms.slice(Math.max(0, at - ONSET_FRAMES), at)
    const mean = before.reduce((sum, value) => sum + value, 0) / (before.length || 1)
    const value = rms[at] ?? 0
    return value >= floor && value >= ONSET_RISE * mean
  }
  return frame >= 0 && risesAt(frame) && !(frame > 0 && risesAt(frame - 1))
}

function nearestOnset(loudness: Loudness, word: CaptionWord, earliestSec: number): number | undefined {
  const from = Math.max(earliestSec, word.startSec - ONSET_EARLIER_SEC)
  const to = Math.min(word.endSec, word.startSec + ONSET_LATER_SEC)
  let nearest: number | undefined
  for (let frame = Math.ceil(from / FRAME_SEC - 1e-6); frame * FRAME_SEC <= to; frame++) {
    const sec = frame * FRAME_SEC
    const isNearer = nearest === undefined || Math.abs(sec - word.startSec) < Math.abs(nearest - word.startSec)
    if (isNearer && isOnset(loudness, frame)) nearest = sec
  }
  return nearest
}

/** Lets each word begin where the voice does. */
function alignOnsets(cues: readonly ManifestCaption[], loudness: Loudness): ManifestCaption[] {
  let spokenUntilSec = 0
  return cues.map((cue) => {
    let earliestSec = spokenUntilSec
    const words = cue.words?.map((word) => {
      const startSec = nearestOnset(loudness, word, earliestSec) ?? word.startSec
      earliestSec = word.endSec
      return { ...word, startSec }
    })
    spokenUntilSec = Math.max(spokenUntilSec, cue.endSec)
    return words?.[0] ? { ...cue, startSec: Math.min(cue.startSec, words[0].startSec), words } : cue
  })
}

/** Cuts a caption where the speaker pauses. */
function splitAtPauses(cue: ManifestCaption, { runs, silenceBetween }: Loudness): ManifestCaption[] {
  if (!hasWords(cue)) return [cue]
  const texts = spokenWords(cue.text)
  const spellsText = texts.length === cue.words.length && cue.words.every(({ text }, index) => text === texts[index])
  if (!spellsText) return [cue]

  const pieces: CaptionWord[][] = []
  for (const word of cue.words) {
    const last = pieces.at(-1)?.at(-1)
    const isPause =
      last &&
      word.startSec - last.endSec >= PAUSE_SEC &&
      silenceBetween(last.endSec, word.startSec) >= PAUSE_SILENCE_SEC &&
      runs.some((run) => run.endSec > word.startSec - NEAR_SEC && run.startSec < word.endSec + NEAR_SEC)
    if (!last || isPause) pieces.push([word])
    else pieces.at(-1)?.push(word)
  }
  return pieces.map((words, index) => ({
    ...cue,
    startSec: index === 0 ? cue.startSec : (words[0]?.startSec ?? cue.startSec),
    endSec: index === pieces.length - 1 ? cue.endSec : (words.at(-1)?.endSec ?? cue.endSec) + AFTERGLOW_SEC,
    text: words.map(({ text }) => text).join(' '),
    words,
  }))
}

/** What comes after a caption. */
interface Following {
  nextSec: number
  clipEndSec: number
}

const endsEarly = (endSec: number, { nextSec, clipEndSec }: Following) =>
  endSec <= Math.min(nextSec, clipEndSec) - CLEAR_END_SEC

/** When a caption's speech ends, by a model that says little about single words; nothing when that cannot be told. */
function roughSpeechEnd(cue: WordedCue, { runs, denseEnd }: Loudness, following: Following): number | undefined {
  const anchor = Math.min(cue.words.at(-1)?.endSec ?? cue.endSec, cue.endSec)
  const holding = runs.find((run) => run.endSec >= anchor && run.startSec <= anchor + NEAR_SEC)
  if (holding && endsEarly(holding.endSec, following))
    return holding.endSec <= cue.endSec
      ? holding.endSec
      : Math.min(denseEnd(cue.endSec, holding.endSec), cue.endSec + LONGEST_LAST_WORD_SEC)
  if (holding && holding.startSec < anchor - NEAR_SEC) return undefined
  const until = holding?.startSec ?? anchor
  return runs.findLast((run) => run.endSec <= until && run.endSec > cue.startSec - 0.5)?.endSec
}

/** The same when the model has timed each word. */
function exactSpeechEnd(cue: WordedCue, { runs, denseEnd }: Loudness, following: Following): number | undefined {
  const [first, last] = [cue.words[0], cue.words.at(-1)]
  if (!first || !last) return undefined
  const anchor = last.endSec
  const longest = last.startSec + LONGEST_LAST_WORD_SEC
  const holding = runs.find(
    (run) => run.endSec >= anchor && run.startSec <= anchor + NEAR_SEC && run.startSec < following.nextSec,
  )
  if (holding)
    return endsEarly(holding.endSec, following)
      ? Math.max(anchor, Math.min(denseEnd(anchor, holding.endSec), longest))
      : Math.min(anchor, longest)
  const earlier = runs.findLast((run) => run.endSec < anchor && run.endSec > first.startSec)
  return earlier && (anchor - earlier.endSec <= 0.5 ? anchor : earlier.endSec)
}

/** Lets the last word end with the speech, and gives every word before it some time. */
function fitWords(words: readonly CaptionWord[], startSec: number, endSec: number): CaptionWord[] {
  let untilSec = endSec
  const fitted = words.toReversed().map((word, index) => {
    const end = index === 0 ? untilSec : Math.min(word.endSec, untilSec)
    untilSec = Math.min(word.startSec, Math.max(startSec, end - MIN_SPOKEN_SEC))
    return { ...word, startSec: untilSec, endSec: end }
  })
  return fitted.toReversed()
}

function endWithVoice(cue: WordedCue, speechEndSec: number, nextSec: number): ManifestCaption {
  const spokenUntilSec = Math.max(speechEndSec, cue.startSec + MIN_SPOKEN_SEC)
  const glowSec = spokenUntilSec + AFTERGLOW_SEC
  const endSec = glowSec > cue.endSec ? Math.min(glowSec, Math.max(cue.endSec, nextSec)) : glowSec
  return { ...cue, endSec, words: fitWords(cue.words, cue.startSec, Math.min(spokenUntilSec, endSec)) }
}

/** Corrects the captions' times by the recording's loudness, so that they appear and disappear with the voice. */
export function followVoice(
  cues: readonly ManifestCaption[],
  loudness: Loudness,
  { clipEndSec, hasWordTimes }: { clipEndSec: number; hasWordTimes: boolean },
): ManifestCaption[] {
  const started = hasWordTimes ? alignOnsets(cues, loudness).flatMap((cue) => splitAtPauses(cue, loudness)) : cues
  const findEnd = hasWordTimes ? exactSpeechEnd : roughSpeechEnd
  return started.map((cue, index) => {
    const nextSec = started[index + 1]?.startSec ?? clipEndSec
    const speechEndSec = hasWords(cue) ? findEnd(cue, loudness, { nextSec, clipEndSec }) : undefined
    return hasWords(cue) && speechEndSec !== undefined ? endWithVoice(cue, speechEndSec, nextSec) : cue
  })
}
