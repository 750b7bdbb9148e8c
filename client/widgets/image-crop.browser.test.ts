/*
 * Drives the crop dialog in a real browser with GIFs made on the spot, and decodes the picture
 * that it emits to check size, timing, transparency and looping. A test calls `open`, waits for
 * the crop box if the picture is readable, presses buttons by their labels and gets the result
 * from `confirmed`. The shared `unmount` knows only the latest dialog, so a test should open just
 * one.
 */
import { mount } from '@vue/test-utils'
import { applyPalette, GIFEncoder } from 'gifenc'
import { decompressFrames, parseGIF } from 'gifuct-js'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import KestovaImageCropDialog from './KestovaImageCropDialog.vue'

type Pixel = [number, number, number, number]
const RED: Pixel = [255, 0, 0, 255]
const BLUE: Pixel = [0, 0, 255, 255]
const CLEAR: Pixel = [0, 0, 0, 0]
const SIDE = 40

let unmount = () => {}
// The arrow function looks up `unmount` when a test ends. Passing `unmount` itself would register
// the empty function for good.
afterEach(() => unmount())

/** Each frame has one colour. */
function gifOf(frames: Pixel[], options: { dispose?: number } = {}, name = 'dance.gif') {
  const encoder = GIFEncoder()
  for (const pixel of frames) {
    const rgba = new Uint8Array(Array.from({ length: SIDE * SIDE }, () => pixel).flat())
    // The indexes are places in this palette, so CLEAR is 2, the same number as `transparentIndex`
    // below.
    const indexes = applyPalette(rgba, [RED, BLUE, CLEAR], 'rgba4444')
    // The source repeats a limited number of times, so endless looping in the result can't be
    // copied from it.
    encoder.writeFrame(indexes, SIDE, SIDE, {
      palette: [RED, BLUE, CLEAR],
      delay: 120,
      repeat: 3,
      transparent: frames.includes(CLEAR),
      transparentIndex: 2,
      ...options,
    })
  }
  encoder.finish()
  return new File([encoder.bytes()], name, { type: 'image/gif' })
}

async function open(file: File, props: { maxOutputWidth?: number } = {}) {
  const dialog = mount(KestovaImageCropDialog, {
    attachTo: document.body,
    global: { plugins: [testI18n()] },
    props: {
      modelValue: true,
      'onUpdate:modelValue': (modelValue: boolean | undefined) => dialog.setProps({ modelValue: modelValue ?? false }),
      file,
      allowAnimatedGif: true,
      title: 'Crop your picture',
      confirmLabel: 'Use picture',
      rotateLeftLabel: 'Rotate left',
      rotateRightLabel: 'Rotate right',
      resetLabel: 'Reset',
      ...props,
    },
  })
  unmount = () => dialog.unmount()
  return dialog
}
const cropBoxIsUp = () =>
  vi.waitFor(() => expect(document.querySelector('.cropper-crop-box')?.clientWidth).toBeGreaterThan(0))
const press = (name: string) => page.getByRole('button', { name }).click()

async function confirmed(dialog: Awaited<ReturnType<typeof open>>) {
  await press('Use picture')
  // The picture is made after the click. Until the event is there, `expect` throws and `waitFor`
  // tries again.
  const [image, name] = (await vi.waitFor(() => {
    const [event] = dialog.emitted('confirm') ?? []
    expect(event).toBeDefined()
    return event
  })) as [Blob, string]
  return { name, type: image.type, bytes: await image.arrayBuffer() }
}
/**
 * Each byte becomes one character, so the binary file can be searched as text. After the name come
 * the block's length 3, the number 1, a loop count of two bytes, where 0 means without end, and a
 * closing zero.
 */
const loopsForEver = (bytes: ArrayBuffer) =>
  new TextDecoder('latin1').decode(bytes).includes('NETSCAPE2.0\x03\x01\0\0\0')

test('an animated GIF is cropped, and still animated without end', async () => {
  const dialog = await open(gifOf([RED, BLUE]), { maxOutputWidth: 20 })
  await cropBoxIsUp()
  const { name, type, bytes } = await confirmed(dialog)
  expect([name, type, loopsForEver(bytes)]).toEqual(['dance.gif', 'image/gif', true])

  const frames = decompressFrames(parseGIF(bytes), true)
  // The source is 40 pixels wide, so 20 shows that `maxOutputWidth` took effect, while the delay
  // of 120 stays. Neither frame has clear pixels, so there is no transparent index.
  expect(frames.map(({ dims, delay, transparentIndex }) => [dims.width, dims.height, delay, transparentIndex])).toEqual(
    [
      [20, 20, 120, undefined],
      [20, 20, 120, undefined],
    ],
  )
  expect(frames.map(({ patch }) => Array.from(patch.subarray(0, 4)))).toEqual([RED, BLUE])
  expect(dialog.emitted('cancel')).toBeUndefined()
})

test('rotated frames have transparent corners, and each frame replaces the one before', async () => {
  const dialog = await open(gifOf([RED, CLEAR], { dispose: 3 }))
  await cropBoxIsUp()
  await press('Rotate right')
  const frames = decompressFrames(parseGIF((await confirmed(dialog)).bytes), true)
  const middle = ({ patch, dims }: (typeof frames)[number]) => {
    // The patch has four bytes for each pixel, row by row. This is where the middle pixel starts,
    // and its alpha is three bytes later.
    const at = (Math.floor(dims.height / 2) * dims.width + Math.floor(dims.width / 2)) * 4
    return patch[at + 3]
  }
  // The source has 3, which restores what was there before a frame; the result needs 2, which
  // clears the frame's area. If frames were left in place, the first one's red would show through
  // the clear second one.
  expect(frames.map(({ disposalType }) => disposalType)).toEqual([2, 2])
  expect(frames.map(({ patch }) => patch[3])).toEqual([0, 0])
  expect(frames.map(middle)).toEqual([255, 0])
})

test('a GIF with one frame becomes a PNG', async () => {
  const dialog = await open(gifOf([RED], {}, 'still.gif'))
  await cropBoxIsUp()
  expect(await confirmed(dialog)).toMatchObject({ name: 'still.png', type: 'image/png' })
})

test('closing the dialog while a GIF is being cropped cancels', async () => {
  // Many frames keep the cropping busy, so that the dialog closes before it is done.
  const dialog = await open(gifOf(Array.from({ length: 200 }, (_, at) => (at % 2 ? RED : BLUE))))
  await cropBoxIsUp()
  await press('Use picture')
  await dialog.setProps({ modelValue: false })
  // Nothing signals that an event won't come, so this leaves time for a late `confirm`.
  await new Promise((resolve) => setTimeout(resolve, 500))
  expect([dialog.emitted('confirm'), dialog.emitted('cancel')]).toEqual([undefined, [[]]])
})

test('a file that is not a picture shows an error', async () => {
  await open(new File(['no picture'], 'notes.png', { type: 'image/png' }))
  await expect.element(page.getByRole('alert')).toHaveTextContent("We couldn't open that image")
  await expect.element(page.getByRole('button', { name: 'Use picture' })).toBeDisabled()
})
