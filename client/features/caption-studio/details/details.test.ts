/*
 * Checks that sharing a link from the details panel waits for the clip's cloud copy and shares
 * only what belongs to the clip on view. `open` mounts the panel with a fake bridge, service and
 * share dialog, and holds each answer about the cloud copy until `settle` gives it. That leaves
 * room to click again or change the clip in between.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import type { LibraryClip, UploadResult } from '../../../../shared/records/library.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import StudioDetailsPanel from './StudioDetailsPanel.vue'

const clipWith = (id: string): LibraryClip => ({
  id,
  kind: 'clip',
  filePath: `/clips/${id}.mp4`,
  mediaUrl: `/media/${id}`,
  game: 'Saltmere',
  title: id,
  capturedAt: '2026-05-01T12:00:00.000Z',
  fileSize: 1000,
  sourceId: 'kestova',
  sourceName: 'Kestova',
  muted: false,
  cloudClipId: `old-${id}`,
})

function open() {
  const answers: ((result: UploadResult) => void)[] = []
  const settleCloudCopy = vi.fn<(id: string) => Promise<UploadResult>>(
    () => new Promise((answer) => answers.push(answer)),
  )
  fakeBridge({ media: { settleCloudCopy, getGameIcons: async () => [], onGameIconsChanged: () => () => {} } })
  // Only the id `new` has an answer here, so a link made from the clip's earlier `old-a` would not
  // get this token.
  fakeService({ 'POST /api/cloud-clips/new/share-link': { shareToken: 'token' } })
  const share = vi.fn<(request: ShareData) => Promise<void>>(async () => {})
  vi.stubGlobal('navigator', { language: 'en-US', share })
  const pinia = createPinia()
  useAuthenticationStore(pinia).token = 'token'
  const panel = mount(StudioDetailsPanel, {
    props: { clip: clipWith('a'), busy: false, burning: false },
    global: { plugins: [testI18n(), pinia] },
  })
  const link = () => panel.findAll('button').find((button) => button.text() === 'Share a link')
  return { panel, link, settleCloudCopy, share, settle: (result: UploadResult) => answers.shift()?.(result) }
}

test('a link always leads to the latest version of the clip, and is only created once', async () => {
  const { panel, link, settleCloudCopy, share, settle } = open()
  await link()?.trigger('click')
  // Asks a second time while the first request is still open. Both must lead to a single cloud
  // copy and a single share.
  await panel.vm.shareLink()
  settle({ ok: true, status: 200, cloudClipId: 'new' })
  await flushPromises()
  expect(settleCloudCopy.mock.calls).toEqual([['a']])
  expect(panel.emitted('cloudSaved')).toEqual([['new']])
  expect(share.mock.calls).toMatchObject([[{ url: expect.stringContaining('/clips/shared/token'), title: 'a' }]])
})

test('a link that arrives after another clip was opened is not shared', async () => {
  const { panel, link, settleCloudCopy, share, settle } = open()
  await link()?.trigger('click')
  await panel.setProps({ clip: clipWith('b') })
  settle({ ok: true, status: 200, cloudClipId: 'new' })
  await flushPromises()
  expect([share.mock.calls, panel.emitted('cloudSaved')]).toEqual([[], undefined])
  // The abandoned request for `a` must not block the button for `b`.
  await link()?.trigger('click')
  expect(settleCloudCopy).toHaveBeenLastCalledWith('b')
})
