/*
 * Turns the bytes of an animated GIF into a new GIF that shows only the chosen box. readAnimation
 * parses and checks the size, and cropAnimation then runs playFrames twice: the first pass feeds
 * createPalette, the second one feeds the encoder. Both passes send each picture through the same
 * cropper, so the palette is made from the very pixels that are written. The canvases are reused
 * from frame to frame, so a picture has to be used before the next one is requested.
 */
import { applyPalette, GIFEncoder, quantize } from 'gifenc'
import { decompressFrame, parseGIF, type ParsedGif } from 'gifuct-js'
import { outputSizeOf, type CropBox, type Size, type SizeLimits } from './crop-box.ts'

const MAX_FRAMES = 1000
/** The limit for all frames together. */
const MAX_PIXELS = 2 ** 26
const MAX_PALETTE_SAMPLES = 2 ** 18

const CLEAR_FRAME = 2
const RESTORE_BEFORE_FRAME = 3

type Frame = Extract<ParsedGif['frames'][number], { image: unknown }>

export interface Animation extends Size {
  readonly gif: ParsedGif
  readonly frames: readonly Frame[]
}

/** Undefined for a picture that isn't animated, is damaged, or is too large to work on. */
export function readAnimation(bytes: ArrayBuffer): Animation | undefined {
  try {
    const gif = parseGIF(bytes)
    const frames = gif.frames.filter((frame): frame is Frame => 'image' in frame)
    const { width, height } = gif.lsd
    // A frame's descriptor can state a larger area than the screen, so the largest of them all
    // counts. At 1000 × 1000 pixels, 67 frames are within the limit and 68 are not.
    const largest = Math.max(width * height, ...frames.map(({ image: { descriptor } }) => areaOf(descriptor)))
    const isWorkable = frames.length <= MAX_FRAMES && frames.length * largest <= MAX_PIXELS
    return frames.length > 1 && isWorkable ? { gif, frames, width, height } : undefined
  } catch {
    return undefined
  }
}

const areaOf = ({ width, height }: Size) => width * height

function createSurface({ width, height }: Size) {
  const canvas = new OffscreenCanvas(width, height)
  const context = canvas.getContext('2d', { willReadFrequently: true })
  if (!context) throw new Error('2d canvas context unavailable')
  return { canvas, context }
}

/** Each frame as it is shown, including what remains from earlier frames. */
function* playFrames({ gif, frames, ...size }: Animation) {
  const { canvas, context } = createSurface(size)
  const patchSurface = createSurface(size)
  let undoPrevious: (() => void) | undefined
  for (const frame of frames) {
    // What a frame leaves behind is settled only when the next one is due. Undoing it any earlier
    // would change the picture that was just handed out.
    undoPrevious?.()
    const { patch, dims, disposalType, delay } = decompressFrame(frame, gif.gct, true)
    const { left, top, width, height } = dims
    // Has to be copied before the patch is drawn below, because it is what the next frame starts
    // from.
    const before =
      disposalType === RESTORE_BEFORE_FRAME ? context.getImageData(0, 0, size.width, size.height) : undefined
    undoPrevious = () => {
      if (disposalType === CLEAR_FRAME) context.clearRect(left, top, width, height)
      else if (before) context.putImageData(before, 0, 0)
    }
    patchSurface.canvas.width = width
    patchSurface.canvas.height = height
    // putImageData replaces pixels, even with transparent ones. Drawing the patch by way of a
    // second canvas lets earlier frames show through its transparent parts.
    patchSurface.context.putImageData(new ImageData(patch as Uint8ClampedArray<ArrayBuffer>, width, height), 0, 0)
    context.drawImage(patchSurface.canvas, left, top)
    // This is the same canvas for all frames, and the next step of the generator draws over it.
    yield { picture: canvas, delay: delay ?? 0 }
  }
}

/**
 * Returns a function that cuts the box out of a frame. Parts of the box outside of the rotated picture stay
 * transparent.
 */
function createCropper({ width, height }: Size, box: CropBox, output: Size) {
  // The turned canvas is just large enough for the rotated picture: 400 × 200 turned by 90 degrees
  // needs 200 × 400.
  const angle = (box.rotate * Math.PI) / 180
  const [sine, cosine] = [Math.abs(Math.sin(angle)), Math.abs(Math.cos(angle))]
  const turned = createSurface({
    width: Math.round(width * cosine + height * sine),
    height: Math.round(width * sine + height * cosine),
  })
  const result = createSurface(output)

  // The box can reach beyond the turned picture, so only the overlap is copied and moved by what
  // is missing. With x at -10, a width of 100 and a scale of 1, left is 0, at most 90 pixels are
  // copied, and they start at 10 in the result.
  const scale = output.width / box.width
  const left = Math.max(0, box.x)
  const top = Math.max(0, box.y)
  const visibleWidth = Math.min(turned.canvas.width, box.x + box.width) - left
  const visibleHeight = Math.min(turned.canvas.height, box.y + box.height) - top

  return (picture: OffscreenCanvas) => {
    turned.context.resetTransform()
    turned.context.clearRect(0, 0, turned.canvas.width, turned.canvas.height)
    // The picture is mirrored first, then rotated, both around its centre, because canvas
    // transformations apply to it in reverse order.
    turned.context.translate(turned.canvas.width / 2, turned.canvas.height / 2)
    turned.context.rotate(angle)
    turned.context.scale(box.scaleX || 1, box.scaleY || 1)
    turned.context.drawImage(picture, -width / 2, -height / 2)

    result.context.clearRect(0, 0, output.width, output.height)
    if (visibleWidth > 0 && visibleHeight > 0) {
      result.context.drawImage(
        turned.canvas,
        left,
        top,
        visibleWidth,
        visibleHeight,
        (left - box.x) * scale,
        (top - box.y) * scale,
        visibleWidth * scale,
        visibleHeight * scale,
      )
    }
    return result.context.getImageData(0, 0, output.width, output.height).data
  }
}

/** One palette for all frames, made from pixels spread evenly over them. */
function createPalette(frames: Iterable<Uint8ClampedArray>, frameCount: number, output: Size) {
  const pixelCount = areaOf(output)
  // Ten frames of 512 × 512 give a step of 10 and 26,215 samples from each frame.
  const step = Math.max(1, Math.ceil((pixelCount * frameCount) / MAX_PALETTE_SAMPLES))
  const samples = new Uint32Array(Math.ceil(pixelCount / step) * frameCount)
  let sampleCount = 0
  let hasAlpha = false
  for (const frame of frames) {
    // Reads each pixel as one number, with alpha in the highest byte on little-endian machines.
    const pixels = new Uint32Array(frame.buffer)
    hasAlpha ||= pixels.some((pixel) => pixel >>> 24 < 255)
    for (let at = 0; at < pixels.length; at += step) samples[sampleCount++] = pixels[at] ?? 0
  }

  const rgba = new Uint8Array(samples.buffer)
  if (!hasAlpha) return { format: 'rgb565' as const, colors: quantize(rgba, 256, { format: 'rgb565' }) }
  // One colour fewer than a GIF can hold, which leaves room for the clear one that may be added
  // below.
  const colors = quantize(rgba, 255, { format: 'rgba4444', oneBitAlpha: true })
  const isClear = ([, , , alpha]: (typeof colors)[number]) => alpha === 0
  if (!colors.some(isClear)) colors.push([0, 0, 0, 0])
  return { format: 'rgba4444' as const, colors, transparentIndex: colors.findIndex(isClear) }
}

/**
 * Crops all frames in the same way. Each frame is computed twice, once for the palette and once for the file, so that
 * only one frame is in memory, however long the animation is.
 */
export function cropAnimation(animation: Animation, box: CropBox, limits: SizeLimits): Uint8Array<ArrayBuffer> {
  const output = outputSizeOf(box, limits)
  const crop = createCropper(animation, box, output)
  function* croppedFrames() {
    for (const { picture } of playFrames(animation)) yield crop(picture)
  }
  const { format, colors, transparentIndex } = createPalette(croppedFrames(), animation.frames.length, output)
  // Each written frame is a whole picture. If it has clear parts, the one before must be wiped, or
  // it would show through them.
  const transparency =
    transparentIndex === undefined ? {} : { transparent: true, transparentIndex, dispose: CLEAR_FRAME }

  const encoder = GIFEncoder()
  // Goes out with the first frame only; the later ones share it.
  let palette: typeof colors | undefined = colors
  for (const { picture, delay } of playFrames(animation)) {
    const indexes = applyPalette(crop(picture), colors, format)
    encoder.writeFrame(indexes, output.width, output.height, { palette, delay, repeat: 0, ...transparency })
    palette = undefined
  }
  encoder.finish()
  return encoder.bytes()
}
