/*
 * Mounts the picture picker in a real browser and hands it files through the `take` of its slot. A
 * photo must come out in the asked size, an unreadable file must lead to a message, and an
 * animation kept whole must lose what was appended to it. `open` has to come first, as rendering
 * the slot is what fills `take`.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { readPicture } from '../../../shared/pictures/read-picture.ts'
import '../../style.css'
import { toastBus } from '../../core/toast/toast-bus.ts'
import { testI18n } from '../../test/i18n.ts'
import PicturePicker from './PicturePicker.vue'

/**
 * Does nothing until `open` replaces it, so the cleanup also works when mounting fails.
 */
let unmount = () => {}
afterEach(() => unmount())

const PLACE = 'N 52.5200 E 13.4050'

let take: (file: File) => void

function open(animation: 'still' | 'whole') {
  const picker = mount(PicturePicker, {
    attachTo: document.body,
    global: { plugins: [createPinia(), testI18n()] },
    props: { width: 20, height: 10, texts: 'pages.playlists.cropDialog', animation },
    slots: { default: (slot: { take: typeof take }) => ((take = slot.take), []) },
  })
  unmount = () => picker.unmount()
  // Reads the first pick at the time of the call, and gives undefined as long as there is none.
  const picked = () => picker.emitted<[Blob, string]>('pick')?.[0]
  return picked
}

async function photo() {
  const canvas = new OffscreenCanvas(800, 800)
  canvas.getContext('2d')?.fillRect(0, 0, 800, 800)
  const jpeg = await canvas.convertToBlob({ type: 'image/jpeg' })
  // The place stands as plain text behind the image data, so a file passed on unchanged would
  // still contain it.
  return new File([jpeg, PLACE], 'holiday.jpg', { type: 'image/jpeg' })
}

test('a photo is cut to its shape, and names no place', async () => {
  const picked = open('still')
  take(await photo())
  // The crop box has no width until the photo is loaded and laid out, and only then is there
  // something to upload.
  await vi.waitFor(() => expect(document.querySelector('.cropper-crop-box')?.clientWidth).toBeGreaterThan(0))
  await page.getByRole('button', { name: 'Upload' }).click()
  await vi.waitFor(() => expect(picked()?.[1]).toBe('holiday.png'))
  const bytes = new Uint8Array((await picked()?.[0].arrayBuffer()) ?? new ArrayBuffer())
  expect(readPicture(bytes)).toMatchObject({ width: 20, height: 10 })
})

test('a photo that no browser opens is refused for that', async () => {
  const picked = open('still')
  const said: unknown[] = []
  const { off } = toastBus.add.on(({ detail }) => said.push(detail))
  take(new File(['ftypheic'], 'holiday.heic', { type: 'image/heic' }))
  // The listener goes right after `take`, so the message has to come before `take` returns.
  off()
  expect([said, picked()]).toEqual([["We couldn't open that image. Try a JPG, PNG or WebP."], undefined])
})

test('an animation that stays whole loses its notes', async () => {
  const picked = open('whole')
  const pixel = Uint8Array.from(atob('R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'), (each) =>
    each.charCodeAt(0),
  )
  take(new File([pixel, PLACE], 'dance.gif', { type: 'image/gif' }))
  // The size of the bare image shows that the appended place is gone.
  await vi.waitFor(() => expect(picked()?.[0].size).toBe(pixel.length))
})
