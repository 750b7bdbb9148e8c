import { SkinViewer, WalkingAnimation } from 'skinview3d'
import { motionReduced } from '../../../../../core/screen/motion.ts'
import { loadTexture } from './texture.ts'

const ZOOM = 0.85
const TURN = -0.45
const WALKING_SPEED = 0.55

export interface Clothes {
  readonly skin: string
  readonly isSlim: boolean
  readonly cape: string | null | undefined
}

export type Figure = ReturnType<typeof createFigure>

/** A 3D figure that can be turned by dragging. It doesn't move until `play` is called. */
export function createFigure(canvas: HTMLCanvasElement, width: number, height: number) {
  const viewer = new SkinViewer({ canvas, width, height, zoom: ZOOM, renderPaused: true })
  viewer.controls.enableZoom = false
  viewer.controls.enablePan = false
  viewer.controls.minPolarAngle = Math.PI / 2
  viewer.controls.maxPolarAngle = Math.PI / 2
  canvas.style.touchAction = 'pan-y' // otherwise, the controls would prevent scrolling by touch
  viewer.playerWrapper.rotation.y = TURN
  if (!motionReduced()) {
    viewer.animation = new WalkingAnimation()
    viewer.animation.speed = WALKING_SPEED
  }

  let dressings = 0
  return {
    /** Rejects if the skin can't be loaded. Without the cape, the figure is still shown. */
    async dress({ skin, isSlim, cape }: Clothes) {
      const own = (dressings += 1)
      const [skinTexture, capeTexture] = await Promise.all([
        loadTexture(skin),
        cape ? loadTexture(cape).catch(() => null) : null,
      ])
      if (own !== dressings || viewer.disposed) return
      viewer.loadSkin(skinTexture, { model: isSlim ? 'slim' : 'default' })
      if (capeTexture) viewer.loadCape(capeTexture)
      else viewer.resetCape()
    },
    play: (isSeen: boolean) => (viewer.renderPaused = !isSeen),
    resize: (nextWidth: number, nextHeight: number) => viewer.setSize(nextWidth, nextHeight),
    dispose() {
      // The package expects an older name for this property.
      Object.assign(viewer.fxaaPass, { fsQuad: viewer.fxaaPass })
      viewer.dispose()
      viewer.renderer.forceContextLoss() // browsers only allow a few of these contexts on a page
    },
  }
}
