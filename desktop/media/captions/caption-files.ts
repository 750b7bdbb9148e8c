import { join, parse } from 'node:path'
import { fittingName } from '../../files/name-length.ts'
import type { Size } from '../composition/checks.ts'

const RENDER_HEIGHT = 1080

/** The copy of a clip that has its captions in the picture. */
export function captionedCopyPath(clipPath: string): string {
  const { dir, name, ext } = parse(clipPath)
  return join(dir, fittingName(name, `-captioned${ext}`))
}

/** Captions are laid out on a frame of one height, whatever the clip's. */
export const captionRenderSize = ({ width, height }: Size): Size => ({
  width: Math.round((width * RENDER_HEIGHT) / height),
  height: RENDER_HEIGHT,
})
