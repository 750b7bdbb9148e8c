/*
 * Turns a template into what one still preview needs: a scene, the frame to show, the clip's
 * place, and the camera and captions if there are any. Of the moment kinds that the template
 * reacts to, the one that draws the most is put into a sample clip, which buildPreviewScene plans.
 * The overlays of that scene then decide the frame, and the camera intervals do so only where
 * there are no overlays.
 */
import type { ResolvedCaptionStyle } from '../../../../shared/captions/resolved-style.ts'
import { momentKinds } from '../../../../shared/moments.ts'
import type { ManifestCaption } from '../../../../shared/records/clip-manifest.ts'
import type { TrimSection } from '../../../../shared/records/library.ts'
import type { PackSceneProps } from '../../../../shared/style-packs/drawing/scene.ts'
import type { ClipNames } from '../../../../shared/style-packs/moment-texts.ts'
import type { ClipBox, PackFacecam, PackFormat, StylePack } from '../../../../shared/style-packs/pack.ts'
import { cameraIntervals, defaultClipBox, triggersForMoment } from '../../../../shared/style-packs/timing.ts'
import { demoCaptionCues, packCaptionLook } from './demo-captions.ts'
import { demoMoment, type MomentKind, packMomentKinds } from './demo-moments.ts'
import { fullestSecond } from './fullest-second.ts'
import { buildPreviewScene, PREVIEW_FRAME } from './preview-scene.ts'

/**
 * Length of the sample clip. Camera intervals are worked out against it too, so that they agree
 * with the scene.
 */
const CLIP_SEC = 18
const MOMENT_SEC = 6

export interface PackShowcase {
  scene: PackSceneProps
  format: PackFormat
  /** The best one for a still. */
  frame: number
  clipBox: ClipBox
  camera?: { facecam: PackFacecam; shows: readonly TrimSection[]; borderImageUrl: string | undefined }
  captions?: { look: ResolvedCaptionStyle; cues: readonly ManifestCaption[]; areUnderCamera: boolean }
}

/**
 * Counts element ids over the triggers that this kind fires, so an element named by two of them
 * counts twice.
 */
const drawnCount = (pack: StylePack, kind: MomentKind) =>
  triggersForMoment(pack, demoMoment(kind, 0)).flatMap(({ elementIds }) => elementIds).length

/** A template's scene at its most impressive moment, for small previews. `line` is the text of its captions. */
export function packShowcase(
  pack: StylePack,
  {
    assetUrls = {},
    names,
    line = '',
  }: { assetUrls?: Readonly<Record<string, string>>; names?: ClipNames; line?: string } = {},
): PackShowcase {
  const { captions, facecam, format, clip } = pack
  // Most elements first, and on a tie the category with the greater weight. A template without
  // moment kinds leaves `best` undefined; its clip then has no moments.
  const [best] = packMomentKinds(pack).toSorted(
    (a, b) =>
      drawnCount(pack, b) - drawnCount(pack, a) || momentKinds[b.category].weight - momentKinds[a.category].weight,
  )
  const moments = best ? [demoMoment(best, MOMENT_SEC)] : []
  const sample = { durationSec: CLIP_SEC, moments, ...names }
  const { props: scene } = buildPreviewScene(pack, sample, undefined, assetUrls)
  const shows = facecam.enabled ? cameraIntervals(facecam, CLIP_SEC) : []
  // In seconds of the clip. With no overlays and a camera that first shows at 4 s, the still is
  // frame 4 * 30 = 120; with neither it is frame 0.
  const stillSec = scene.overlays.length > 0 ? fullestSecond(scene.overlays) : (shows[0]?.startSec ?? 0)
  const { border } = facecam
  const borderImageUrl = border?.kind === 'image' ? assetUrls[border.assetId] : undefined
  const look = packCaptionLook(captions)
  const frameAspect = scene.width / scene.height
  return {
    scene,
    frame: Math.floor(stillSec * scene.fps),
    clipBox: clip.box ?? defaultClipBox(format, frameAspect, PREVIEW_FRAME.width / PREVIEW_FRAME.height),
    format,
    ...(shows.length > 0 && { camera: { facecam, shows, borderImageUrl } }),
    ...(captions.enabled && {
      captions: {
        look,
        cues: demoCaptionCues(line, look.maxWordsPerLine),
        areUnderCamera: captions.layer === 'under-camera',
      },
    }),
  }
}
