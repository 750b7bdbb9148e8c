/*
 * Finds where the streamer's camera shows in the picture that goes out, by walking the program
 * scene and the scenes and groups nested in it. Each item's transform gives a rectangle in the
 * pixels of its own scene, and a chain of functions carries that rectangle outwards, one scene at
 * a time, to the canvas. What sticks out of the canvas is cut off, and the largest remaining
 * camera becomes the region, relative to the canvas size.
 */
import {
  flipAlignment,
  horizontalOffset,
  intersectRect,
  itemTopLeft,
  mapSourceRect,
  normaliseRegion,
  type Rectangle,
  verticalOffset,
} from '../../../shared/camera-geometry.ts'
import type { FrameRegion } from '../../../shared/records/vod.ts'
import type { ObsClient } from './obs-client.ts'
import type { ObsSceneItem, ObsTransform } from './obs-protocol.ts'

const CAMERA_KINDS = new Set(['dshow_input', 'av_capture_input', 'av_capture_input_v2', 'v4l2_input'])
/**
 * The program scene has none above it, so the walk reaches four levels below it.
 */
const MAX_SCENES_ABOVE = 4

interface Size {
  w: number
  h: number
}

/** The size at which a source is drawn inside its bounding box. */
function sizeInBounds(type: string, source: Size, box: Size): Size {
  // For 1280 × 720 in a box of 400 × 400 these are 0.3125 and 0.556: the smaller fits the whole
  // source in, the larger covers the box and sticks out at the sides.
  const [toWidth, toHeight] = [box.w / source.w, box.h / source.h]
  const scaled = (scale: number) => ({ w: source.w * scale, h: source.h * scale })
  switch (type) {
    case 'OBS_BOUNDS_SCALE_INNER':
      return scaled(Math.min(toWidth, toHeight))
    case 'OBS_BOUNDS_SCALE_OUTER':
      return scaled(Math.max(toWidth, toHeight))
    case 'OBS_BOUNDS_SCALE_TO_WIDTH':
      return scaled(toWidth)
    case 'OBS_BOUNDS_SCALE_TO_HEIGHT':
      return scaled(toHeight)
    case 'OBS_BOUNDS_MAX_ONLY':
      // The 1 keeps a source that is smaller than the box at its own size.
      return scaled(Math.min(1, toWidth, toHeight))
    default:
      // Any other type stretches the source to the box, whatever its proportions.
      return box
  }
}

/** The upright rectangle around one that is turned about a point. */
function turned(rect: Rectangle, pivot: { x: number; y: number }, degrees: number): Rectangle {
  if (degrees % 360 === 0) return rect
  const radians = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(radians), Math.sin(radians)]
  const corners = [rect.x, rect.x + rect.w].flatMap((x) =>
    [rect.y, rect.y + rect.h].map((y) => {
      const [fromX, fromY] = [x - pivot.x, y - pivot.y]
      // The y axis points down, so positive degrees turn clockwise. About (100, 50), the corner
      // (420, 230) goes to (-80, 370) at 90 degrees.
      return { x: pivot.x + fromX * cos - fromY * sin, y: pivot.y + fromX * sin + fromY * cos }
    }),
  )
  const [xs, ys] = [corners.map((corner) => corner.x), corners.map((corner) => corner.y)]
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y }
}

/** Where an item of a scene shows, in the scene's pixels. */
export function obsItemRect(item: ObsTransform): Rectangle | undefined {
  // Crops count in source pixels, so they come off before any scaling.
  const source = {
    w: item.sourceWidth - item.cropLeft - item.cropRight,
    h: item.sourceHeight - item.cropTop - item.cropBottom,
  }
  if (source.w <= 0 || source.h <= 0) return undefined
  const position = { x: item.positionX, y: item.positionY }

  if (item.boundsType === 'OBS_BOUNDS_NONE') {
    const size = { w: source.w * Math.abs(item.scaleX), h: source.h * Math.abs(item.scaleY) }
    let { alignment } = item
    // A negative scale mirrors the item about its position, so what lay to the right of that point
    // now lies to the left. The size has lost its sign above, and the flipped alignment makes up
    // for it.
    if (item.scaleX < 0) alignment = flipAlignment(alignment, 'horizontal')
    if (item.scaleY < 0) alignment = flipAlignment(alignment, 'vertical')
    return turned({ ...itemTopLeft(position, alignment, size), ...size }, position, item.rotation)
  }

  const boxSize = { w: item.boundsWidth, h: item.boundsHeight }
  if (boxSize.w <= 0 || boxSize.h <= 0) return undefined
  const box = { ...itemTopLeft(position, item.alignment, boxSize), ...boxSize }
  const size = sizeInBounds(item.boundsType, source, boxSize)
  const content = {
    x: box.x + horizontalOffset(item.boundsAlignment, box.w - size.w),
    y: box.y + verticalOffset(item.boundsAlignment, box.h - size.h),
    ...size,
  }
  // Content may be larger than its box and shows beyond it unless it is cropped. The cut has to
  // come before the turn, while box and content are both still upright.
  const seen = item.cropToBounds ? intersectRect(content, box) : content
  return seen && turned(seen, position, item.rotation)
}

const area = ({ w, h }: Rectangle) => w * h

/**
 * The largest camera in the picture that viewers see, also inside nested scenes and groups. `isWaking` tells of a
 * camera that shows no picture yet.
 */
export async function findObsCameraRegion(
  call: ObsClient['call'],
): Promise<{ region: FrameRegion | null; isWaking: boolean }> {
  const { baseWidth: width, baseHeight: height } = await call('GetVideoSettings')
  const program = await call('GetCurrentProgramScene')
  const programScene = program.currentProgramSceneName ?? program.sceneName
  const cameras: Rectangle[] = []
  let isWaking = false
  if (!programScene || width <= 0 || height <= 0) return { region: null, isWaking }

  // Keeps the promises of this one search, so a scene that is nested in several places is
  // requested once.
  const lists = new Map<string, Promise<ObsSceneItem[]>>()
  function itemsOf(sceneName: string, isGroup: boolean) {
    // Scenes and groups are asked for by different requests, so the kind is part of the key.
    const key = `${isGroup} ${sceneName}`
    const items =
      lists.get(key) ??
      call(isGroup ? 'GetGroupSceneItemList' : 'GetSceneItemList', { sceneName }).then(({ sceneItems }) => sceneItems)
    lists.set(key, items)
    return items
  }

  type ToCanvas = (rect: Rectangle) => Rectangle | undefined
  async function walk(scene: string, isGroup: boolean, toCanvas: ToCanvas, above: readonly string[]): Promise<void> {
    // `above` holds just the path to this scene. A scene that contains itself ends here, while one
    // that appears twice side by side is walked both times, since each place has its own
    // rectangle.
    if (above.length > MAX_SCENES_ABOVE || above.includes(scene)) return
    for (const item of await itemsOf(scene, isGroup)) {
      const transform = item.sceneItemTransform
      if (!item.sceneItemEnabled || !transform) continue
      const isCamera = CAMERA_KINDS.has(item.inputKind ?? '')
      // Has to come before the rectangle is worked out, because a source without a size has none
      // and is skipped below.
      if (isCamera && (transform.sourceWidth <= 0 || transform.sourceHeight <= 0)) isWaking = true
      const rect = obsItemRect(transform)
      const onCanvas = rect && toCanvas(rect)
      if (!rect || !onCanvas) continue
      if (isCamera) cameras.push(onCanvas)
      else if (item.sourceName && (item.isGroup || item.sourceType === 'OBS_SOURCE_TYPE_SCENE')) {
        // Takes a rectangle from the nested scene's pixels to this scene's, then on through the
        // outer steps. At a scale of 0.5 and position 0, a camera at (100, 50) of 320 × 180
        // becomes (50, 25) of 160 × 90.
        const outwards: ToCanvas = (inner) => {
          const mapped = mapSourceRect(inner, rect, transform)
          return mapped && toCanvas(mapped)
        }
        await walk(item.sourceName, item.isGroup, outwards, [...above, scene])
      }
    }
  }
  await walk(programScene, false, (rect) => rect, [])

  const canvas = { x: 0, y: 0, w: width, h: height }
  // Cameras are compared by the part inside the canvas, so a big one that is mostly outside can
  // lose to a small one. Those entirely outside drop out.
  const [largest] = cameras
    .flatMap((camera) => intersectRect(camera, canvas) ?? [])
    .toSorted((a, b) => area(b) - area(a))
  return { region: (largest && normaliseRegion(largest, { width, height })) ?? null, isWaking }
}
