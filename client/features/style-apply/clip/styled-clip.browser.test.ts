/*
 * Renders a styled clip in a real browser with the app's styles, because it compares sizes after
 * layout. A tall picture takes the place of the video, and the plan changes nothing but the
 * camera.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import '../../../style.css'
import { validateStylePack } from '../../../../shared/style-packs/pack.ts'
import { testI18n } from '../../../test/i18n.ts'
import { clipWith } from '../../captures/test-items.ts'
import StyledClip from './StyledClip.vue'

/**
 * Encoded because its quotes would otherwise end the `src` attribute in the slot. At 90 by 160 it
 * has the shape 9:16.
 */
const TALL_PICTURE = encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" width="90" height="160"/>')

test("a clip is shown in its own shape even if the library doesn't know it, with the camera in place", async () => {
  // These values are fractions in spite of their names: the box has the full width and a quarter
  // of the height.
  const box = { xPercent: 0, yPercent: 0, widthPercent: 1, heightPercent: 0.25 }
  const pack = validateStylePack({ id: 'top', name: 'Top', schemaVersion: 2, facecam: { enabled: true, box } })
  const shown = mount(StyledClip, {
    props: {
      clip: clipWith(),
      plan: {
        ok: true,
        durationSec: 8,
        overlays: [],
        format: 'source',
        sounds: [],
        soundsReachable: true,
        skipped: [],
        captions: false,
        facecam: true,
        facecamMissing: false,
        missingImages: 0,
        missingImagesReachable: true,
      },
      template: { pack, assetUrls: {} },
      texts: {},
      pictures: {},
    },
    slots: { default: `<img src="data:image/svg+xml,${TALL_PICTURE}">` },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  const sizeOf = (selector: string) => shown.get(selector).element.getBoundingClientRect()
  // The shape is known only once the picture has loaded, so the check is repeated until it holds.
  await vi.waitFor(() => expect(sizeOf('.bg-black').width / sizeOf('.bg-black').height).toBeCloseTo(9 / 16))
  expect(sizeOf('svg').height / sizeOf('.bg-black').height).toBeCloseTo(0.25)
  // The component was attached to the document, so it has to be removed from there.
  shown.unmount()
})
