import type { FacecamBorder, FacecamLayout } from '../../../shared/facecam-layout.ts'
import type { FacecamTrack } from '../../../shared/records/clip-manifest.ts'
import type { TrimSection } from '../../../shared/records/library.ts'
import { findStretch } from '../clips/cut-start.ts'
import { sizeOfFilm } from '../clips/picture-size.ts'
import type { FacecamLayer } from '../composition/composition.ts'
import type { FacecamLayerBorder } from '../composition/facecam-picture.ts'
import { runCompositeWithBorderFallback } from '../composition/run-composite.ts'
import { applyMicGain } from '../sound/mic-remix.ts'
import { frameRate, pictureFacts, probeStreams, videoSize } from '../tool/probe-streams.ts'
import type { JobControls } from '../tool/run-ffmpeg.ts'

/** The file of a stored border picture; nothing when there is none of that name. */
export type FindBorderPicture = (name: string) => string | undefined

export interface FacecamBurn {
  source: string
  /** The stretch of the source to use. */
  window?: TrimSection | undefined
  output: string
  facecam: FacecamTrack
  durationSec: number
  muteAudio?: boolean | undefined
  layout: FacecamLayout
  /** A change of the microphone that the source does not have yet. */
  micGainDelta?: number | undefined
  micMixGain?: number | undefined
  borderPicturePath?: FindBorderPicture | undefined
  mostThreads?: number | undefined
}

const FALLBACK_SIZE = { width: 1920, height: 1080 }

/** Writes a clip with the camera drawn over it. */
export async function runFacecamBurn(ffmpegPath: string, burn: FacecamBurn, controls?: JobControls): Promise<void> {
  const { source, window, output, facecam, durationSec, muteAudio = false, layout } = burn
  const probe = await probeStreams(ffmpegPath, source)
  const layer = await facecamLayer(ffmpegPath, facecam, layout, {
    fps: probe && frameRate(probe),
    borderPicturePath: burn.borderPicturePath,
  })
  const soundMode = window ? 'encode' : 'copy'
  const job = {
    input: source,
    inputWindow: window && (await findStretch(ffmpegPath, source, window, controls)),
    output,
    layers: [layer],
    audio: { mode: muteAudio ? 'mute' : soundMode } as const,
    encode: {
      ...((await sizeOfFilm(ffmpegPath, source, probe, window)) ?? FALLBACK_SIZE),
      ...(probe && pictureFacts(probe)),
      mostThreads: burn.mostThreads,
    },
  }
  await runCompositeWithBorderFallback(ffmpegPath, job, durationSec, controls)
  const { micGainDelta: delta, micMixGain: gain } = burn
  if (!muteAudio) await applyMicGain(ffmpegPath, { path: output, delta, gain }, { signal: controls?.signal })
}

export interface FacecamDrawing {
  /** The clip's frames a second. */
  fps: number | undefined
  borderPicturePath?: FindBorderPicture | undefined
  /** The camera will get an exact place in the frame. */
  boxMode?: boolean
}

/** Lays a clip's camera over it, as a layout says. */
export async function facecamLayer(
  ffmpegPath: string,
  { file, offsetSec, inSec }: FacecamTrack,
  layout: FacecamLayout,
  { fps, borderPicturePath, boxMode }: FacecamDrawing,
): Promise<FacecamLayer> {
  const startSec = roundToFrame(offsetSec, fps)
  return {
    ...facecamLayerFromLayout(file, layout),
    ...(await facecamFraming(ffmpegPath, file, layout, borderPicturePath, boxMode)),
    startSec: startSec > 0 ? startSec : undefined,
    inSec,
  }
}

/** Whole frames of the clip; without a frame rate the time stays as it is. */
function roundToFrame(sec: number, fps: number | undefined): number {
  return fps && fps > 0 && Number.isFinite(sec) ? Math.round(sec * fps) / fps : sec
}

const facecamLayerFromLayout = (
  source: string,
  { corner, widthPercent, marginPercent, crop, position }: FacecamLayout,
): FacecamLayer => ({ kind: 'facecam', source, corner, widthPercent, marginPercent, crop, position })

/** The border of a camera, with the size of its picture, which a border needs unless the camera has an exact place. */
async function facecamFraming(
  ffmpegPath: string,
  trackPath: string,
  { border: stored }: FacecamLayout,
  borderPicturePath: FindBorderPicture = () => undefined,
  boxMode = false,
): Promise<Pick<FacecamLayer, 'border' | 'sourceSize'>> {
  const border = stored && layerBorder(stored, borderPicturePath)
  if (!border) return {}
  if (boxMode) return { border }
  const probe = await probeStreams(ffmpegPath, trackPath)
  const sourceSize = probe && videoSize(probe)
  if (sourceSize) return { border, sourceSize }
  console.warn('[facecam] could not read the camera’s size; drawing it without its border')
  return {}
}

function layerBorder(border: FacecamBorder, borderPicturePath: FindBorderPicture): FacecamLayerBorder | undefined {
  if (border.kind === 'color') {
    const { color, thicknessPercent, radiusPercent } = border
    return { color, thicknessPercent, radiusPercent }
  }
  const image = borderPicturePath(border.image)
  return image === undefined ? undefined : { image, radiusPercent: border.radiusPercent }
}
