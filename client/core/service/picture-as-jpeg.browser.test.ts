/*
 * Sends one picture that the browser can decode and one that it cannot through the conversion, and
 * reads the resulting JPEG back to check its size.
 */
import { expect, test } from 'vitest'
import { readPicture } from '../../../shared/pictures/read-picture.ts'
import { pictureAsJpeg } from './picture-as-jpeg.ts'

/** 2 × 1 pixels, of a kind that browsers read and the service refuses. */
const BITMAP = 'Qk0+AAAAAAAAADYAAAAoAAAAAgAAAAEAAAABABgAAAAAAAgAAAAAAAAAAAAAAAAAAAAAAAAA/////wAAAAA='

test('a picture of another kind becomes a JPEG, unless the browser cannot read it', async () => {
  const bytes = Uint8Array.from(atob(BITMAP), (each) => each.charCodeAt(0))
  const jpeg = await pictureAsJpeg(new File([bytes], 'holiday.bmp', { type: 'image/bmp' }))
  expect([jpeg?.name, jpeg?.type]).toEqual(['holiday.jpg', 'image/jpeg'])
  expect(readPicture(new Uint8Array((await jpeg?.arrayBuffer()) ?? []))).toMatchObject({ width: 2, height: 1 })
  // These bytes are plain text, so `createImageBitmap` rejects, and the `catch` in `pictureAsJpeg`
  // turns that into undefined.
  expect(await pictureAsJpeg(new File(['ftypheic'], 'IMG_0001.HEIC', { type: 'image/heic' }))).toBeUndefined()
})
