/*
 * Plans a template on an invented clip and returns the props to draw it, along with the skipped
 * items and the sounds of the plan. The format fixes the frame, planPackOverlays places the
 * elements, and each image element gets an address. If an element is pinned, it is looked for in
 * that plan first, then in a plan made for a demo moment, and last in the template itself, so that
 * it can be shown even when the clip never triggers it.
 */
import type { PackSceneProps } from '../../../../shared/style-packs/drawing/scene.ts'
import type { PackMoment } from '../../../../shared/style-packs/moment-texts.ts'
import type { PackFormat, StylePack } from '../../../../shared/style-packs/pack.ts'
import {
  type FrameTiming,
  type PlannedClip,
  type PlannedOverlay,
  planPackOverlays,
  type PlannedSound,
  type SceneElement,
  type Skipped,
} from '../../../../shared/style-packs/planning.ts'
import { frameSizeFor } from '../../../../shared/style-packs/timing.ts'
import { demoMoment } from './demo-moments.ts'

/** Templates on clips that no player has recorded. */

export interface PreviewClip extends PlannedClip {
  /**
   * Left out, it counts as no moments at all, and only rules that need none can place something.
   */
  moments?: readonly PackMoment[]
}

export interface PreviewScene {
  props: PackSceneProps
  skipped: Skipped[]
  sounds: PlannedSound[]
}

/** Stands in for the clip where a template keeps its size. */
export const PREVIEW_FRAME: FrameTiming = { width: 1920, height: 1080, fps: 30 }

/** A dashed frame with a mountain and the sun. */
const MISSING_IMAGE_PICTURE = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100"><rect x="2" y="2" width="96" height="96" rx="10" fill="#ffffff14" stroke="#ffffff66" stroke-width="3" stroke-dasharray="8 6"/><path d="M28 68 44 50 56 62 64 54 76 68Z" fill="#ffffff55"/><circle cx="64" cy="36" r="7" fill="#ffffff55"/></svg>',
)}`

/**
 * The format settles the size alone; the frame rate is the same for each format.
 */
export const previewFrameFor = (format: PackFormat): FrameTiming => ({
  ...frameSizeFor(format, PREVIEW_FRAME),
  fps: PREVIEW_FRAME.fps,
})

/** `assetUrls` holds pictures by their id, `soundLengths` seconds by the key of a sound. */
export function buildPreviewScene(
  pack: StylePack,
  clip: PreviewClip,
  pinnedId?: string,
  assetUrls: Readonly<Record<string, string>> = {},
  soundLengths: ReadonlyMap<string, number> = new Map(),
): PreviewScene {
  const frame = previewFrameFor(pack.format)
  const { overlays, skipped, sounds } = planPackOverlays(clip.moments ?? [], pack, clip, frame, soundLengths)
  const pinned = pinnedId === undefined ? undefined : pinnedElementFor(pack, overlays, pinnedId, clip)
  // Goes through the elements of the template and not the planned ones, because a pinned element
  // may be missing from the overlays and still needs its picture. Without an address it gets the
  // placeholder.
  const assets = pack.elements.flatMap((element) =>
    element.type === 'image' ? [[element.assetId, assetUrls[element.assetId] ?? MISSING_IMAGE_PICTURE]] : [],
  )
  // At least one frame, since a very short clip would round to none: 0.01 s * 30 = 0.3 becomes 0,
  // then 1. A clip of 18 s has 540.
  return {
    props: {
      ...frame,
      durationInFrames: Math.max(1, Math.round(clip.durationSec * frame.fps)),
      overlays,
      assets: Object.fromEntries(assets),
      ...(pinned && { pinned }),
    },
    skipped,
    sounds,
  }
}

const findDrawn = (overlays: readonly PlannedOverlay[], id: string) =>
  overlays.flatMap(({ elements }) => elements).find((element) => element.id === id)

/** The element as a moment would show it, with its text written, or else as the template has it. */
function pinnedElementFor(
  pack: StylePack,
  overlays: readonly PlannedOverlay[],
  id: string,
  clip: PreviewClip,
): SceneElement | undefined {
  // The plan of the real clip comes first, so the pinned element carries the text and timing it
  // has there.
  const drawn = findDrawn(overlays, id) ?? drawnByMoment(pack, id, clip)
  if (drawn) return drawn
  // An id that the template doesn't have gives undefined, and the props then have no `pinned`.
  // Otherwise the element gets a timing of one second from the start, which a SceneElement must
  // have.
  const element = pack.elements.find((each) => each.id === id)
  return element && { ...element, fromSec: 0, durationSec: 1 }
}

/**
 * Plans the element once more, with a demo moment of the kind that its rule waits for.
 */
function drawnByMoment(pack: StylePack, id: string, clip: PreviewClip) {
  for (const trigger of pack.triggers) {
    const { on, elementIds } = trigger
    // Rules that go by the clock are passed over, as they have no moment to take a text from.
    if (!('moment' in on) || !elementIds.includes(id)) continue
    const moment = demoMoment({ category: on.moment, ...(on.marker !== undefined && { marker: on.marker }) }, 0)
    // With the other rules removed, the element found can only come from this one.
    const alone = { ...pack, triggers: [trigger] }
    return findDrawn(planPackOverlays([moment], alone, clip, previewFrameFor(pack.format)).overlays, id)
  }
  return undefined
}
