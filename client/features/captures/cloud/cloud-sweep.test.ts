/*
 * Tests automatic uploads and the deletion of local files afterwards, on a page with a fake host
 * and a fake cloud service. `stored` holds what the host lists, `service.answers` what the cloud
 * replies to each request, and the `media` functions note which ids were sent or deleted. Several
 * tests change these answers midway, so the order of their steps is part of what they check. Where
 * work goes on in the background, they flush promises or wait for the expected result.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UploadResult } from '../../../../shared/records/library.ts'
import { forgetUser } from '../../../core/session/teardown.ts'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import { clipWith, screenshotWith } from '../test-items.ts'
import { cloudClip, openPage, signIn, stored, toasts } from '../test-page.ts'
import AutomaticImport from './AutomaticImport.vue'
import { saveMovedFiles } from './stored-ids.ts'

// `stored` and `toasts` are shared by all tests here, so each starts with clips a, b and c and no
// messages. The array is emptied in place because the page's messages are collected in that same
// one.
beforeEach(() => {
  Object.assign(stored, { clips: ['a', 'b', 'c'].map((id) => clipWith({ id })), screenshots: [], libraries: {} })
  toasts.length = 0
  // Silences errors such as those that tests provoke with rejected calls. Take this out for a
  // while if a failing test doesn't show its cause.
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  forgetUser()
  vi.restoreAllMocks()
})

/**
 * The given choices come last, so `answered: false` can replace the default and make the page ask
 * its question.
 */
const choose = (choices: object) => ({ getClipCloudChoices: async () => ({ answered: true, ...choices }) })
/**
 * The id of the copy follows from that of the item: a becomes cloud-a. Tests use this to prepare
 * the service's answer for the copy.
 */
const saved = async (id: string): Promise<UploadResult> => ({ ok: true, status: 201, cloudClipId: `cloud-${id}` })

test('clips are uploaded one at a time, and a full cloud ends this with one warning', async () => {
  let running = 0
  let most = 0
  const sent: string[] = []
  const { page, service } = await openPage({
    user: 'ada',
    media: {
      async importClipToCloud(id: string) {
        sent.push(id)
        // Counts uploads that overlap. A second one that began before the first had ended would
        // raise `most` to 2.
        most = Math.max(most, (running += 1))
        // Gives way once, so that an upload started at the same time would have a chance to be
        // counted.
        await Promise.resolve()
        running -= 1
        if (id === 'a') return saved(id)
        // The allowance must agree with the 507, because the storage warning depends on both.
        service.answers['GET /api/cloud-clips/me/allowance'] = { usedBytes: 100, limitBytes: 100 }
        return { ok: false, status: 507 }
      },
    },
  })
  const wanted = { ...page.cloudSettings.current.value, autoImport: true }
  // Saving the choices also starts the sweep and waits for it, so the result can be checked at
  // once.
  await page.cloudSettings.save(wanted)
  // a is uploaded, b is refused, and c isn't tried any more.
  expect([sent, most, toasts]).toEqual([['a', 'b'], 1, [expect.stringContaining('out of room')]])
  // The second sweep skips a, which has its copy, and tries b again. The count of toasts stays at
  // 1, so the repeated refusal brings no second warning.
  await page.cloudSettings.save(wanted)
  expect([sent, toasts.length]).toEqual([['a', 'b', 'b'], 1])
})

test('if the choices cannot be loaded, nothing is uploaded or asked until they can', async () => {
  const importClipToCloud = vi.fn<typeof saved>(saved)
  // Fails once and then succeeds, so opening the page meets the error and `retry` gets the
  // choices.
  const getClipCloudChoices = vi
    .fn<() => Promise<object>>()
    .mockRejectedValueOnce(new Error('busy'))
    .mockResolvedValue({ answered: true, autoImport: true })
  const { page } = await openPage({ user: 'ada', settings: { getClipCloudChoices }, media: { importClipToCloud } })
  expect([page.cloudSettings.isDue.value, importClipToCloud.mock.calls]).toEqual([false, []])
  await page.cloudSettings.retry()
  // The sweep that follows the loading isn't awaited by `retry`, hence the wait for all three
  // clips.
  await vi.waitFor(() => expect(importClipToCloud).toHaveBeenCalledTimes(3))
})

test('if the choices cannot be saved, the question stays open', async () => {
  const { page } = await openPage({
    user: 'ada',
    settings: { ...choose({ answered: false }), setClipCloudChoices: () => Promise.reject(new Error('disk full')) },
  })
  expect(page.cloudSettings.isDue.value).toBe(true)
  await page.cloudSettings.save({ ...page.cloudSettings.current.value, autoImport: true })
  // The failed save gives one toast and returns before closing, so the question is still due.
  expect([page.cloudSettings.isDue.value, toasts.length]).toEqual([true, 1])
})

test('a file is deleted here only if its copy is in the cloud and nothing else needs the file', async () => {
  // Each clip but the first has one reason to stay: it has an original, comes from another source,
  // or is open in the viewer.
  stored.clips = [
    clipWith({ id: 'plain' }),
    clipWith({ id: 'original', hasOriginal: true }),
    clipWith({ id: 'imported', sourceId: 'medal' }),
    clipWith({ id: 'open' }),
  ]
  stored.screenshots = [screenshotWith({ id: 'shot' })]
  const deleted: string[] = []
  // `push` returns the new length, which is at least 1, so this notes the id and reports success.
  const remove = async (id: string) => deleted.push(id) > 0
  const { page, service } = await openPage({
    user: 'ada',
    media: {
      uploadClipToCloud: saved,
      uploadScreenshotToCloud: saved,
      settleCloudCopy: saved,
      deleteClip: remove,
      deleteScreenshot: remove,
    },
    settings: choose({ autoDeleteLocal: true, screenshotAutoDeleteLocal: true }),
  })
  const items = [...page.local.clips.value, ...page.local.screenshots.value]
  const open = items.find(({ id }) => id === 'open')
  if (open) page.viewer.open(open)
  // The screenshot gets no answer yet. Its upload succeeds, but the cloud can't confirm the copy,
  // so its file has to stay for now.
  for (const { id } of items)
    if (id !== 'shot') service.answers[`GET /api/cloud-clips/cloud-${id}`] = cloudClip(`cloud-${id}`)
  for (const item of items) await page.cloudActions.save(item)
  await flushPromises()
  expect(deleted).toEqual(['plain'])

  // Takes away the two temporary reasons: the viewer closes, and the cloud now knows the
  // screenshot. The other two clips must still be there after the reload.
  page.viewer.close()
  service.answers['GET /api/cloud-clips/cloud-shot'] = cloudClip('cloud-shot', { mediaKind: 'IMAGE' })
  await page.cloud.load()
  await flushPromises()
  expect(deleted).toEqual(['plain', 'open', 'shot'])
})

// Has two parts: first the component works without the library page, then the page opens and
// deletes the files of the clips uploaded before.
test('away from the library, captures are uploaded after the game, and deleted once the player is back', async () => {
  const sent: string[] = []
  let isPlaying = true
  const media = {
    getClips: async () => stored.clips,
    getScreenshots: async () => [],
    getPendingClips: async () => [],
    importClipToCloud: async (id: string) => (sent.push(id), saved(id)),
  }
  fakeService({ 'GET /api/cloud-clips?page=0&size=100': [] })
  const { bridge, tell } = fakeBridge({ isInGame: async () => isPlaying })
  Object.assign(bridge.media, media)
  Object.assign(bridge.settings, choose({ autoImport: true, autoDeleteLocal: true }))
  const pinia = createPinia()
  setActivePinia(pinia)
  signIn('ada')
  const shown = mount(AutomaticImport, { global: { plugins: [pinia, testI18n()] } })
  await flushPromises()
  expect(sent).toEqual([])
  // Changed before the news is told, so that a host asked again at that moment no longer reports a
  // game.
  isPlaying = false
  tell('onGameLeft', undefined)
  await vi.waitFor(() => expect(sent).toEqual(['a', 'b', 'c']))
  // Ends the first part, so that what follows is the work of the page alone.
  shown.unmount()

  const deleted: string[] = []
  // Importing isn't chosen this time. The files go because of the uploads made in the first part.
  const back = { settleCloudCopy: saved, deleteClip: async (id: string) => deleted.push(id) > 0 }
  const { page, service } = await openPage({
    user: 'ada',
    media: back,
    settings: choose({ autoDeleteLocal: true }),
  })
  for (const id of ['a', 'b', 'c']) service.answers[`GET /api/cloud-clips/cloud-${id}`] = cloudClip(`cloud-${id}`)
  await page.cloud.load()
  await vi.waitFor(() => expect(deleted).toEqual(['a', 'b', 'c']))
})

test('what another player has captured here goes up only by hand, and its file stays', async () => {
  stored.clips = [clipWith({ id: 'theirs', ofOtherPlayer: true }), clipWith({ id: 'mine' })]
  stored.screenshots = [screenshotWith({ id: 'their-shot', ofOtherPlayer: true }), screenshotWith({ id: 'shot' })]
  // A set, so it shows which items went up and in what order, but not whether one was sent twice.
  const sent = new Set<string>()
  const deleted: string[] = []
  const send = (id: string) => (sent.add(id), saved(id))
  const remove = async (id: string) => deleted.push(id) > 0
  const { page, service } = await openPage({
    user: 'ada',
    media: {
      importClipToCloud: send,
      uploadClipToCloud: send,
      uploadScreenshotToCloud: send,
      settleCloudCopy: saved,
      deleteClip: remove,
      deleteScreenshot: remove,
    },
    settings: choose({
      autoImport: true,
      autoDeleteLocal: true,
      screenshotAutoImport: true,
      screenshotAutoDeleteLocal: true,
    }),
  })
  const items = [...page.local.clips.value, ...page.local.screenshots.value]
  // The other player's items get answers too, so a missing copy can't be the reason that their
  // files stay.
  for (const { id } of items) service.answers[`GET /api/cloud-clips/cloud-${id}`] = cloudClip(`cloud-${id}`)
  await page.cloud.load()
  await vi.waitFor(() => expect(deleted).toEqual(['mine', 'shot']))
  expect([...sent]).toEqual(['mine', 'shot'])
  // Saving by hand does upload them: `sent` grows from two to four, while `deleted` stays at two.
  for (const item of items.filter(({ ofOtherPlayer }) => ofOtherPlayer)) await page.cloudActions.save(item)
  await flushPromises()
  expect([[...sent], deleted]).toEqual([
    ['mine', 'shot', 'theirs', 'their-shot'],
    ['mine', 'shot'],
  ])
})

test('a file that is to be deleted here isn’t forgotten while the choices are loading', async () => {
  const [clip = clipWith()] = stored.clips
  // Stands for an upload made earlier: the clip's id and address are noted as a file still to be
  // deleted.
  saveMovedFiles('ada', new Map([[clip.id, clip.mediaUrl]]))
  // Set once the page asks for the choices. Until the test calls it, they stay unanswered.
  let answer!: (choices: object) => void
  const deleted: string[] = []
  const { page, service } = await openPage({
    user: 'ada',
    media: { settleCloudCopy: saved, deleteClip: async (id: string) => deleted.push(id) > 0 },
    settings: { getClipCloudChoices: () => new Promise((resolve) => (answer = resolve)) },
  })
  service.answers['GET /api/cloud-clips/cloud-a'] = cloudClip('cloud-a')
  // The library is loaded while the choices are still open. The note has to survive this, or the
  // later answer would find nothing to delete.
  await page.cloud.load()
  await flushPromises()
  answer({ answered: true, autoDeleteLocal: true })
  await vi.waitFor(() => expect(deleted).toEqual(['a']))
})

test('a file that is to be deleted here isn’t forgotten while the host is still searching the folders', async () => {
  const found = stored.clips.slice(0, 1)
  saveMovedFiles('ada', new Map(found.map(({ id, mediaUrl }) => [id, mediaUrl])))
  // The host lists nothing at first, which looks just as if the noted file were gone.
  stored.clips = []
  let end!: (summary: object) => void
  const deleted: string[] = []
  const { service } = await openPage({
    user: 'ada',
    media: {
      scan: () => new Promise((resolve) => (end = resolve)),
      settleCloudCopy: saved,
      deleteClip: async (id: string) => deleted.push(id) > 0,
    },
    settings: choose({ autoDeleteLocal: true }),
  })
  service.answers['GET /api/cloud-clips/cloud-a'] = cloudClip('cloud-a')
  // Put back before the search ends, so that a list read after it contains the clip again.
  stored.clips = found
  end({ supported: true, sources: [], totalClips: 1 })
  await vi.waitFor(() => expect(deleted).toEqual(['a']))
})

test('a file that is to be deleted here isn’t forgotten while the list is still that of the player before', async () => {
  const [clip = clipWith()] = stored.clips
  saveMovedFiles('ada', new Map([[clip.id, clip.mediaUrl]]))
  // The same clip, but still marked as another player's, although the note belongs to ada.
  stored.clips = [{ ...clip, ofOtherPlayer: true }]
  const deleted: string[] = []
  const { page, service } = await openPage({
    user: 'ada',
    media: { settleCloudCopy: saved, deleteClip: async (id: string) => deleted.push(id) > 0 },
    settings: choose({ autoDeleteLocal: true }),
  })
  service.answers['GET /api/cloud-clips/cloud-a'] = cloudClip('cloud-a')
  await page.cloud.load()
  await flushPromises()
  // The copy is there and deletion is chosen, so the mark alone holds the file back. Once the list
  // is read again without it, the note must still be there to have the file deleted.
  expect(deleted).toEqual([])
  stored.clips = [clip]
  await page.local.refreshAll()
  await vi.waitFor(() => expect(deleted).toEqual(['a']))
})
