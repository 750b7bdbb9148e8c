import { z } from 'zod'
import type { CueProblem } from '../../../shared/bridge/captions.ts'
import { MAX_CAPTION_LENGTH } from '../../../shared/captions/caption-length.ts'
import type { CaptionWord, ManifestCaption } from '../../../shared/records/clip-manifest.ts'

/** As many as players may write. */
export const MAX_CUES = 2000
const MIN_CUE_SEC = 0.1
/** Times that differ by less are the same. */
const CUE_SLACK_SEC = 0.005
/** Rounding errors of added times are smaller than this. */
const ROUNDING_SEC = 1e-9

type Span = Pick<CaptionWord, 'startSec' | 'endSec'>

const wordsOf = (text: string) => text.split(/\s+/).filter((word) => word !== '')
export const isTooShort = ({ startSec, endSec }: Span): boolean => endSec - startSec < MIN_CUE_SEC - ROUNDING_SEC

const isSameCue = (a: CaptionWord, b: CaptionWord) =>
  a.startSec === b.startSec && a.endSec === b.endSec && a.text === b.text

/** Whether two times are the same, apart from rounding errors. */
export const isSameTime = (a: number, b: number): boolean => Math.abs(a - b) < CUE_SLACK_SEC
export const isSameCaption = (a: CaptionWord, b: CaptionWord): boolean =>
  a.text === b.text && isSameTime(a.startSec, b.startSec) && isSameTime(a.endSec, b.endSec)

/** The submitted words that the host timed itself, as far as they lie inside the cue. */
function knownWords(submitted: readonly CaptionWord[], cue: Span, stored: readonly ManifestCaption[]): CaptionWord[] {
  if (submitted.length === 0) return []
  const left = stored.flatMap(({ words = [] }) => words)
  return submitted.filter((word) => {
    const index = left.findIndex((known) => isSameCue(known, word))
    if (index === -1 || word.startSec < cue.startSec || word.endSec > cue.endSec) return false
    left.splice(index, 1)
    return true
  })
}

/** The submitted words that the host timed itself; nothing unless they are the cue's text, word for word. */
export function reuseStoredWords(
  submitted: readonly CaptionWord[],
  cue: CaptionWord,
  stored: readonly ManifestCaption[],
): CaptionWord[] | undefined {
  const kept = knownWords(submitted, cue, stored)
  const texts = wordsOf(cue.text)
  const isWhole = kept.length === texts.length && kept.every(({ text }, index) => text === texts[index])
  return isWhole && kept.length > 0 ? kept : undefined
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

/** The cue at another time, with the words that are still inside. */
function retimeCue({ words = [], ...cue }: ManifestCaption, { startSec, endSec }: Span): ManifestCaption {
  const kept = words
    .map((word) => ({ ...word, startSec: Math.max(startSec, word.startSec), endSec: Math.min(endSec, word.endSec) }))
    .filter((word) => word.endSec > word.startSec)
  return { ...cue, startSec, endSec, ...(kept.length > 0 && { words: kept }) }
}

const clamp = ({ startSec, endSec }: Span, limitSec: number): Span => {
  const start = Math.max(0, Math.min(startSec, limitSec))
  return { startSec: start, endSec: Math.min(Math.max(endSec, start), limitSec) }
}

export const inOrder = (cues: readonly ManifestCaption[]): ManifestCaption[] =>
  cues.toSorted((a, b) => a.startSec - b.startSec || a.endSec - b.endSec)

/** Moves each cue behind the one before it; a cue for which no time is left is dropped. */
function resolveCueOverlaps(sorted: readonly ManifestCaption[], limitSec: number): ManifestCaption[] {
  const kept: ManifestCaption[] = []
  for (const cue of sorted) {
    const startSec = kept.at(-1)?.endSec ?? cue.startSec
    if (cue.startSec >= startSec - CUE_SLACK_SEC) {
      kept.push(cue)
      continue
    }
    const cut = { startSec, endSec: cue.endSec }
    const moved = { startSec, endSec: Math.min(limitSec, startSec + cue.endSec - cue.startSec) }
    const span = isTooShort(cut) ? moved : cut
    if (!isTooShort(span)) kept.push(retimeCue(cue, span))
  }
  return kept
}

/** Makes a fresh transcript fit its clip. */
export function clampCuesToClip(cues: readonly ManifestCaption[], durationSec: number): ManifestCaption[] {
  const clamped = cues.map((cue) => retimeCue(cue, clamp(cue, durationSec))).filter((cue) => !isTooShort(cue))
  return resolveCueOverlaps(inOrder(clamped), durationSec)
}

const word = z.object({ startSec: z.number(), endSec: z.number(), text: z.string() })
const submittedCue = word.extend({
  edited: z.literal(true).optional().catch(undefined),
  words: z.array(word).catch([]),
})
type SubmittedCue = z.infer<typeof submittedCue>

/**
 * Adds the times of words that are still known to a submitted cue, and marks it if the player has written or moved it.
 */
function describeCue(sent: SubmittedCue, span: Span, stored: readonly ManifestCaption[]): ManifestCaption {
  const cue = { ...span, text: sent.text }
  const sameText = stored.filter(({ text }) => text === cue.text)
  const ofSameText = knownWords(sent.words, cue, sameText)
  const ofAny = ofSameText.length > 0 ? undefined : reuseStoredWords(sent.words, cue, stored)
  const source = sameText.find((known) => isSameCue(known, cue)) ?? (ofAny && findCoveringCaption(stored, cue))
  const words = ofAny ?? ofSameText
  const isEdited = !source || source.edited || sent.edited
  return { ...cue, ...(isEdited && { edited: true }), ...(words.length > 0 && { words }) }
}

/** Checks the captions that the page wants stored, and puts them in order. */
export function validateCues(
  sent: unknown,
  stored: readonly ManifestCaption[],
  durationSec: number,
): { ok: true; cues: ManifestCaption[] } | CueProblem {
  if (!Array.isArray(sent)) return { ok: false, reason: 'not-an-array' }
  // Transcripts may have more or longer captions than players may write. The player can still edit those.
  if (sent.length > Math.max(MAX_CUES, stored.length)) return { ok: false, reason: 'too-many-cues' }
  const storedTexts = new Set(stored.map(({ text }) => text))
  const limitSec = durationSec > 0 ? durationSec : Infinity
  const cues: ManifestCaption[] = []
  for (const [index, value] of sent.entries()) {
    const { data } = submittedCue.safeParse(value)
    if (!data) return { ok: false, reason: 'bad-cue', index }
    const cue = { ...data, text: data.text.replaceAll(/\r\n?/g, '\n') }
    if (cue.text.length > MAX_CAPTION_LENGTH && !storedTexts.has(cue.text))
      return { ok: false, reason: 'text-too-long', index }
    const span = clamp(cue, limitSec)
    if (!isTooShort(span)) cues.push(describeCue(cue, span, stored))
    else if (!stored.some((known) => isSameCue(known, data))) return { ok: false, reason: 'bad-cue', index }
  }
  const sorted = inOrder(cues)
  const unmoved = new Set(sorted)
  const resolved = resolveCueOverlaps(sorted, limitSec)
  return { ok: true, cues: resolved.map((cue) => (unmoved.has(cue) ? cue : { ...cue, edited: true })) }
}

/** Moves captions later, as by what was cut away before them. */
export function shiftCaptions(captions: readonly ManifestCaption[], seconds: number): ManifestCaption[] {
  const shift = <Cue extends CaptionWord>(cue: Cue): Cue => ({
    ...cue,
    startSec: cue.startSec + seconds,
    endSec: cue.endSec + seconds,
  })
  return captions.map(({ words, ...caption }) => ({ ...shift(caption), ...(words && { words: words.map(shift) }) }))
}
