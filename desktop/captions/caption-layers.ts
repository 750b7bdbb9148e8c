/*
 * Turns a clip's cues, style and frame size into a layer for the caption burn: it looks up the
 * font's file, then hands everything to the layer writer together with a maker of job folders.
 */
import { join } from 'node:path'
import type { ResolvedCaptionStyle } from '../../shared/captions/resolved-style.ts'
import type { ManifestCaption } from '../../shared/records/clip-manifest.ts'
import { createJobFolders } from '../files/job-folders.ts'
import type { DrawCaptions } from '../media/captions/caption-film.ts'
import { writeCaptionsLayer, type WrittenCaptions } from '../media/captions/captions-layer.ts'
import type { Size } from '../media/composition/checks.ts'
import type { CaptionFonts } from './caption-fonts.ts'

interface CaptionsInPicture {
  cues: readonly ManifestCaption[]
  style: ResolvedCaptionStyle
  /** The size of the picture. */
  frame: Size
}

/** Makes captions ready to be drawn over a clip, in their own font. Nothing when there is no text. */
export type WriteCaptionLayer = (
  ffmpegPath: string,
  captions: CaptionsInPicture,
) => Promise<WrittenCaptions | undefined>

export interface CaptionLayersOptions {
  userData: string
  fonts: Pick<CaptionFonts, 'faceOf'>
  draw?: DrawCaptions
}

export function createCaptionLayers({ userData, fonts, draw }: CaptionLayersOptions): WriteCaptionLayer {
  // Made once, so that all layers from this function get their working folders in the same place.
  const makeFolder = createJobFolders(join(userData, 'caption-burns'))
  return async (ffmpegPath, { cues, style, frame }) => {
    // An unknown font leaves this undefined, and the layer is written all the same.
    const fontFile = (await fonts.faceOf(style.fontFamily, style.fontWeight))?.file
    return writeCaptionsLayer({ ffmpegPath, makeFolder, cues, style, frame, fontFile, draw })
  }
}
