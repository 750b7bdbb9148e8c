// Draws the two default skins of Minecraft players: `npx tsx scripts/draw-minecraft-skins.ts`
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { iconToPng } from '../desktop/capture/games/icon-picture.ts'

const target = join(import.meta.dirname, '../client/features/profile/widgets/platforms/minecraft')
const SIDE = 64

/** Rows of colours from top to bottom, and other rows for the front. A dot leaves a pixel empty. */
interface Part {
  /**
   * One sign for each row of pixels, so the text is as long as the box is high. The first sign
   * also colours the top of the box and the last its underside.
   */
  readonly rows: string
  readonly front?: readonly string[]
}
/**
 * A box lies unfolded in the picture, with `at` as the upper left corner. It takes 2 * (width +
 * depth) by depth + height pixels: 32 by 16 for the head.
 */
interface Box {
  readonly at: readonly [left: number, top: number]
  readonly size: readonly [width: number, height: number, depth: number]
}

const HEAD: Box = { at: [0, 0], size: [8, 8, 8] }
const HAT: Box = { at: [32, 0], size: [8, 8, 8] }
const BODY: Box = { at: [16, 16], size: [8, 12, 4] }
const LEGS: readonly Box[] = [
  { at: [0, 16], size: [4, 12, 4] },
  { at: [16, 48], size: [4, 12, 4] },
]
/**
 * The arms keep their corners at either width. Only the unfolded strip becomes shorter: 16 pixels
 * for width 4, 14 for width 3.
 */
const arms = (width: number): readonly Box[] => [
  { at: [40, 16], size: [width, 12, 4] },
  { at: [32, 48], size: [width, 12, 4] },
]

interface Look {
  readonly file: string
  readonly armWidth: number
  /**
   * Signs used in the parts, with their colours as 0xRRGGBB. The dot must not be among them, or
   * empty pixels would be painted.
   */
  readonly colors: Readonly<Record<string, number>>
  readonly head: Part
  readonly hat: Part
  readonly body: Part
  readonly arm: Part
  readonly leg: Part
}

const LOOKS: readonly Look[] = [
  {
    file: 'classic-skin.png',
    armWidth: 4,
    colors: {
      h: 0x2a2140,
      s: 0xc98a5e,
      w: 0xf4f1e8,
      e: 0x1c6b7a,
      m: 0x8f5338,
      t: 0x1fae94,
      d: 0x15806d,
      y: 0xf2c14e,
      j: 0x2b3350,
      k: 0x1b2036,
      b: 0xe8e4da,
    },
    head: {
      rows: 'hhhhhhss',
      front: ['hhhhhhhh', 'hhhhhhhh', 'hhshhssh', 'ssssssss', 'swessews', 'ssssssss', 'ssmmmsss', 'ssssssss'],
    },
    hat: { rows: 'tty.....', front: ['tttttttt', 'tttttttt', 'yyyyyyyy'] },
    body: {
      rows: 'ttttttttttdd',
      front: [
        'tdssssdt',
        'ttdssdtt',
        'ttbddbtt',
        'ttbttbtt',
        'tttttttt',
        'ttyttytt',
        'ttyyyytt',
        'tttyyttt',
        'tddddddt',
        'tdttttdt',
        'tdttttdt',
        'dddddddd',
      ],
    },
    arm: { rows: 'ttttytttddss' },
    leg: { rows: 'jjjjjjjjjkbb' },
  },
  {
    file: 'slim-skin.png',
    armWidth: 3,
    colors: {
      h: 0xd9622b,
      r: 0xb84c1e,
      s: 0xf0c4a0,
      w: 0xffffff,
      e: 0x5a3fa8,
      m: 0xc46a5a,
      c: 0xf7e6d6,
      v: 0x6b4bc4,
      d: 0x4e3596,
      g: 0x8de05b,
      p: 0x33303f,
      k: 0x211f2b,
      b: 0x8de05b,
    },
    head: {
      rows: 'hhhhhhrr',
      front: ['hhhhhhhh', 'hhhhhhhh', 'hhhhssrh', 'hhssssrh', 'rwessewr', 'rssssssr', 'sssmmsss', 'ssssssss'],
    },
    hat: { rows: 'g..gg...', front: ['gggggggg', ...Array.from({ length: 7 }, () => '........')] },
    body: {
      rows: 'vvvvvvvvddpp',
      front: [
        'vdcssvdv',
        'vdccccdv',
        'vvdccdvv',
        'vvdccdvv',
        'gvdccdvg',
        'vvdccdvv',
        'vvdccdvv',
        'vvdccdvv',
        'ddddcddd',
        'pppppppp',
        'pppggppp',
        'pppppppp',
      ],
    },
    arm: { rows: 'vvvgvvvvvdss' },
    leg: { rows: 'pppppppppkbk' },
  },
]

function draw({ armWidth, colors, ...look }: Look): Buffer {
  // Filled with zeros, so a pixel that is never painted stays fully transparent.
  const pixels = Buffer.alloc(SIDE * SIDE * 4)

  /**
   * Varies the colours a little, as cloth and hair are never of one colour. `light` makes each side brighter or darker.
   */
  function paint(x: number, y: number, sign: string | undefined, light: number) {
    const color = colors[sign ?? '.']
    if (color === undefined) return
    // Depends on the place alone, so each run draws the same picture. The remainder is 0 to 4,
    // which gives factors from 0.964 to 1.036; at x = 8, y = 8 it is 224 % 5 = 4, so 1.036.
    const grain = 1 + (((x * 7 + y * 13 + x * y) % 5) - 2) * 0.018
    // Blue comes first, as the `bgra` picture below expects. Without the limit, bright values
    // would wrap around in the buffer: 255 * 1.036 is 264 and would be stored as 8.
    const channels = [color & 255, (color >> 8) & 255, color >> 16].map((each) => Math.min(255, each * light * grain))
    pixels.set([...channels, 255], (y * SIDE + x) * 4)
  }

  function wrap({ at: [left, top], size: [width, height, depth] }: Box, { rows, front = [] }: Part) {
    for (let x = 0; x < width; x += 1) {
      for (let y = 0; y < depth; y += 1) {
        paint(left + depth + x, top + y, rows.at(0), 1.06)
        paint(left + depth + width + x, top + y, rows.at(-1), 0.8)
      }
    }
    // Goes once around the box: one side, the front, the other side, the back. For the head, the
    // front is x = 8 to 15.
    for (let x = 0; x < 2 * (width + depth); x += 1) {
      const column = x - depth
      const isFront = column >= 0 && column < width
      for (let y = 0; y < height; y += 1) {
        // Rows that `front` lacks come from `rows`, as below the third row of the classic hat. A
        // dot in `front` counts as a sign, so it keeps the pixel empty even where `rows` has a
        // colour.
        const sign = (isFront && front[y]?.[column]) || rows[y]
        paint(left + x, top + depth + y, sign, isFront ? 1 : 0.92)
      }
    }
  }

  wrap(HEAD, look.head)
  wrap(HAT, look.hat)
  wrap(BODY, look.body)
  for (const box of arms(armWidth)) wrap(box, look.arm)
  for (const box of LEGS) wrap(box, look.leg)
  return pixels
}

for (const look of LOOKS) {
  const png = iconToPng({ kind: 'bgra', width: SIDE, height: SIDE, pixels: draw(look) })
  // The folder must exist already. Without a picture nothing is written, and an earlier file stays
  // as it is.
  if (png) writeFileSync(join(target, look.file), png)
}
