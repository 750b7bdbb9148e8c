import { type CaptionStyle, parseCaptionStyle } from '../../../shared/captions/caption-style.ts'
import type { FacecamCrop, FacecamLayout } from '../../../shared/facecam-layout.ts'
import type { TrimSection } from '../../../shared/records/library.ts'
import type { ClipBox, PackFormat, StylePack } from '../../../shared/style-packs/pack.ts'
import type { CameraPlan } from './styled-facecam.ts'

/** How a template shows the camera on one clip. */
export interface StyledFacecam {
  layout: FacecamLayout
  box?: FacecamCrop
  crop?: FacecamCrop
  shows: TrimSection[]
  /**
   * The clip has its camera drawn in already. It is drawn again in the same way, because the template starts from the
   * picture without it.
   */
  asBefore?: true
}

/** The parts of a template that are rendered on this computer, besides the films from the service. */
export interface LocalWork {
  format: PackFormat
  clipBox?: ClipBox
  /** The look of the captions; without it there are none. */
  captions?: CaptionStyle
  keepUncaptioned?: true
  captionsMicOnly?: true
  captionsLayer?: 'under-camera'
  facecam?: StyledFacecam
  /** The clip shows the camera, and the template does not. */
  facecamHidden?: true
}

export function localWorkOf({ format, clip, captions }: StylePack, { facecam, facecamHidden }: CameraPlan): LocalWork {
  const { enabled, keepUncaptioned, micOnly, layer, ...style } = captions
  return {
    format,
    ...(clip.box && { clipBox: clip.box }),
    ...(enabled && {
      captions: parseCaptionStyle(style) ?? {},
      ...(keepUncaptioned && { keepUncaptioned }),
      ...(micOnly && { captionsMicOnly: true }),
      ...(layer === 'under-camera' && { captionsLayer: layer }),
    }),
    ...(facecam && { facecam }),
    ...(facecamHidden && { facecamHidden }),
  }
}

/** Whether the computer alone makes something new of the clip. */
export const changesClip = ({ format, clipBox, captions, facecam, facecamHidden }: LocalWork): boolean =>
  format !== 'source' ||
  clipBox !== undefined ||
  captions !== undefined ||
  facecamHidden === true ||
  (facecam !== undefined && !facecam.asBefore)
