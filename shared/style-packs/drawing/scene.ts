import type { FrameTiming, SceneElement } from '../planning.ts'
import { type DrawnWith, elementBody } from './element-body.ts'
import { placeAnchored } from './geometry.ts'
import { px, styleText } from './markup.ts'
import { stanceAt } from './motion.ts'

/** A template's elements on the frames of a film. Their background is transparent. */

export interface SceneOverlay {
  startSec: number
  durationSec: number
  /** Later ones are drawn over earlier ones. */
  elements: readonly SceneElement[]
}

export interface PackSceneProps extends FrameTiming {
  durationInFrames: number
  overlays: readonly SceneOverlay[]
  /** Stands still on every frame, over everything else. */
  pinned?: SceneElement
  /** Addresses of pictures by their id. */
  assets: Readonly<Record<string, string>>
}

/** An element on one frame. It changes its style from frame to frame, its markup hardly ever. */
export interface DrawnElement {
  /** The same on each frame on which this element is shown for the same reason. */
  key: string
  elementId: string
  style: string
  markup: string
}

const UNITS_PER_FRAME = 1080

/** One unit in pixels: frames of every size look alike. */
export const unitSize = ({ width, height }: { width: number; height: number }) =>
  Math.min(width, height) / UNITS_PER_FRAME

interface Slot {
  from: number
  frames: number
}

/** A stretch of a longer one, in whole frames; nothing when it begins after the end. */
function slotWithin(frames: number, fromSec: number, durationSec: number, fps: number): Slot | undefined {
  const from = Math.round(fromSec * fps)
  if (from >= frames) return undefined
  return { from, frames: Math.max(1, Math.min(Math.round(durationSec * fps), frames - from)) }
}

export function drawFrame(scene: PackSceneProps, frame: number): DrawnElement[] {
  const { fps, durationInFrames, overlays, pinned } = scene
  const drawn = overlays.flatMap((overlay, index) => {
    const slot = slotWithin(durationInFrames, overlay.startSec, overlay.durationSec, fps)
    if (!slot || frame < slot.from || frame >= slot.from + slot.frames) return []
    return overlay.elements
      .filter(({ id }) => id !== pinned?.id)
      .flatMap((element) => drawElement(scene, element, slot.frames, frame - slot.from, `${index}:${element.id}`))
  })
  if (!pinned) return drawn
  const still = { ...pinned, enter: 'none', exit: 'none', fromSec: 0, durationSec: durationInFrames / fps } as const
  return [...drawn, ...drawElement(scene, still, durationInFrames, frame, `pinned:${pinned.id}`)]
}

function drawElement(scene: PackSceneProps, element: SceneElement, frames: number, frame: number, key: string) {
  const slot = slotWithin(frames, element.fromSec, element.durationSec, scene.fps)
  if (!slot || frame < slot.from || frame >= slot.from + slot.frames) return []
  const context: DrawnWith = { unitPx: unitSize(scene), frameWidth: scene.width, assets: scene.assets }
  return [
    {
      key,
      elementId: element.id,
      style: placementStyle(element, { frame: frame - slot.from, frames: slot.frames, fps: scene.fps }, context),
      markup: elementBody(element, context),
    },
  ]
}

function placementStyle(
  element: SceneElement,
  timing: { frame: number; frames: number; fps: number },
  { unitPx }: DrawnWith,
) {
  const { anchor, xPercent, yPercent, rotationDeg } = element
  const place = placeAnchored(anchor, xPercent, yPercent)
  const { offsetX, offsetY, scale, opacity } = stanceAt(element, { ...timing, unitPx })
  return styleText({
    position: 'absolute',
    left: `${Number(place.leftPercent.toFixed(4))}%`,
    top: `${Number(place.topPercent.toFixed(4))}%`,
    width: 'max-content',
    opacity: Number(opacity.toFixed(4)),
    transform: [
      `translate(${place.translateXPercent}%, ${place.translateYPercent}%)`,
      `translate(${px(offsetX)}, ${px(offsetY)})`,
      `rotate(${rotationDeg}deg)`,
      `scale(${scale.toFixed(4)})`,
    ].join(' '),
  })
}
