import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pngSquareSize } from '../../../shared/png-square-size.ts'
import { Refusal } from '../http/refusal.ts'
import { checkStart } from '../media/check-start.ts'
import type { MediaTool } from '../media/media-tool.ts'

const LEAST_SIDE = 32
const MOST_PIXELS = 4096 * 4096
/** Larger icons are reduced to this size, because every player's computer loads them. */
const SMALLER = "scale='min(256,iw)':'min(256,ih)':force_original_aspect_ratio=decrease"

export const isSquareIcon = (png: Buffer) => pngSquareSize(png) >= LEAST_SIDE

/** Converts any picture to a PNG. Refuses pictures that can't be read or aren't square. */
export async function squarePngOf(tool: MediaTool, picture: Uint8Array): Promise<Buffer> {
  checkStart(picture)
  const folder = await mkdtemp(join(tmpdir(), 'kestova-icon-'))
  const [given, drawn] = [join(folder, 'given'), join(folder, 'drawn.png')]
  try {
    await writeFile(given, picture)
    const limits = ['-max_pixels', String(MOST_PIXELS)]
    await tool.run([...limits, '-i', given, '-vf', SMALLER, '-frames:v', '1', '-update', '1', drawn])
    const png = await readFile(drawn)
    if (isSquareIcon(png)) return png
  } catch {
    throw new Refusal(422, 'BAD_ICON', 'This picture cannot be read')
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
  throw new Refusal(422, 'BAD_ICON', `The icon must be square, with at least ${LEAST_SIDE} pixels a side`)
}
