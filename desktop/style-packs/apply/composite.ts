/*
 * Turns one clip into its styled video by describing a composition job and handing it to ffmpeg.
 * The source is probed first, because frame size, frame rate and sound handling all depend on it;
 * overlay films and the camera then become layers, in that order. One job serves as the base for
 * both results: with captions it is run once without them and once with them on top, otherwise
 * only once. The microphone gain is applied to each finished file, after its picture is done.
 */
import { existsSync } from 'node:fs'
import { extname } from 'node:path'
import { resolveCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { splitCueLines } from '../../../shared/captions/cue-lines.ts'
import type { ClipManifest, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { TrimSection } from '../../../shared/records/library.ts'
import { formatFit, type FrameSize, frameSizeFor } from '../../../shared/style-packs/timing.ts'
import { copyBytes } from '../../files/move-file.ts'
import type { WrittenCaptions } from '../../media/captions/captions-layer.ts'
import { findStretch } from '../../media/clips/cut-start.ts'
import { sizeOfFilm } from '../../media/clips/picture-size.ts'
import { type CompositionJob, type CompositionLayer, HIGH_QUALITY_ENCODE } from '../../media/composition/composition.ts'
import type { CompositionAudio } from '../../media/composition/mix-audio.ts'
import { runCompositeWithBorderFallback } from '../../media/composition/run-composite.ts'
import { facecamLayer, type FindBorderPicture } from '../../media/camera/facecam-burn.ts'
import { applyMicGain } from '../../media/sound/mic-remix.ts'
import { audioStreams, frameRate, pictureFacts, probeStreams } from '../../media/tool/probe-streams.ts'
import type { JobControls } from '../../media/tool/run-ffmpeg.ts'
import { type ApplyRecord, type StagedOverlay } from './apply-records.ts'

/** The picture and the sound that a template is laid over. */
export interface StyledSource {
  file: string
  /** The stretch of it that the clip shows. */
  window?: TrimSection | undefined
  /** The clip is muted, though this file has its sound. */
  isMuted?: boolean | undefined
  /** A change of the microphone that the file does not have yet. */
  micGainDelta?: number | undefined
}

export interface StyledComposition {
  source: StyledSource
  record: ApplyRecord
  manifest: ClipManifest | undefined
  durationSec: number
  overlays: readonly StagedOverlay[]
  cues: readonly ManifestCaption[]
  /** The camera is to be drawn. */
  drawsCamera: boolean
  /**
   * Its extension is compared with the source's when deciding whether a plain copy can stand in
   * for an encode.
   */
  output: string
  /** The path for a second version without captions, if the template has captions. */
  uncaptioned: string
}

export interface StyleRenderer {
  ffmpegPath: string
  writeCaptions(
    ffmpegPath: string,
    captions: { cues: readonly ManifestCaption[]; style: ReturnType<typeof resolveCaptionStyle>; frame: FrameSize },
  ): Promise<WrittenCaptions | undefined>
  borderPicturePath: FindBorderPicture
}

/**
 * Stands in when the size of the source cannot be read, so that a frame can still be worked out.
 */
const USUAL_FRAME = { width: 1920, height: 1080 }

/** Writes a clip in its template. Answers whether there is a version without captions beside it. */
export async function renderStyledClip(
  { ffmpegPath, writeCaptions, borderPicturePath }: StyleRenderer,
  composition: StyledComposition,
  controls?: JobControls,
): Promise<{ hasUncaptioned: boolean }> {
  const { source, record, manifest, durationSec, overlays, cues, output, uncaptioned } = composition
  // The probe can come back empty. The frame rate and picture facts are then left out, and one
  // audio stream is assumed.
  const probe = await probeStreams(ffmpegPath, source.file)
  const frame = frameSizeFor(
    record.format,
    (await sizeOfFilm(ffmpegPath, source.file, probe, source.window)) ?? USUAL_FRAME,
  )
  const fps = probe && frameRate(probe)

  const layers: CompositionLayer[] = overlays.map(({ file, startSec }) => ({
    kind: 'overlay-video',
    source: file,
    alpha: true,
    startSec,
    fps,
  }))
  const track = manifest?.tracks.facecam
  // If the record asks for a camera but the manifest has no track for it, the clip is rendered
  // without one and no error is raised.
  if (composition.drawsCamera && record.facecam && track) {
    const { layout, box, crop, shows } = record.facecam
    const drawing = { fps, borderPicturePath, boxMode: box !== undefined }
    const layer = await facecamLayer(ffmpegPath, track, layout, drawing)
    // A box in the record replaces the layer's own, with the layer's crop as fallback. Without a
    // box the record's crop is ignored, while the shown stretches are set either way.
    layers.push({ ...layer, ...(box && { box, crop: crop ?? layer.crop }), shows })
  }

  const { window } = source
  const job: CompositionJob = {
    input: source.file,
    inputWindow: window && (await findStretch(ffmpegPath, source.file, window, controls)),
    output,
    layers,
    audio: audioOf(composition, probe ? audioStreams(probe).length : 1),
    encode: {
      ...frame,
      ...(overlays.length > 0 && HIGH_QUALITY_ENCODE),
      ...(probe && pictureFacts(probe)),
      fit: formatFit(record.format),
      clipBox: record.clipBox,
    },
  }

  async function run(wanted: CompositionJob) {
    await runCompositeWithBorderFallback(ffmpegPath, wanted, durationSec, controls)
    // The gain step takes the path of the written file, so it has to wait for the composite.
    await finishSound(wanted.output)
  }
  async function finishSound(path: string) {
    if (source.isMuted) return
    const gain = { delta: source.micGainDelta, gain: manifest?.tracks.micMixGain }
    await applyMicGain(ffmpegPath, { path, ...gain }, { signal: controls?.signal })
  }

  const style = resolveCaptionStyle(record.captions)
  const captions = await writeCaptions(ffmpegPath, { cues: splitCueLines(cues, style.maxWordsPerLine), style, frame })
  // No caption layer means a single run to the main output, and nothing is written to the
  // uncaptioned path.
  if (!captions) {
    await run(job)
    return { hasUncaptioned: false }
  }
  try {
    const under = record.captionsLayer === 'under-camera' ? ('facecam' as const) : undefined
    // With source format, no layers, no clip box, no window and copied sound, an encode would only
    // repeat the input, so the bytes are copied instead.
    if (isUnchanged(job, record)) {
      await copyBytes(source.file, uncaptioned)
      await finishSound(uncaptioned)
    } else await run({ ...job, output: uncaptioned })
    // This run starts from the source again and not from the uncaptioned file, so the picture is
    // not encoded twice in a row.
    await run({
      ...job,
      layers: [...layers, { ...captions.layer, under }],
      encode: { ...job.encode, ...HIGH_QUALITY_ENCODE },
    })
    return { hasUncaptioned: true }
  } finally {
    // Runs after a failed render too. Its own failure is swallowed so that it cannot replace the
    // render's error or spoil a finished result.
    await captions.remove().catch(() => {}) // a few kilobytes
  }
}

/** Whether the output would be the input once more. */
const isUnchanged = ({ input, inputWindow, output, layers, audio, encode }: CompositionJob, { format }: ApplyRecord) =>
  format === 'source' &&
  !encode.clipBox &&
  !inputWindow &&
  layers.length === 0 &&
  audio.mode === 'copy' &&
  extname(input) === extname(output)

function audioOf({ source, record, durationSec }: StyledComposition, streamCount: number): CompositionAudio {
  // Sounds whose file has gone are dropped; if none remain, the clip is treated as having no
  // template sounds.
  const sounds = record.sounds.filter(({ file }) => existsSync(file))
  // Checked before the sounds, so a muted clip does not get the template's sounds either.
  if (source.isMuted) return { mode: 'mute' }
  // A windowed source is encoded, since copied packets cannot be cut at an arbitrary moment.
  if (sounds.length === 0) return { mode: source.window ? 'encode' : 'copy' }
  // A source without sound gets a silent bed as long as the clip, for the cues to be mixed onto.
  // With exactly two streams, the one at index 1 is also kept.
  return {
    mode: 'encode',
    cues: sounds.map(({ file, ...cue }) => ({ source: file, ...cue })),
    ...(streamCount === 0 && { baseHasAudio: false, silentBedSec: durationSec }),
    ...(streamCount === 2 && { keepAudioStream: 1 }),
  }
}
