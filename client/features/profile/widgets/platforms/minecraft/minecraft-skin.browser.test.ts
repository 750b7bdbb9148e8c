/*
 * Mounts the skin component in a real browser page, because it draws on a canvas, and covers both
 * a drawn skin and one that fails to load.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { testI18n } from '../../../../../test/i18n.ts'
import MinecraftSkin from './MinecraftSkin.vue'

const show = (skinUrl: string | null) =>
  mount(MinecraftSkin, {
    props: { username: 'ada', skinUrl, isSlim: true, capeUrl: null, width: 132, height: 200 },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })

test('a figure is shown, or its face without 3D, and is removed completely', async () => {
  const shown = show(null)
  // Either width is accepted, as 3D may not be available. The figure's canvas grows with the pixel
  // ratio: 132 becomes 264 at a ratio of 2.
  const [face, figure] = [96, 132 * window.devicePixelRatio]
  await vi.waitFor(() => expect([face, figure]).toContain(shown.get('canvas').element.width))
  expect(() => shown.unmount()).not.toThrow()
})

test("an icon is shown if the skin can't be loaded", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const shown = show('/no-skin.png')
  await vi.waitFor(() => expect(shown.find('.kestova-icon').exists()).toBe(true))
  shown.unmount()
})
