import { createRequire } from 'node:module'
import { colors, sprites } from './sprites.ts'

interface Encoder {
  /** `delay` is in milliseconds. */
  writeFrame(
    indexes: Uint8Array,
    width: number,
    height: number,
    options: { palette: readonly (readonly number[])[]; delay: number },
  ): void
  finish(): void
  bytes(): Uint8Array
}

// The package's entry file for Node has no exports that `import` could name.
const { GIFEncoder } = createRequire(import.meta.url)('gifenc') as { GIFEncoder: () => Encoder }

const FRAMES = 10
const FRAME_MS = 70
const SPRITE_WIDTH = 12
const SPRITE_HEIGHT = 10

interface Move {
  /** The picture's size in squares. The sprite's resting place is its middle. */
  width: number
  height: number
  /** How far the sprite has moved from there, in squares. The moment goes from 0 to 1. */
  shift: (moment: number) => readonly [x: number, y: number]
  /** Whether the sprite is mirrored at this moment. */
  isMirrored?: (moment: number) => boolean
}

const wave = (moment: number) => Math.sin(moment * 2 * Math.PI)

export const moves: Readonly<Record<string, Move>> = {
  bounce: { width: 14, height: 18, shift: (moment) => [0, 3 - 6 * Math.abs(wave(moment / 2))] },
  shake: { width: 20, height: 12, shift: (moment) => [3 * wave(moment * 2), 0] },
  spin: { width: 14, height: 14, shift: () => [0, 0], isMirrored: (moment) => moment > 0.5 },
  float: { width: 16, height: 16, shift: (moment) => [2 * wave(moment), 2 * wave(moment + 0.25)] },
  flicker: { width: 14, height: 12, shift: (moment) => [0, Math.round(moment * FRAMES) % 2] },
  dance: { width: 20, height: 16, shift: (moment) => [3 * wave(moment), -2 * Math.abs(wave(moment))] },
}

const letters = Object.keys(colors)
const backgrounds = [
  [32, 36, 54],
  [54, 32, 48],
  [28, 48, 52],
  [48, 42, 28],
]

/** Draws a moving sprite. Each of its squares is `cell` pixels wide. */
export function drawGif(spriteName: string, moveName: string, cell: number): Uint8Array | undefined {
  const [sprite, move] = [sprites[spriteName], moves[moveName]]
  if (!sprite || !move) return undefined
  const background = backgrounds[(spriteName.length + moveName.length) % backgrounds.length] ?? []
  const palette = [background, ...Object.values(colors).map((color) => [...color])]
  const [width, height] = [move.width * cell, move.height * cell]
  const gif = GIFEncoder()

  for (let frame = 0; frame < FRAMES; frame++) {
    const moment = frame / FRAMES
    const pixels = new Uint8Array(width * height)
    const [shiftX, shiftY] = move.shift(moment)
    const left = Math.round(((move.width - SPRITE_WIDTH) / 2 + shiftX) * cell)
    const top = Math.round(((move.height - SPRITE_HEIGHT) / 2 + shiftY) * cell)
    for (const [row, line] of sprite.rows.entries()) {
      const drawn = move.isMirrored?.(moment) ? [...line].toReversed() : [...line]
      for (const [column, letter] of drawn.entries()) {
        if (letter === '.') continue
        const color = letters.indexOf(letter) + 1
        for (let y = Math.max(top + row * cell, 0); y < Math.min(top + (row + 1) * cell, height); y++) {
          const start = left + column * cell
          pixels.fill(color, y * width + Math.max(start, 0), y * width + Math.min(start + cell, width))
        }
      }
    }
    gif.writeFrame(pixels, width, height, { palette, delay: FRAME_MS })
  }
  gif.finish()
  return gif.bytes()
}
