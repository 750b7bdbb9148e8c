import { createWriteStream } from 'node:fs'
import { pipeline } from 'node:stream/promises'
import type {
  CaptionCanvas,
  CaptionLook,
  CaptionMotion,
  DrawnCaption,
} from '../../../shared/captions/drawn-captions.ts'
import type { ResolvedCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { clamp } from '../../../shared/clamp.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { Size } from '../composition/checks.ts'
import { type AnimationFrame, animatedPng, MAX_FRAME_HUNDREDTHS } from './animated-png.ts'
import { animationTiming, type CaptionPiece, captionPieces, shownCaptions } from './caption-pieces.ts'

/**
 * Draws captions as the studio shows them. One result for each, in the same order; undefined for those outside the
 * picture.
 */
export type DrawCaptions = (
  canvas: Pick<CaptionCanvas, 'width' | 'height' | 'style'>,
  looks: readonly CaptionLook[],
) => AsyncIterable<DrawnCaption | null>

/** A frame, and how long it is shown. Empty between two captions. */
interface CaptionShot {
  hundredths: number
  look?: CaptionLook | undefined
}

/** How long one frame of a moving caption is shown. */
const STEP_HUNDREDTHS = 2
const POP_PEAK = 0.6

/** How a caption looks at a certain point of its opening and closing animation; both are given as shares from 0 to 1. */
function motionAt({ animation, fontSizePx }: ResolvedCaptionStyle, came: number, went: number): CaptionMotion {
  const opacity = Math.min(came, 1 - went)
  if (animation === 'rise') return { opacity, scale: 1, below: (fontSizePx / 2) * (1 - came) }
  if (animation === 'fade') return { opacity, scale: 1, below: 0 }
  const scale = came < POP_PEAK ? 0.7 + (0.4 * came) / POP_PEAK : 1.1 - (0.1 * (came - POP_PEAK)) / (1 - POP_PEAK)
  return { opacity: 1, scale, below: 0 }
}

const shareOf = (hundredths: number, ms: number) => (ms > 0 ? clamp((hundredths * 10) / ms) : 0)

/** Divides a piece into steps during which nothing moves. There are many only during an animation. */
function* stepsOf(
  piece: CaptionPiece,
  style: ResolvedCaptionStyle,
): Generator<{ until: number; motion?: CaptionMotion }> {
  const timing = animationTiming(style.animation, piece)
  const [arrived, leaving] = [piece.start + Math.ceil(timing.in / 10), piece.end - Math.ceil(timing.out / 10)]
  let reached = piece.start
  while (reached < piece.end) {
    const isStill = reached >= arrived && reached < leaving
    const until = isStill ? leaving : Math.min(piece.end, reached + STEP_HUNDREDTHS)
    const middle = (reached + until) / 2
    const came = reached < arrived ? shareOf(middle - piece.start, timing.in) : 1
    yield { until, ...(!isStill && { motion: motionAt(style, came, shareOf(middle - leaving, timing.out)) }) }
    reached = until
  }
}

/** Everything that the captions show from the clip's beginning on. Where two overlap, the first stays. */
function captionShots(cues: readonly ManifestCaption[], style: ResolvedCaptionStyle): CaptionShot[] {
  const shots: CaptionShot[] = []
  let reached = 0
  function show(until: number, look?: CaptionLook) {
    while (reached < until) {
      const hundredths = Math.min(until - reached, MAX_FRAME_HUNDREDTHS)
      shots.push({ hundredths, look })
      reached += hundredths
    }
  }
  for (const cue of shownCaptions(cues))
    for (const piece of captionPieces(cue, style)) {
      show(piece.start)
      for (const { until, motion } of stepsOf(piece, style)) show(until, { cue, spokenWord: piece.spokenWord, motion })
    }
  show(reached + 1) // an empty frame ends the last caption
  return shots
}

async function* framesOf(
  shots: readonly CaptionShot[],
  drawn: AsyncIterable<DrawnCaption | null>,
): AsyncGenerator<AnimationFrame> {
  let next = 0
  const emptyUntilNext = function* () {
    for (let shot = shots[next]; shot && !shot.look; shot = shots[++next]) yield { hundredths: shot.hundredths }
  }
  for await (const picture of drawn) {
    yield* emptyUntilNext()
    const { hundredths = 0 } = shots[next++] ?? {}
    yield { hundredths, picture: picture ? { ...picture, png: Buffer.from(picture.png, 'base64') } : undefined }
  }
  yield* emptyUntilNext()
  if (next < shots.length) throw new Error('not every caption was drawn')
}

/**
 * Writes the film that lays captions over a picture of this size: transparent, with a frame whenever something changes.
 */
export async function writeCaptionFilm(
  file: string,
  cues: readonly ManifestCaption[],
  { style, frame, draw }: { style: ResolvedCaptionStyle; frame: Size; draw: DrawCaptions },
): Promise<void> {
  const shots = captionShots(cues, style)
  const drawn = draw(
    { ...frame, style },
    shots.flatMap(({ look }) => look ?? []),
  )
  await pipeline(animatedPng(frame, shots.length, framesOf(shots, drawn)), createWriteStream(file))
}
