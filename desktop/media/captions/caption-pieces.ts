import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { timeCueWords } from '../../../shared/captions/timed-words.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'

/** A caption for as long as it stands unchanged, in hundredths of a second. */
export interface CaptionPiece {
  start: number
  end: number
  /** The caption appears with it. */
  isFirst: boolean
  isLast: boolean
  /** The index of the highlighted word. */
  spokenWord?: number | undefined
}

const ANIMATIONS = {
  none: { ms: 0, hasExit: false },
  pop: { ms: 160, hasExit: false },
  fade: { ms: 150, hasExit: true },
  rise: { ms: 200, hasExit: true },
} as const

const hundredths = (sec: number) => Math.max(0, Math.round(sec * 100))

const isShown = ({ startSec, endSec, text }: ManifestCaption) =>
  Number.isFinite(startSec) && Number.isFinite(endSec) && endSec > startSec && text.trim() !== ''

/** The captions that have something to show, in the order in which they do. */
export const shownCaptions = (cues: readonly ManifestCaption[]) =>
  cues.filter(isShown).toSorted((a, b) => a.startSec - b.startSec || a.endSec - b.endSec)

/** Divides a caption into pieces, one for each highlighted word. */
export function captionPieces(cue: ManifestCaption, style: ResolvedCaptionStyle): CaptionPiece[] {
  const [start, end] = [hundredths(cue.startSec), hundredths(cue.endSec)]
  const pieces: Pick<CaptionPiece, 'start' | 'end' | 'spokenWord'>[] = []
  let reached = start
  const add = (until: number, spokenWord?: number) => {
    const to = Math.min(end, until)
    if (to <= reached) return
    pieces.push({ start: reached, end: to, spokenWord })
    reached = to
  }
  for (const [index, word] of (style.karaoke ? timeCueWords(cue) : []).entries()) {
    add(hundredths(word.startSec))
    add(hundredths(word.endSec), index)
  }
  add(end)
  return pieces.map((piece, index) => ({ ...piece, isFirst: index === 0, isLast: index === pieces.length - 1 }))
}

/** How long a piece takes to come and to go, in milliseconds. */
export function animationTiming(
  animation: ResolvedCaptionStyle['animation'],
  { start, end, isFirst, isLast }: CaptionPiece,
): { in: number; out: number } {
  const { ms, hasExit } = ANIMATIONS[animation]
  const exits = hasExit && isLast
  const length = (end - start) * 10
  const duration = Math.min(ms, isFirst && exits ? Math.floor(length / 2) : length)
  return { in: isFirst ? duration : 0, out: exits ? duration : 0 }
}
