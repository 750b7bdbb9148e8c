import { pngSquareSize } from '../../../shared/png-square-size.ts'
import { Refusal } from '../http/refusal.ts'
import type { ShownMedia } from '../media/shown-media.ts'

const LEAST_SIDE = 32
/** Larger icons are reduced to this size, because every player's computer loads them. */
const MOST_PIXELS = 256 * 256

export const isSquareIcon = (png: Buffer) => pngSquareSize(png) >= LEAST_SIDE

/** Converts any picture to a PNG. Refuses pictures that can't be read or aren't square. */
export async function squarePngOf(shownMedia: ShownMedia, playerId: string, picture: Uint8Array): Promise<Buffer> {
  const { content } = await shownMedia.picture(playerId, picture, { mostPixels: MOST_PIXELS, ending: '.png' })
  const png = Buffer.from(content)
  if (isSquareIcon(png)) return png
  throw new Refusal(422, 'BAD_ICON', `The icon must be square, with at least ${LEAST_SIDE} pixels a side`)
}
