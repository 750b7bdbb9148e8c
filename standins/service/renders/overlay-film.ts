import { mkdir, rm, writeFile } from 'node:fs/promises'
import { join, sep } from 'node:path'
import { setImmediate as otherWork } from 'node:timers/promises'
import { drawFrame, type PackSceneProps, unitSize } from '../../../shared/style-packs/drawing/scene.ts'
import type { FrameTiming } from '../../../shared/style-packs/planning.ts'
import type { MediaTool } from '../media/media-tool.ts'
import type { DrawingPage, PlacedElement } from './drawing-browser.ts'

/** How far the shadow of an element can reach, in units. */
const SHADOW_REACH_UNITS = 32
/** How long the drawing of frames may keep the service's other work waiting. */
const LONGEST_WORK_MS = 20
const MOST_REPEATS = 30
const SHORTEST_PIECE_SEC = 0.5

/** A picture, and the number of successive frames that show it. */
interface Shot {
  picture: number
  count: number
}

/** A part of the video that is encoded once. */
interface Piece {
  shots: Shot[]
  repeats: number
}

/** Draws all frames. If one looks like the frame before, that is only shown longer. */
async function drawShots(scene: PackSceneProps) {
  const frames: PlacedElement[][] = []
  const markups: Record<string, string> = {}
  const shots: Shot[] = []
  let last = ''
  let pausedAt = performance.now()
  for (let frame = 0; frame < scene.durationInFrames; frame++) {
    if (performance.now() - pausedAt > LONGEST_WORK_MS) {
      await otherWork()
      pausedAt = performance.now()
    }
    const drawn = drawFrame(scene, frame).map(({ key, style, markup }) => {
      markups[key] = markup
      return { key, style }
    })
    const look = JSON.stringify(drawn)
    const shot = shots.at(-1)
    if (shot && look === last) shot.count++
    else shots.push({ picture: frames.push(drawn) - 1, count: 1 })
    last = look
  }
  return { frames, markups, shots }
}

/**
 * Divides the film into pieces. A picture that stands still for long becomes a short piece that is repeated, which is
 * much faster to encode.
 */
export function piecesOf(shots: readonly Shot[], fps: number): Piece[] {
  const pieces: Piece[] = []
  const add = (shot: Shot) => {
    const piece = pieces.at(-1)
    if (piece?.repeats === 1) piece.shots.push(shot)
    else pieces.push({ shots: [shot], repeats: 1 })
  }
  for (const { picture, count } of shots) {
    const repeats = Math.min(MOST_REPEATS, Math.floor(count / Math.max(2, SHORTEST_PIECE_SEC * fps)))
    if (repeats > 1) pieces.push({ shots: [{ picture, count: Math.floor(count / repeats) }], repeats })
    const left = repeats > 1 ? count % repeats : count
    if (left > 0) add({ picture, count: left })
  }
  return pieces
}

const words = (text: string) => text.split(' ')
/**
 * Settings for a transparent video. The encoder stores transparency as a second video beside the colours. Only the first
 * frame of a piece is stored whole, because clips take no films of more than 64 MB.
 */
const ENCODING = words(
  '-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -row-mt 1 -tile-columns 2 -threads 4' +
    ' -crf 14 -b:v 0 -auto-alt-ref 0 -lag-in-frames 0 -g 9999' +
    ' -colorspace bt709 -color_primaries bt709 -color_trc bt709 -color_range tv',
)

const pieceName = (index: number) => `piece-${index}.webm`

/** Makes the transparent video of a scene. Nothing else may use the folder meanwhile. */
export async function makeOverlayFilm(
  scene: PackSceneProps,
  { page, tool, folder, file }: { page: DrawingPage; tool: MediaTool; folder: string; file: string },
): Promise<void> {
  const { width, height, fps } = scene
  const { frames, markups, shots } = await drawShots(scene)
  const part = await page.takeFrames(frames, markups, { width, height, shadow: SHADOW_REACH_UNITS * unitSize(scene) })
  const isEmpty = part.width <= 0 || part.height <= 0
  const seen = isEmpty ? { x: 0, y: 0, width: 2, height: 2 } : part

  await rm(folder, { recursive: true, force: true }) // if the service was killed, its unfinished work is still there
  await mkdir(folder, { recursive: true })
  try {
    for (const index of frames.keys()) await writeFile(join(folder, `${index}.png`), await page.capture(index, seen))
    const pieces = piecesOf(shots, fps)
    await Promise.all(
      pieces.map((piece, index) =>
        tool.run([...pieceInputs(folder, piece, scene, seen), ...ENCODING, join(folder, pieceName(index))]),
      ),
    )
    const list = pieces.flatMap((piece, index) => {
      const frameCount = piece.shots.reduce((sum, { count }) => sum + count, 0)
      const entry = [`file ${pieceName(index)}`, `duration ${(frameCount / fps).toFixed(6)}`]
      return Array.from({ length: piece.repeats }, () => entry).flat()
    })
    // With backslashes in the path, ffmpeg wouldn't find the pieces in the folder of the list.
    const listFile = join(folder, 'list').replaceAll(sep, '/')
    await writeFile(listFile, ['ffconcat version 1.0', ...list].join('\n'))
    await tool.run(['-f', 'concat', '-i', listFile, '-c', 'copy', '-f', 'webm', file])
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

function pieceInputs(
  folder: string,
  { shots }: Piece,
  { width, height, fps }: FrameTiming,
  at: { x: number; y: number },
) {
  let start = 0
  const holds = shots.flatMap(({ count }) => {
    const hold = count > 1 ? [`loop=loop=${count - 1}:size=1:start=${start}`] : []
    start += count
    return hold
  })
  const steps = [
    'format=rgba',
    `pad=${width}:${height}:${at.x}:${at.y}:color=black@0`,
    'scale=out_color_matrix=bt709:out_range=tv',
    'format=yuva420p',
    ...holds,
    'setpts=N',
  ]
  const first = shots[0]?.picture ?? 0
  const source = ['-framerate', String(fps), '-start_number', String(first), '-i', join(folder, '%d.png')]
  return [...source, '-vf', steps.join(), '-frames:v', String(start)]
}
