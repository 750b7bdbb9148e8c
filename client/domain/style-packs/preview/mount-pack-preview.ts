import { type DrawnElement, drawFrame, type PackSceneProps } from '../../../../shared/style-packs/drawing/scene.ts'

/** Shows a template's elements in a box of the page: as a film that goes round, or as one frame of it. */

export interface PackPreviewHandle {
  /** Draws another scene from the same frame on. */
  update(scene: PackSceneProps): void
  play(): void
  pause(): void
  seekTo(frame: number): void
  /** Hears of each frame, and of each start and stop. Answers how to stop listening. */
  onFrame(listener: FrameListener): () => void
  onError(listener: ErrorListener): () => void
  dispose(): void
}
type FrameListener = (frame: number, playing: boolean) => void
type ErrorListener = (error: unknown) => void

const MAY_MOVE = /\.(gif|png|webp)($|\?)/i

/**
 * Replaces animated pictures with their first frame, as in the finished video, and scales them down to the size at
 * which they are shown.
 */
function createStills() {
  const pictures = new WeakMap<HTMLCanvasElement, HTMLImageElement>()
  /** By address: what several elements show is read once. */
  const largest = new Map<string, HTMLCanvasElement>()

  /** `scale`: how large a pixel of the frame is on the screen. */
  function draw(still: HTMLCanvasElement, scale: number) {
    const picture = pictures.get(still)
    if (!picture) return
    const { naturalWidth, naturalHeight, src } = picture
    const share = Math.min(1, (Number.parseFloat(still.style.width) * scale * devicePixelRatio) / naturalWidth)
    const [width, height] = [naturalWidth, naturalHeight].map((side) => Math.max(1, Math.round(side * share)))
    if (!width || !height || (width <= still.width && height <= still.height)) return
    still.width = width
    still.height = height
    const known = largest.get(src)
    const isEnough = known && known !== still && known.width >= width
    still.getContext('2d')?.drawImage(isEnough ? known : picture, 0, 0, width, height)
    if (!isEnough) largest.set(src, still)
  }

  return {
    hold(picture: HTMLImageElement, scale: number) {
      const still = document.createElement('canvas')
      still.width = still.height = 0
      still.style.cssText = picture.style.cssText
      pictures.set(still, picture)
      draw(still, scale)
      picture.replaceWith(still)
    },
    /** After the box has grown. */
    sharpen(layer: HTMLElement, scale: number) {
      for (const still of layer.querySelectorAll('canvas')) draw(still, scale)
    },
  }
}

/** Draws frames at their full size and scales them to the box, so that they look the same at every size. */
export function createCanvas(host: HTMLElement) {
  const layer = document.createElement('div')
  layer.style.cssText = 'position:absolute;left:0;top:0;overflow:hidden;transform-origin:0 0;pointer-events:none'
  host.append(layer)
  const drawn = new Map<string, { node: HTMLElement; markup: string }>()
  const stills = createStills()
  let width = 1
  /** The box's width, remembered because reading it makes the browser lay out the page again. */
  let room = 0
  const fit = () => {
    layer.style.transform = `scale(${room / width})`
  }
  const sizes = new ResizeObserver((entries) => {
    room = entries.at(-1)?.contentRect.width ?? room
    fit()
    stills.sharpen(layer, room / width)
  })
  sizes.observe(host)

  function nodeFor({ key, elementId, markup }: DrawnElement) {
    const known = drawn.get(key) ?? { node: document.createElement('div'), markup: '' }
    known.node.dataset['styleElement'] = elementId
    // Pictures would load anew.
    if (known.markup !== markup) {
      known.node.innerHTML = known.markup = markup
      for (const picture of known.node.querySelectorAll('img'))
        if (MAY_MOVE.test(picture.src))
          picture.addEventListener('load', () => stills.hold(picture, room / width), { once: true })
    }
    drawn.set(key, known)
    return known.node
  }

  return {
    draw(scene: PackSceneProps, frame: number) {
      if (scene.width !== width) {
        width = scene.width
        fit()
      }
      layer.style.width = `${scene.width}px`
      layer.style.height = `${scene.height}px`
      const elements = drawFrame(scene, frame)
      const nodes = elements.map((element) => {
        const node = nodeFor(element)
        node.style.cssText = element.style
        return node
      })
      const keys = new Set(elements.map(({ key }) => key))
      for (const key of drawn.keys()) if (!keys.has(key)) drawn.delete(key)
      if (nodes.length !== layer.childElementCount || nodes.some((node, index) => layer.children[index] !== node))
        layer.replaceChildren(...nodes)
    },
    remove() {
      sizes.disconnect()
      layer.remove()
    },
  }
}

export function mountPackPreview(host: HTMLElement, first: PackSceneProps): PackPreviewHandle {
  const canvas = createCanvas(host)
  const frameListeners = new Set<FrameListener>()
  const errorListeners = new Set<ErrorListener>()
  let scene = first
  let frame = 0
  let playing = true
  /** When the first frame would have been shown. */
  let startedMs = performance.now()
  let request = requestAnimationFrame(tick)

  function show(next: number) {
    frame = next
    try {
      canvas.draw(scene, frame)
    } catch (error) {
      for (const listener of errorListeners) listener(error)
    }
    report()
  }
  const report = () => {
    for (const listener of frameListeners) listener(frame, playing)
  }
  const startFrom = (next: number) => {
    startedMs = performance.now() - (next / scene.fps) * 1000
  }

  function tick() {
    request = requestAnimationFrame(tick)
    if (!playing) return
    const next = Math.floor(((performance.now() - startedMs) / 1000) * scene.fps) % scene.durationInFrames
    if (next !== frame) show(next)
  }

  show(0)
  return {
    update(next) {
      scene = next
      show(Math.min(frame, scene.durationInFrames - 1))
    },
    play() {
      if (playing) return
      playing = true
      startFrom(frame)
      report()
    },
    pause() {
      if (!playing) return
      playing = false
      report()
    },
    seekTo(next) {
      startFrom(next)
      show(next)
    },
    onFrame(listener) {
      frameListeners.add(listener)
      return () => frameListeners.delete(listener)
    },
    onError(listener) {
      errorListeners.add(listener)
      return () => errorListeners.delete(listener)
    },
    dispose() {
      cancelAnimationFrame(request)
      frameListeners.clear()
      errorListeners.clear()
      canvas.remove()
    },
  }
}

/** Draws one frame. Answers how to take it away again. */
export function mountPackStill(host: HTMLElement, scene: PackSceneProps, frame: number): () => void {
  const canvas = createCanvas(host)
  canvas.draw(scene, frame)
  return canvas.remove
}
