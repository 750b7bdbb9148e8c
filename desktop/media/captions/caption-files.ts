import { basename, format, join, parse } from 'node:path'
import type { Size } from '../composition/checks.ts'

const RENDER_HEIGHT = 1080

/** The subtitle file that is drawn into a clip. */
export const captionBurnPath = (userData: string, clipPath: string) =>
  join(userData, 'caption-burns', `${basename(clipPath)}.ass`)

/** The copy of a clip that has its captions in the picture. */
export function captionedCopyPath(clipPath: string): string {
  const { dir, name, ext } = parse(clipPath)
  return format({ dir, name: `${name}-captioned`, ext })
}

/** Captions are laid out on a frame of one height, whatever the clip's. */
export const captionRenderSize = ({ width, height }: Size): Size => ({
  width: Math.round((width * RENDER_HEIGHT) / height),
  height: RENDER_HEIGHT,
})
