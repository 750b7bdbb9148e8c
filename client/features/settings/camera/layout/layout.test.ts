/*
 * Checks the layout draft, the camera preview and the border choice without mounting a component.
 * The draft works on a saved layout built here, the preview on a stubbed `navigator`, and the
 * border choice on the fake bridge. Promises and watchers are flushed where the next step depends
 * on them.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { effectScope, ref, shallowRef } from 'vue'
import { normalizeFacecamLayout, type FacecamBorder } from '../../../../../shared/facecam-layout.ts'
import { fakeBridge } from '../../../../test/fakes.ts'
import { useBorderChoice } from './border-choice.ts'
import { useCameraPreview } from './camera-preview.ts'
import { type LayoutDraft, useLayoutDraft } from './layout-draft.ts'

const topLeft = normalizeFacecamLayout({ corner: 'top-left', widthPercent: 0.3 })

/**
 * `begin` has to run first, because the draft has a width of 0 and no crop until it has read the
 * saved layout.
 */
function draftOf(layout: object = {}) {
  const draft = useLayoutDraft(() => ({ ...topLeft, ...layout }), ref(4 / 3))
  draft.begin()
  return draft
}

test.each<[what: string, change: (draft: LayoutDraft) => void, saved: object]>([
  ['only made larger keeps its corner', (draft) => void (draft.widthPercent = 0.4), { widthPercent: 0.4 }],
  [
    'cropped keeps it, too',
    (draft) => draft.cropTo({ x: 0.75, y: 0.5 }, { x: 0.25, y: 0 }),
    { crop: { xPercent: 0.25, yPercent: 0, widthPercent: 0.5, heightPercent: 0.5 } },
  ],
  ['hardly touched stays whole', (draft) => draft.cropTo({ x: 0.5, y: 0.5 }, { x: 0.9, y: 0.54 }), {}],
  ['cropped to all of it is whole', (draft) => draft.cropTo({ x: 0, y: 0 }, { x: 1, y: 1 }), {}],
  [
    'put in the middle belongs to the last corner',
    (draft) => draft.moveTo({ xPercent: 0.5, yPercent: 0.5 }),
    { corner: 'bottom-right', position: { xPercent: 0.5, yPercent: 0.5 } },
  ],
])('a camera %s', (_what, change, saved) => {
  const draft = draftOf()
  change(draft)
  expect(draft.finished()).toEqual({ ...topLeft, ...saved })
})

test("a camera as tall as the clip can't be dragged vertically, and can be reset to the usual corner", () => {
  // The visible part has an aspect of 4/3 × 0.1 = 0.133, so the camera would be 0.4 / 0.133 × 16/9
  // = 5.33 clips high. No free height is left, and the vertical position is 0.5 wherever it is
  // dragged.
  const draft = draftOf({ widthPercent: 0.4, crop: { xPercent: 0, yPercent: 0, widthPercent: 0.1, heightPercent: 1 } })
  draft.dragTo(0, 0.3)
  expect(draft.position).toEqual({ xPercent: 0, yPercent: 0.5 })
  draft.crop = undefined
  draft.resetPosition()
  expect(draft.finished()).toMatchObject({ corner: 'bottom-right' })
  // A width of 0.4 leaves 0.6 free, and the margin of 0.02 is measured from the right edge: 1 -
  // 0.0333 = 0.9667.
  expect(draft.position.xPercent).toBeCloseTo(1 - 0.02 / 0.6)
})

test('a camera that opens after its dialog has closed is closed again', async () => {
  fakeBridge()
  const stop = vi.fn<() => void>()
  const opening: ((stream: object) => void)[] = []
  // The promise stays open until the test resolves it, which lets the camera open after the dialog
  // has closed.
  const getUserMedia = () => new Promise((resolve) => opening.push(resolve))
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
  const isOpen = ref(true)
  const scope = effectScope()
  const preview = scope.run(() =>
    useCameraPreview(
      () => isOpen.value,
      () => '',
    ),
  )
  // Lets the access check end, so that `getUserMedia` has been called before the dialog closes.
  await flushPromises()
  isOpen.value = false
  await flushPromises()
  opening[0]?.({ getTracks: () => [{ stop }] })
  await flushPromises()
  expect([stop.mock.calls.length, preview?.stream.value]).toEqual([1, undefined])
  scope.stop()
})

test('each kind of border keeps its settings, and a new picture keeps the corners of the last one', async () => {
  const { bridge } = fakeBridge()
  const line: FacecamBorder = { kind: 'color', color: '#2CDDB9', thicknessPercent: 0.1, radiusPercent: 0.3 }
  const border = shallowRef<FacecamBorder | undefined>(line)
  const { choose, upload, problem } = useBorderChoice(border)
  choose('none')
  choose('color')
  expect(border.value).toEqual(line)

  choose('image')
  expect(border.value).toBeUndefined()
  vi.mocked(bridge.settings.chooseFacecamBorder).mockResolvedValueOnce({ ok: false, problem: 'opaque' })
  await upload()
  expect([border.value, problem.value]).toEqual([undefined, 'opaque'])
  // The first picture gets the usual radius of 0.12. The loop then sets 0.5, which the second
  // picture must take over.
  for (const [image, radiusPercent] of [
    ['first.png', 0.12],
    ['second.png', 0.5],
  ] as const) {
    vi.mocked(bridge.settings.chooseFacecamBorder).mockResolvedValueOnce({ ok: true, image })
    await upload()
    expect(border.value).toEqual({ kind: 'image', image, radiusPercent })
    border.value = { kind: 'image', image, radiusPercent: 0.5 }
    // The watcher that remembers the image runs later, not during the assignment. Without this,
    // the next upload would still use the old radius.
    await flushPromises()
  }
})
