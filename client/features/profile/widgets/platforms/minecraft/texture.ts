/*
 * Loads skin images for the 3D figure and for the flat face.
 */
import classicSkin from './classic-skin.png'
import slimSkin from './slim-skin.png'

const FACE = 8

export const defaultSkin = (isSlim: boolean) => (isSlim ? slimSkin : classicSkin)

export async function loadTexture(address: string): Promise<HTMLImageElement> {
  const image = new Image()
  // Must be set before `src`, which starts the request. Otherwise, WebGL would refuse an image
  // from another origin.
  image.crossOrigin = 'anonymous'
  image.src = address
  await image.decode()
  return image
}

/** Draws the face, with the head's second layer over it. */
export async function drawFace(canvas: HTMLCanvasElement, skin: string) {
  const context = canvas.getContext('2d')
  if (!context) throw new Error('no 2D context')
  const texture = await loadTexture(skin)
  context.imageSmoothingEnabled = false
  context.clearRect(0, 0, canvas.width, canvas.height)
  // The order matters: the layer at 40 has to cover the face at 8.
  for (const left of [8, 40]) context.drawImage(texture, left, 8, FACE, FACE, 0, 0, canvas.width, canvas.height)
}
