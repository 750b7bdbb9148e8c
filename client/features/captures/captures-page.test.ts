import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, watch } from 'vue'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { noteGreeting } from '../../core/greetings/visit.ts'
import { catchUp } from '../../core/service/connection.ts'
import { clipWith, screenshotWith } from './test-items.ts'
import { cloudClip, openPage, signIn, stored, toasts } from './test-page.ts'
import type { CapturesPage } from './use-captures-page.ts'

// stored is imported and can't be reassigned, so its fields are overwritten in place. The console
// is silenced because several tests make calls fail on purpose.
beforeEach(() => {
  Object.assign(stored, { clips: [], screenshots: [], libraries: {} })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
const titles = (items: readonly { title?: string }[]) => items.map(({ title }) => title)

afterEach(() => vi.restoreAllMocks())

// One call rejects per run. The clip must still be listed and loading must still end, so no call
// may hold up the others.
test.each(['getConsent', 'scan', 'getCaptureConfig', 'getScreenshots', 'getPendingClips'])(
  'if %s fails, only what it would have loaded is missing',
  async (name) => {
    stored.clips = [clipWith({ title: 'Here' })]
    const { page } = await openPage({ media: { [name]: () => Promise.reject(new Error('refused')) } })
    expect([titles(page.view.shown.value), page.local.loading.value]).toEqual([['Here'], false])
  },
)

test('a failure to load the clips is noted, and a closed page stops listening to the host', async () => {
  const { page, shown, stop } = await openPage({ media: { getClips: () => Promise.reject(new Error('refused')) } })
  expect(page.local.failed.value).toBe(true)
  // The page has to stop listening even though its first load failed, and must do so exactly once.
  shown.unmount()
  expect(stop).toHaveBeenCalledOnce()
})

test("after a change of account, nothing of the last one's library is shown", async () => {
  stored.libraries = {
    ada: [cloudClip('a', { title: 'Ada’s', pinned: true })],
    bo: [cloudClip('b', { title: 'Bo’s' })],
  }
  const { page } = await openPage({ user: 'ada' })
  expect(titles(page.view.shown.value)).toEqual(['Ada’s'])
  signIn('bo')
  // There is no await after signIn: the clips of ada have to be gone at once, not only when the
  // list of bo has arrived.
  expect(page.view.shown.value).toEqual([])
  await flushPromises()
  expect(titles(page.view.shown.value)).toEqual(['Bo’s'])
})

test('after a first clip, the library opens on that tab, and stays there when a screenshot arrives', async () => {
  localStorage.clear()
  stored.clips = [clipWith({ title: 'First' })]
  const { page } = await openPage({ address: '/content' })
  expect([page.view.tab.value, titles(page.view.shown.value)]).toEqual(['clips', ['First']])
  // Set directly, as if the screenshot had arrived after opening. The tab was chosen by the first
  // load and must not be chosen again.
  page.local.screenshots.value = [screenshotWith()]
  await nextTick()
  expect(page.view.tab.value).toBe('clips')
})

test('a link to a clip switches to its tab and opens it', async () => {
  // The address says clips, but vodCut places this clip under vods, and the clip decides. Once it
  // is open, only the clip parameter leaves the address; tab keeps its old value.
  stored.clips = [clipWith({ id: 'cut', vodCut: true, title: 'Cut' })]
  const { page, router } = await openPage({ address: '/content?tab=clips&clip=cut', user: 'ada' })
  expect([page.viewer.item.value?.id, page.view.tab.value]).toEqual(['cut', 'vods'])
  expect(router.currentRoute.value.query).toEqual({ tab: 'clips' })
})

test('guests find their clips with captions, too', async () => {
  // The captioned clip is what brings in the renders tab. The second page, opened without clips,
  // has only snips, clips and more.
  stored.clips = [clipWith({ id: 'captioned', filePath: 'kestova-clip-1-captioned.mp4' })]
  const { page } = await openPage({ address: '/content?clip=captioned' })
  expect([page.viewer.item.value?.id, page.view.tabs.value]).toEqual([
    'captioned',
    ['snips', 'clips', 'renders', 'more'],
  ])
  stored.clips = []
  const { page: next } = await openPage({ address: '/content' })
  expect(next.view.tabs.value).toEqual(['snips', 'clips', 'more'])
})

test('an open clip that is only in the cloud gets a new address once its own has expired', async () => {
  stored.libraries = { ada: [cloudClip('a', { clipUrl: 'https://media.test/expired' })] }
  const { page, service } = await openPage({ user: 'ada' })
  // The list still has the expired address, and only the request for the single clip answers with
  // the new one. The viewer was opened with the old item, so it has to follow the renewed entry.
  service.answers['GET /api/cloud-clips/a'] = cloudClip('a', { clipUrl: 'https://media.test/new' })
  const [clip] = page.view.shown.value
  if (!clip) throw new Error('no clip')
  page.viewer.open(clip)
  await page.cloud.renew(clip)
  await nextTick()
  expect(page.viewer.item.value?.mediaUrl).toBe('https://media.test/new')
})

test('the first question about clips waits until the player has closed the linked clip', async () => {
  stored.clips = [clipWith({ id: 'new' })]
  const { page } = await openPage({
    address: '/content?tab=clips&clip=new',
    media: { getConsent: async () => 'undecided' },
  })
  expect([page.viewer.item.value?.id, page.sources.isOnboardingOpen.value]).toEqual(['new', false])
  // Closing the viewer is enough to let the question appear, with no further load or tick in
  // between.
  page.viewer.close()
  expect(page.sources.isOnboardingOpen.value).toBe(true)
})

test('after another greeting, the first question about clips is only asked on demand', async () => {
  noteGreeting('something')
  const { page } = await openPage({ address: '/content?tab=clips', media: { getConsent: async () => 'undecided' } })
  expect(page.sources.isOnboardingOpen.value).toBe(false)
  // The earlier greeting holds back only the automatic opening, so an explicit request still
  // works.
  page.sources.openOnboarding()
  expect(page.sources.isOnboardingOpen.value).toBe(true)
  page.sources.skipOnboarding()
  expect(page.sources.isOnboardingOpen.value).toBe(false)
})

test('only one edit runs at a time, and the viewer releases the file until it ends', async () => {
  stored.clips = [clipWith({ id: 'a', muted: true })]
  const waiting: ((clip: LibraryClip) => void)[] = []
  // A call stays open until its resolver in waiting is called, so the second toggle comes while
  // the first is still running.
  const setClipMuted = vi.fn<() => Promise<LibraryClip>>(() => new Promise((resolve) => waiting.push(resolve)))
  const { page } = await openPage({ media: { setClipMuted } })
  const [clip] = page.local.clips.value
  if (!clip) throw new Error('no clip')
  const steps: string[] = []
  page.viewer.open(clip)
  page.viewer.player.value = {
    releaseVideo: () => void steps.push('release'),
    reloadVideo: () => void steps.push('reload'),
    requestUpload() {},
  }
  // Neither call is awaited. The first releases the video and reaches the host at once, the second
  // is turned away by the lock, so there is one release and one call.
  void page.edits.toggleMute(clip)
  void page.edits.toggleMute(clip)
  expect([steps, setClipMuted.mock.calls.length]).toEqual([['release'], 1])
  // The video may be reloaded only after the host has answered, since the file is being changed
  // until then.
  waiting[0]?.({ ...clip, muted: false })
  await flushPromises()
  expect([steps, page.edits.isLocked.value, page.viewer.item.value?.id]).toEqual([['release', 'reload'], false, 'a'])
})

// The reason "disk full" has a text that players can act on. "invalid sections" would tell them
// nothing, so only the general sentence is shown.
test.each([
  ['disk full', 'Couldn’t trim this clip. Your disk is full. Make some room and try again.'],
  ['invalid sections', 'Couldn’t trim this clip'],
])('a trim that the host refuses with "%s" says why, if players can understand it', async (message, text) => {
  const { page } = await openPage({ media: { trimClipSections: async () => ({ ok: false, message }) } })
  await page.edits.joinSections(clipWith({ id: 'vod' }), [])
  expect(toasts.at(-1)).toBe(text)
})

test('a clip of another program whose mute could not be stored is not taken for muted', async () => {
  const clip = clipWith({ sourceId: 'medal' })
  // The host resolves with the same clip instead of rejecting, so the failure can only be seen by
  // looking at the state that comes back.
  const { page } = await openPage({ media: { setClipMuted: async () => clip } })
  await page.edits.toggleMute(clip)
  expect(toasts.at(-1)).toMatch(/^Couldn’t change this clip’s audio. Check that there’s room/)
})

/**
 * Acts as a finished download: the local file joins stored.clips and is tied to its cloud copy by
 * cloudClipId. Only the one pulled from "kept" has an original.
 */
const pullCloudClip = async (cloudClipId: string) => {
  stored.clips = [
    ...stored.clips,
    clipWith({ id: `local-${cloudClipId}`, cloudClipId, hasOriginal: cloudClipId === 'kept' }),
  ]
  return { ok: true, clipId: `local-${cloudClipId}` }
}

test('a clip downloaded for an edit is deleted once the cloud has it, unless it has an original', async () => {
  stored.libraries = { ada: [cloudClip('plain'), cloudClip('kept')] }
  // Takes the clip out of stored as well, so that a later refresh agrees with the deletion.
  const deleteClip = vi.fn<(id: string) => Promise<boolean>>(async (id) => {
    stored.clips = stored.clips.filter((clip) => clip.id !== id)
    return true
  })
  const { page } = await openPage({
    user: 'ada',
    media: { deleteClip, pullCloudClip, settleCloudCopy: async () => ({ ok: true, status: 200 }) },
  })
  const edited: string[] = []
  for (const item of page.view.shown.value) await page.withFile(item, ({ id }) => edited.push(id))
  await flushPromises()
  // Both files were handed to the edit, but only local-plain is deleted afterwards. local-kept has
  // an original and stays.
  expect(edited.toSorted()).toEqual(['local-kept', 'local-plain'])
  expect(deleteClip.mock.calls).toEqual([['local-plain']])
})

test.each(['pulled for an edit', 'saved to the cloud'])(
  'a clip that was %s stays on this PC after the player has left the page',
  async (how) => {
    const isPulled = how.startsWith('pulled')
    if (isPulled) stored.libraries = { ada: [cloudClip('plain')] }
    else stored.clips = [clipWith({ id: 'own' })]
    // Holds the answer about the cloud copy until the page is unmounted, as that answer is what
    // would otherwise lead to the deletion.
    const settled: ((answer: object) => void)[] = []
    const deleteClip = vi.fn<(id: string) => Promise<boolean>>()
    const { page, shown, service } = await openPage({
      user: 'ada',
      settings: { getClipCloudChoices: async () => ({ answered: true, autoDeleteLocal: true }) },
      media: {
        deleteClip,
        pullCloudClip,
        uploadClipToCloud: async () => ({ ok: true, status: 201, cloudClipId: 'plain' }),
        settleCloudCopy: () => new Promise((settle) => settled.push(settle)),
      },
    })
    service.answers['GET /api/cloud-clips/plain'] = cloudClip('plain')
    const [item] = page.view.shown.value
    if (!item) throw new Error('no clip')
    // Both ways end in the same wait for settleCloudCopy, one after an edit and one after an
    // upload with autoDeleteLocal on.
    await (isPulled ? page.withFile(item, () => {}) : page.cloudActions.save(item))
    await flushPromises()
    shown.unmount()
    settled[0]?.({ ok: true, status: 200, cloudClipId: 'plain' })
    await flushPromises()
    // The count of one shows that a wait was really under way. Without it, the test would also
    // pass if settling had never begun.
    expect([settled.length, deleteClip.mock.calls]).toEqual([1, []])
  },
)

test('a cloud clip that is being trimmed stays open, and no question appears over another clip', async () => {
  stored.libraries = { ada: [cloudClip('plain'), cloudClip('other')] }
  // Downloads wait here, so that another clip can be opened in the meantime. One is open at a
  // time, so pop() takes the right one.
  const arrivals: (() => void)[] = []
  const { page } = await openPage({
    user: 'ada',
    media: {
      pullCloudClip: async (id: string) => {
        await new Promise<void>((arrive) => arrivals.push(arrive))
        return pullCloudClip(id)
      },
    },
  })
  const itemOf = (id: string) => page.view.shown.value.find(({ cloudClipId }) => cloudClipId === id)
  const [plain, other] = [itemOf('plain'), itemOf('other')]
  if (!plain || !other) throw new Error('no clips')
  const trim = (item: typeof plain) =>
    page.withFile(item, (clip) => page.edits.trim({ item: clip, startSec: 1, endSec: 2 }))

  page.viewer.open(plain)
  const first = trim(plain)
  // The player moves on before the file of plain has arrived. Its trim must then neither ask
  // anything nor take the viewer away from other.
  page.viewer.open(other)
  arrivals.pop()?.()
  await first
  expect([page.questions.question.value, page.viewer.item.value?.id]).toEqual([undefined, 'other'])

  // This time the clip is still open when its file arrives. The viewer changes from the cloud item
  // to local-other, and the question belongs to that same id.
  const second = trim(other)
  arrivals.pop()?.()
  await second
  expect([page.questions.question.value?.itemId, page.viewer.item.value?.id]).toEqual(['local-other', 'local-other'])
})

test('marking another program’s clip makes a copy with the mark, and shows it', async () => {
  stored.clips = [clipWith({ id: 'medal', sourceId: 'medal' })]
  const { page } = await openPage({
    media: {
      // The original stays in stored.clips beside the copy, as it would on disk, so the page
      // itself has to hide it.
      adoptClipForCaptions: async () => {
        stored.clips = [...stored.clips, clipWith({ id: 'copy' })]
        return { ok: true, clipId: 'copy' }
      },
      setUserMarkers: async () => ({ ok: true }),
    },
  })
  const [medal] = page.local.clips.value
  if (!medal) throw new Error('no clip')
  page.viewer.open(medal)
  // Notes the id of the open clip after each change of the list, or undefined if it isn't listed.
  // The watcher runs synchronously, so it also sees a gap that closes within the same tick.
  const shown: (string | undefined)[] = []
  // The viewer would close if its clip weren't listed for a moment.
  watch(page.view.selectable, (items) => shown.push(items.find(({ id }) => page.viewer.isOpen({ id } as never))?.id), {
    flush: 'sync',
  })
  page.markers.markCopy(medal, 1)
  // run() waits for the copy and for its marker, so nothing else has to be flushed before the
  // check.
  await page.questions.question.value?.choices[0]?.run()
  expect([shown.includes(undefined), page.viewer.item.value?.id]).toEqual([false, 'copy'])
})

test('what the cloud adds waits while the pointer is over the list, but a link to it opens at once', async () => {
  const { page, router } = await openPage({ user: 'ada' })
  const ids = () => page.view.shown.value.map(({ id }) => id)
  const before = ids()
  // While the list is held, load() completes but the view keeps its cards. Letting go shows the
  // new clip without another request.
  page.cloud.holdStill(true)
  stored.libraries = { ada: [cloudClip('one')] }
  await page.cloud.load()
  expect(ids()).toEqual(before)
  page.cloud.holdStill(false)
  expect(ids()).toContain('one')

  page.cloud.holdStill(true)
  stored.libraries = { ada: [cloudClip('one'), cloudClip('two')] }
  await page.cloud.load()
  expect(ids()).not.toContain('two')
  // No card for "two" is shown yet, so the link has to find the clip among those held back.
  await router.push('/content?clip=two')
  await flushPromises()
  expect(page.viewer.item.value?.id).toBe('two')
})

test('while the pointer is over the list, no card moves when one was pinned or removed on another device, or when a file has moved to the cloud', async () => {
  // The local file and its cloud copy share one date, so that the copy can take the file's place
  // in the order.
  const copy = { capturedAt: '2026-03-02' }
  stored.clips = [clipWith({ id: 'here', cloudClipId: 'copy', capturedAt: copy.capturedAt })]
  stored.libraries = { ada: [cloudClip('old'), cloudClip('gone')] }
  const { page } = await openPage({ user: 'ada', media: { deleteClip: async () => true } })
  const ids = () => page.view.shown.value.map(({ id }) => id)
  const before = ids()
  page.cloud.holdStill(true)
  // In a single load, gone disappears and copy arrives pinned. Neither may change the list while
  // it is held.
  stored.libraries = { ada: [cloudClip('old'), cloudClip('copy', { ...copy, pinned: true })] }
  await page.cloud.load()
  expect(ids()).toEqual(before)
  page.cloud.replace(cloudClip('copy', { ...copy, pinned: true }) as never)
  await page.local.deleteClip('here')
  // Only the id at that position changes: the card of the deleted file now shows its cloud copy.
  expect(ids()).toEqual(before.map((id) => (id === 'here' ? 'copy' : id)))
  page.cloud.holdStill(false)
  // Once the pointer is gone, the held changes apply together: gone drops out and the pinned copy
  // comes first.
  expect(ids()).toEqual(['copy', 'old'])
})

test('the tab of streams that are only in the cloud stays while the pointer is over the list', async () => {
  localStorage.setItem('kestova.captures.hasStreams', 'true')
  stored.clips = [clipWith()]
  stored.libraries = { ada: [cloudClip('stream', { origin: 'STREAM_VOD' })] }
  const { page } = await openPage()
  // Held before the sign-in, so the whole cloud list arrives while cards are kept back. The tab
  // has to be there even so.
  page.cloud.holdStill(true)
  signIn('ada')
  await flushPromises()
  expect([page.cloud.isLoaded.value, page.view.tabs.value]).toEqual([true, expect.arrayContaining(['vods'])])
})

test('a cloud library that could not be loaded is not shown as empty, and is loaded once the service is back', async () => {
  const { page, service } = await openPage({ user: 'ada' })
  const name = 'GET /api/cloud-clips?page=0&size=100'
  // Kept so that it can be put back after the failure below.
  const answer = service.answers[name] ?? 404
  service.answers[name] = 500
  signIn('bo')
  // Loading is reported from the moment the account changes, so the page never shows an empty
  // library before the answer.
  expect(page.cloud.isLoading.value).toBe(true)
  await flushPromises()
  expect([page.cloud.isLoading.value, page.cloud.hasFailed.value]).toEqual([false, true])
  service.answers[name] = answer
  // Nothing here calls load(): news of the service's return has to start it.
  catchUp()
  await flushPromises()
  expect([page.cloud.hasFailed.value, page.cloud.isLoaded.value]).toEqual([false, true])
})

test('no tab is said to be empty until the cloud has answered', async () => {
  stored.clips = [clipWith()]
  stored.libraries = { ada: [cloudClip('picture', { mediaKind: 'IMAGE' })] }
  const { page } = await openPage()
  const counts = () => (['snips', 'clips', 'renders'] as const).map(page.view.countOf)
  // A guest has no cloud library to wait for, so the zeros are final.
  expect(counts()).toEqual([0, 1, 0])
  signIn('ada')
  // An undefined count means not known yet. The clips tab already has one local clip and can give
  // its number, while the other two could still be filled by the cloud. In the end the picture
  // counts under snips, and renders is known to be empty.
  expect(counts()).toEqual([undefined, 1, undefined])
  await flushPromises()
  expect(counts()).toEqual([1, 1, 0])
})

test('whoever returns to a large cloud library has it read whole only if it was changed elsewhere', async () => {
  // A request covers 100 clips, so these 101 need two: clips 0 to 99 on the first page and clip
  // 100 on the second.
  const [first, second] = [0, 1].map((page) => `GET /api/cloud-clips?page=${page}&size=100`)
  const clips = Array.from({ length: 101 }, (_, index) => cloudClip(`clip-${index}`))
  stored.libraries = { ada: clips.slice(0, 100) }
  const { page, service } = await openPage()
  service.answers[second!] = clips.slice(100)
  signIn('ada')
  await flushPromises()
  async function comeBack() {
    // Clears the log, so that the counts cover this return alone.
    service.calls.length = 0
    document.dispatchEvent(new Event('visibilitychange'))
    await flushPromises()
    return [service.count(first!), service.count(second!), page.view.shown.value.length]
  }
  // Nothing has changed, so a single look at the first page is enough, and all 101 clips stay.
  expect(await comeBack()).toEqual([1, 0, 101])
  service.answers[second!] = []
  // The first page answers as before, so the new allowance is what can give the change away before
  // the second page is read. The first page is then asked for twice, once to look and once for the
  // full read, and 100 clips remain.
  service.answers['GET /api/cloud-clips/me/allowance'] = { usedBytes: 0, limitBytes: 100 }
  expect(await comeBack()).toEqual([2, 1, 100])
})

test('a clip posted before its new copy was uploaded is marked as posted afterwards', async () => {
  const copy = cloudClip('copy')
  stored.libraries = { ada: [copy] }
  stored.clips = [clipWith({ id: 'cut', cloudClipId: 'copy', cloudLinkedAt: 1 })]
  const { page, service } = await openPage({ user: 'ada' })
  // Only the request for the single clip knows of the post. The list was loaded without it, so the
  // first check still finds false.
  service.answers['GET /api/cloud-clips/copy'] = { ...copy, postId: 'post' }
  const isPosted = () => page.local.clips.value.map((clip) => page.cloud.entryOf(clip)?.posted)
  expect(isPosted()).toEqual([false])
  // Only cloudLinkedAt differs, 2 instead of 1, so this alone has to make the page read the cloud
  // entry again.
  stored.clips = [clipWith({ id: 'cut', cloudClipId: 'copy', cloudLinkedAt: 2 })]
  await page.local.refreshClips()
  await flushPromises()
  expect(isPosted()).toEqual([true])
})

test('a clip removed from the cloud while the list is loading does not come back', async () => {
  stored.libraries = { ada: [cloudClip('gone'), cloudClip('stays')] }
  const { page } = await openPage({ user: 'ada' })
  const item = page.view.shown.value.find(({ id }) => id === 'gone')
  if (!item) throw new Error('no clip')
  // Not awaited, so the removal happens while the list is on its way. An answer that still
  // contains gone must not bring it back.
  const listing = page.cloud.load()
  await page.cloudActions.removeCopy(item, 'gone')
  await listing
  expect(page.view.shown.value.map(({ id }) => id)).toEqual(['stays'])
})

test('when equal screenshots share one copy, its removal shows on both', async () => {
  stored.libraries = { ada: [cloudClip('gone', { mediaKind: 'IMAGE' })] }
  // Two files point to the same cloud clip. Removal is requested for the first alone, yet neither
  // may keep its link.
  stored.screenshots = ['a', 'b'].map((id) => screenshotWith({ id, cloudClipId: 'gone' }))
  const { page } = await openPage({ user: 'ada' })
  const [first] = page.local.screenshots.value
  if (first) await page.cloudActions.removeCopy(first, 'gone')
  expect(page.local.screenshots.value.map(page.cloud.linkOf)).toEqual([undefined, undefined])
})

test('a clip deleted while the list is loading does not come back', async () => {
  stored.clips = [clipWith({ id: 'gone' }), clipWith({ id: 'stays' })]
  const { page } = await openPage({ media: { deleteClip: async () => true } })
  // This deleteClip leaves stored.clips as it is, so the host's list still contains gone. The page
  // has to remember the deletion and leave the clip out.
  const listing = page.local.refreshClips()
  await Promise.resolve() // the host has been asked for the list
  await page.local.deleteClip('gone')
  await listing
  expect(page.view.shown.value.map(({ id }) => id)).toEqual(['stays'])
})

test('the filter for a game is cleared when its last clip is deleted', async () => {
  stored.clips = [clipWith({ id: 'a', game: 'Saltmere' }), clipWith({ id: 'b', game: 'Emberwake' })]
  const { page } = await openPage({ media: { deleteClip: async () => true } })
  // The filter holds the name in lower case, although the clip has it as "Emberwake".
  page.view.game.value = 'emberwake'
  expect(page.view.shown.value.map(({ id }) => id)).toEqual(['b'])
  await page.local.deleteClip('b')
  // With b gone, nothing matches the filter any more. If it stayed set, the list would be empty
  // although a is still there.
  await nextTick()
  expect(page.view.shown.value.map(({ id }) => id)).toEqual(['a'])
})

test('a selection offers only actions that fit all selected items', async () => {
  stored.clips = [clipWith({ id: 'own' }), clipWith({ id: 'medal', sourceId: 'medal' })]
  stored.libraries = { ada: [cloudClip('cloud')] }
  const { page } = await openPage({ user: 'ada' })
  // Leaves the selection mode first, so that one choice doesn't add to the one before.
  const choose = (...ids: string[]) => {
    page.selection.exit()
    for (const item of page.view.shown.value) if (ids.includes(item.id)) page.selection.toggle(item)
    const { deleteHere, download, saveToCloud, removeFromCloud } = page.bulk.can.value
    return { deleteHere, download, saveToCloud, removeFromCloud }
  }
  const nothing = { deleteHere: false, download: false, saveToCloud: false, removeFromCloud: false }
  expect(choose('own')).toEqual({ ...nothing, deleteHere: true, saveToCloud: true })
  expect(choose('medal')).toEqual({ ...nothing, saveToCloud: true })
  expect(choose('cloud')).toEqual({ ...nothing, download: true, removeFromCloud: true })
  // This is more than the overlap of the single results: a cloud clip alone can't be saved, but it
  // doesn't prevent saving the local one beside it. Deleting here and downloading would each fit
  // only one of the two and drop out.
  expect(choose('own', 'cloud')).toEqual({ ...nothing, saveToCloud: true })
})

/**
 * The ids are the indexes as text, so a test can pick out a single clip such as "70".
 */
const manyClips = (count: number) =>
  Array.from({ length: count }, (_, index) => clipWith({ id: `${index}`, fileSize: 1 }))
const choice = (page: CapturesPage, label: string) =>
  page.questions.question.value?.choices.find((each) => each.label === label)

test('a large deletion continues after the player has left the page, and reports failures', async () => {
  stored.clips = manyClips(100)
  let shownLists = 0
  // The timeout makes a deletion take real time, so the page can be left midway. Clip 70 is
  // refused, which is why a success and a failure are both reported.
  const deleteClip = vi.fn<(id: string) => Promise<boolean>>(async (id) => {
    await new Promise((done) => setTimeout(done))
    return id !== '70'
  })
  const { page, shown } = await openPage({ media: { deleteClip } })
  watch(page.view.shown, () => (shownLists += 1), { flush: 'sync' })
  page.selection.toggleAll()
  page.bulk.askToDelete()
  // Drops earlier messages, so that the wait for two toasts below counts only those of this
  // deletion.
  toasts.length = 0
  void choice(page, 'Delete locally')?.run()
  await vi.waitUntil(() => deleteClip.mock.calls.length > 30)
  shown.unmount()
  await vi.waitUntil(() => toasts.length > 1)
  // Counted as a set, so a repeated call for one id can't hide that another was left out.
  expect(new Set(deleteClip.mock.calls.flat()).size).toBe(100)
  expect(toasts).toEqual([
    'File deleted',
    "Couldn't delete every file. If another app has one open, close it and try again.",
  ])
  // For 100 deletions, the list may change fewer than ten times, so the removals have to be
  // applied in groups.
  expect(shownLists).toBeLessThan(10)
})

test('clips that were still waiting when the player left the page are not saved', async () => {
  stored.clips = manyClips(3)
  const sent: (() => void)[] = []
  const uploadClipToCloud = vi.fn<(id: string) => Promise<object>>(async (id) => {
    await new Promise<void>((arrive) => sent.push(arrive))
    return { ok: true, status: 201, cloudClipId: `cloud-${id}` }
  })
  const { page, shown } = await openPage({ user: 'ada', media: { uploadClipToCloud } })
  page.selection.toggleAll()
  toasts.length = 0
  const saving = page.bulk.save()
  // At this point the first upload has begun and can't finish until the test lets it.
  await vi.waitUntil(() => sent.length > 0)
  shown.unmount()
  sent[0]?.()
  await saving
  // The upload under way is completed and counted in the toast. The other two are never sent.
  expect(uploadClipToCloud).toHaveBeenCalledOnce()
  expect(toasts).toEqual(['Saved 1 clip to your cloud library.'])
})

/**
 * Answers both the upload and the question whether the copy has settled, so the two name the same
 * cloud clip.
 */
const saved = async (id: string) => ({ ok: true, status: 201, cloudClipId: `cloud-${id}` })

test('clips saved together are deleted from this PC, even one that arrives after the player has left', async () => {
  stored.clips = manyClips(2)
  const deleted: string[] = []
  const answers = new Map<string, () => void>()
  const media = {
    uploadClipToCloud: async (id: string) => (await new Promise<void>((arrive) => answers.set(id, arrive)), saved(id)),
    settleCloudCopy: saved,
    // push() returns the new length, so this notes the id and answers true.
    deleteClip: async (id: string) => deleted.push(id) > 0,
  }
  const settings = { getClipCloudChoices: async () => ({ answered: true, autoDeleteLocal: true }) }
  const open = async () => {
    const opened = await openPage({ user: 'ada', media, settings })
    for (const { id } of stored.clips)
      opened.service.answers[`GET /api/cloud-clips/cloud-${id}`] = cloudClip(`cloud-${id}`)
    return opened
  }
  const { page, shown } = await open()
  page.selection.toggleAll()
  const saving = page.bulk.save()
  await vi.waitUntil(() => answers.has('0'))
  answers.get('0')?.()
  // The file of clip 0 goes as soon as its own copy has settled, while clip 1 is still being
  // uploaded.
  await vi.waitFor(() => expect(deleted).toEqual(['0']))
  shown.unmount()
  // Clip 1 reaches the cloud only now that the page is gone.
  answers.get('1')?.()
  await saving

  const { page: later } = await open()
  await later.cloud.load()
  // Once a later visit has loaded the cloud library, the file of clip 1 has to be deleted too, and
  // that of clip 0 not a second time.
  await vi.waitFor(() => expect(deleted).toEqual(['0', '1']))
})
