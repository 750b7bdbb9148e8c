import grids from '../../assets/pixel-icons.txt?raw'

/** Position and size on a canvas of 24 by 24 units, and a transform for tilted blocks. */
export type PixelBlock = readonly [x: number, y: number, width: number, height: number, transform?: string]

const CELL = 3

/** Reads drawings: a line with a name, then eight lines of squares. Adjacent squares of a line become one block. */
function readGrids(text: string) {
  const drawings: Record<string, PixelBlock[]> = {}
  for (const part of text.split(/\n\s*\n/)) {
    const [name = '', ...rows] = part.split('\n').filter((line) => !line.startsWith('# '))
    drawings[name] = rows.flatMap((row, y) =>
      [...row.matchAll(/#+/g)].map(({ 0: run, index }): PixelBlock => [
        index * CELL,
        y * CELL,
        run.length * CELL,
        CELL,
      ]),
    )
  }
  return drawings
}

const square = ([x, y]: readonly [number, number]): PixelBlock => [x, y, CELL, CELL]

// prettier-ignore
const heart = ([
  [3, 0], [6, 0], [8, 0], [13, 0], [15, 0], [18, 0], [0, 3], [10.5, 3], [21, 3], [0, 6], [21, 6], [0, 9], [21, 9],
  [3, 12], [18, 12], [6, 15], [15, 15], [9, 18], [12, 18],
] as const).map(square)

/** Two eyes, closed from laughing, tilted towards each other. */
function laughingEyes(): PixelBlock[] {
  // prettier-ignore
  const left = [[1.5, 1], [4.3, 2], [3.6, 4.8], [0.8, 5.8]] as const
  return [
    ...left.map(([x, y]): PixelBlock => [x, y, CELL, CELL, `rotate(19.64 ${x} ${y})`]),
    ...left.map(([x, y]): PixelBlock => [0, 0, CELL, CELL, `matrix(-0.942 0.336 0.336 0.942 ${24 - x} ${y})`]),
  ]
}

const drawn = readGrids(grids)

/** All drawings, including those of the navigation, which aren't in the registry. */
export const pixelDrawings: Readonly<Record<string, readonly PixelBlock[]>> = {
  ...drawn,
  heart,
  'heart-mini': heart.map(([x, y]) => [4 + (x * 2) / 3, 5 + (y * 2) / 3, 2, 2]),
  funny: [...laughingEyes(), [3, 12, 18, 3], [3, 15, 3, 3], [18, 15, 3, 3], [6, 18, 12, 3]],
  bell: [
    [9, 0, 6, 6], [6, 3, 3, 3], [15, 3, 3, 3], [3, 6, 3, 12], [18, 6, 3, 12],
    [0, 15, 3, 3], [6, 15, 12, 3], [21, 15, 3, 3], [9, 21, 6, 3],
  ], // prettier-ignore
}

// prettier-ignore
export const PIXEL_ICON_NAMES = [
  'gamepad', 'playlist', 'clip', 'heart', 'shocked', 'sad', 'funny', 'shield', 'plus', 'folder', 'trophy', 'alert',
  'upload', 'download', 'send', 'link', 'waveform', 'feed', 'community', 'pathlume', 'reviews', 'fork', 'bell',
  'settings', 'comment', 'repost', 'share', 'heart-filled', 'heart-mini',
] as const
