import { captionBoxStyle, captionPlacement } from '../../../client/domain/captions/caption-preview.ts'
import { writeCaption } from '../../../client/domain/captions/write-caption.ts'
import type { CaptionCanvas, CaptionLook, DrawnCaption } from '../../../shared/captions/drawn-captions.ts'
import { CAPTION_FRAME_HEIGHT, captionEffectStrengths } from '../../../shared/captions/caption-effects.ts'
import { pictureOf } from './picture-of.ts'

// The host calls the functions below with many captions at a time, because every picture must contain its fonts.

let canvas: CaptionCanvas

async function prepareCaptions(given: CaptionCanvas) {
  canvas = given
  document.documentElement.lang = given.language
  for (const { family, weight, data } of given.fonts) {
    const face = new FontFace(family, `url(data:font/ttf;base64,${data})`, { weight: String(weight) })
    document.fonts.add(await face.load())
  }
}

function add(parent: HTMLElement, style: object) {
  const element = document.createElement('div')
  Object.assign(element.style, style)
  parent.append(element)
  return element
}

/** Adds a frame of the clip with one caption on it, and returns the part of the canvas that this needs. */
function addFrame(frames: HTMLElement, { cue, spokenWord, motion }: CaptionLook) {
  const { style, width, height } = canvas
  const aspect = width / height
  const scale = height / CAPTION_FRAME_HEIGHT
  const size = { width: `${CAPTION_FRAME_HEIGHT * aspect}px`, height: `${CAPTION_FRAME_HEIGHT}px` }
  const { leftPercent, topPercent } = captionPlacement(style)
  const frame = add(frames, { ...size, overflow: 'hidden' })
  const moved = add(frame, { ...size, position: 'relative', transformOrigin: `${leftPercent}% ${topPercent}%` })
  if (motion)
    Object.assign(moved.style, {
      opacity: motion.opacity,
      transform: `translateY(${motion.below}px) scale(${motion.scale})`,
    })
  const text = add(add(moved, captionBoxStyle(style, aspect)), {})
  writeCaption(text, cue, style, spokenWord)

  const { outlineWidth, shadowOffset, glowWidth } = captionEffectStrengths(style)
  const reach = style.fontSizePx / 2 + outlineWidth + shadowOffset + 2 * glowWidth // letters may overhang
  const [around, drawn] = [frame.getBoundingClientRect(), text.getBoundingClientRect()]
  const x = Math.max(0, Math.floor((drawn.left - around.left - reach) * scale))
  const y = Math.max(0, Math.floor((drawn.top - around.top - reach) * scale))
  return {
    x,
    y,
    width: Math.min(width, Math.ceil((drawn.right - around.left + reach) * scale)) - x,
    height: Math.min(height, Math.ceil((drawn.bottom - around.top + reach) * scale)) - y,
  }
}

/** Returns null for captions outside of the picture. */
async function drawCaptions(looks: readonly CaptionLook[]): Promise<(DrawnCaption | null)[]> {
  const frames = add(document.body, { width: 'max-content' }) // the page has no window that would give it a width
  const places = looks.map((look) => addFrame(frames, look))
  const picture = await pictureOf(frames, canvas)
  frames.remove()

  const part = document.createElement('canvas')
  const pen = part.getContext('2d', { willReadFrequently: true })
  const scale = canvas.height / CAPTION_FRAME_HEIGHT
  return places.map(({ x, y, width, height }, index) => {
    if (!pen || width <= 0 || height <= 0) return null
    Object.assign(part, { width, height }) // this also clears the canvas
    pen.setTransform(scale, 0, 0, scale, -x, -y)
    pen.drawImage(picture, 0, -index * CAPTION_FRAME_HEIGHT)
    return { x, y, png: part.toDataURL().replace(/^.*,/, '') }
  })
}

Object.assign(globalThis, { prepareCaptions, drawCaptions })
