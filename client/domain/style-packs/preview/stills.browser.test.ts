/*
 * Mounts a still in a real browser and reads the sizes of its canvases, first in a small box and
 * then in a wider one. Both elements use the same large picture, so each must get a copy of its
 * own.
 */
import { expect, test, vi } from 'vitest'
import { elementSchema } from '../../../../shared/style-packs/pack.ts'
import type { SceneElement } from '../../../../shared/style-packs/planning.ts'
import { mountPackStill } from './mount-pack-preview.ts'

const ASSET = '0f8fad5b-d9cb-469f-a165-70867728950e'

async function largePicture() {
  const canvas = new OffscreenCanvas(3000, 1500)
  const context = canvas.getContext('2d')
  if (context) context.fillStyle = 'red'
  context?.fillRect(0, 0, 3000, 1500)
  // The fragment gives the address a file ending; the browser ignores it when it looks up the
  // blob.
  return `${URL.createObjectURL(await canvas.convertToBlob())}#picture.png`
}

test('pictures are copied no larger than they are seen, and grow with the box', async () => {
  const host = document.createElement('div')
  host.style.cssText = 'position:relative;width:192px;height:108px'
  document.body.append(host)
  const element = { id: 'logo', name: 'Logo', type: 'image', assetId: ASSET, sizeUnits: 1000 }
  const elements = ['a', 'b'].map((id): SceneElement => ({
    ...elementSchema.parse({ ...element, id }),
    fromSec: 0,
    durationSec: 1,
  }))
  const overlays = [{ startSec: 0, durationSec: 1, elements }]
  const frame = { width: 1920, height: 1080, fps: 30, durationInFrames: 30 }
  const remove = mountPackStill(host, { ...frame, overlays, assets: { [ASSET]: await largePicture() } }, 15)
  const sizes = () => Array.from(host.querySelectorAll('canvas'), ({ width, height }) => [width, height])
  // A box of 192 px shows the 1920 px frame at a tenth, so 1000 units become 100 px. The picture
  // is twice as wide as high, hence 50. At 960 px the scale is a half: 500 by 250.
  await vi.waitFor(() => expect(sizes()).toEqual([100, 100].map((side) => [side, side / 2])))
  host.style.width = '960px'
  await vi.waitFor(() => expect(sizes()).toEqual([500, 500].map((side) => [side, side / 2])))
  // The middle of the second canvas, which must be filled again after it has grown.
  const pixel = host.querySelectorAll('canvas')[1]?.getContext('2d')?.getImageData(250, 125, 1, 1).data
  expect([...(pixel ?? [])]).toEqual([255, 0, 0, 255])
  remove()
  host.remove()
})
