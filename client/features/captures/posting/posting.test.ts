/*
 * Tests posting through the real page and composer, with a host whose answers are scripted.
 * `compose` opens the dialog for clip a and records each staging, publishing, direct upload and
 * cancellation in `calls`, so the tests can check both what the player sees and what the host was
 * asked to do. Tests that need a certain moment pass a promise as the answer and settle it
 * themselves. `reload` opens the page anew, to show what outlasts it.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UploadResult } from '../../../../shared/records/library.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { forgetUser } from '../../../core/session/teardown.ts'
import { deleteCapture } from '../disk/deletion.ts'
import { clipWith } from '../test-items.ts'
import { openPage, signIn, stored, toasts } from '../test-page.ts'

const MIB = 1024 * 1024
const OK: UploadResult = { ok: true, status: 201 }
/**
 * Staging counts as successful only with an upload id, so `OK` alone wouldn't do.
 */
const STAGED: UploadResult = { ...OK, uploadId: 'u1' }

beforeEach(() => {
  Object.assign(stored, { clips: [clipWith({ id: 'a', title: 'Ace' }), clipWith({ id: 'b' })], libraries: {} })
  toasts.length = 0
  // Failed staging writes a warning, which some of these tests cause on purpose.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => {
  forgetUser()
  vi.restoreAllMocks()
})

/** Opens the dialog for a clip. The host gives these answers in turn, and repeats the last one. */
async function compose(
  answers: Partial<Record<'stage' | 'publish' | 'direct', (UploadResult | Promise<UploadResult>)[]>>,
) {
  const calls: string[] = []
  // The recorded id differs by call: staging gets the clip's id, publishing the upload's, and a
  // direct upload the file path.
  const host = (name: keyof typeof answers, usual: UploadResult) => async (id: string) => {
    calls.push(`${name} ${id}`)
    const list = answers[name] ?? []
    // A list of two gives the first answer once and the second from then on; without a list, the
    // usual answer is given.
    return (list.length > 1 ? list.shift() : list[0]) ?? usual
  }
  const opened = await openPage({
    user: 'ada',
    media: {
      stageClipUpload: host('stage', STAGED),
      publishStagedClip: host('publish', OK),
      uploadClip: host('direct', OK),
      abandonStagedClip: async (id: string, uploadId?: string) => void calls.push(`abandon ${id} ${uploadId ?? ''}`),
    },
  })
  const { composer, local } = opened.page
  const open = (id: string) => {
    const clip = local.clips.value.find((each) => each.id === id)
    if (clip) composer.request(clip)
  }
  open('a')
  // Lets the staging finish, unless its answer is a promise that the test still holds.
  await flushPromises()
  return { ...opened, composer, calls, open }
}

test('the clip is uploaded while its post is written, and Post only publishes it', async () => {
  const { calls, composer } = await compose({})
  expect([calls, composer.status.value?.text]).toEqual([['stage a'], 'Ready to post'])
  await composer.post()
  expect([calls, composer.draft.value, toasts]).toEqual([
    ['stage a', 'publish u1'],
    undefined,
    ['Clip posted to Kestova'],
  ])
})

// A refusal without an upload id means that the staged file can't be published, so the clip is
// sent directly. One that returns the id leaves it open whether there is a post, so nothing more
// is sent. After failed staging, 1 MiB goes directly, but 150 MiB is staged again for the next
// try.
test.each<[string, Parameters<typeof compose>[0], sizeMib: number, calls: string[], isPosted: boolean]>([
  ['surely unpublished', { publish: [{ ok: false, status: 410 }] }, 1, ['publish u1', 'direct /clips/clip.mp4'], true],
  ['perhaps published', { publish: [{ ok: false, status: 0, uploadId: 'u1' }] }, 1, ['publish u1'], false],
  ['not sent ahead', { stage: [{ ok: false, status: 0 }] }, 1, ['direct /clips/clip.mp4'], true],
  ['not sent ahead, and too large', { stage: [{ ok: false, status: 0 }] }, 150, ['stage a'], false],
  ['without room for it', { stage: [{ ok: false, status: 507 }] }, 1, ['stage a'], false],
])('a clip that is %s', async (_, answers, sizeMib, expected, isPosted) => {
  stored.clips = [clipWith({ id: 'a', fileSize: sizeMib * MIB })]
  const { calls, composer } = await compose(answers)
  const draft = composer.draft.value
  if (draft) draft.caption = 'Written'
  await composer.post()
  // The first call is left out, because it is the staging that opening the dialog caused.
  expect([calls.slice(1), composer.draft.value?.caption]).toEqual([expected, isPosted ? undefined : 'Written'])
})

test('a post continues after its dialog is closed, and is opened again as it was written if it fails', async () => {
  let refuse!: (answer: UploadResult) => void
  const { calls, composer, open } = await compose({ publish: [new Promise((resolve) => (refuse = resolve)), OK] })
  const draft = composer.draft.value
  if (draft) draft.caption = 'Look at this'
  const posting = composer.post()
  // The publishing must have begun and be waiting when the dialog is closed.
  await flushPromises()
  composer.close()
  open('b')
  refuse({ ok: false, status: 503, uploadId: 'u1' })
  await posting
  // Closing didn't cancel the upload that was being published, and the failure didn't replace the
  // dialog for b.
  expect([calls.some((call) => call.startsWith('abandon')), composer.draft.value?.item.id]).toEqual([false, 'b'])
  composer.close()
  await flushPromises()
  expect(composer.draft.value?.caption).toBe('Look at this')
  // The refusal returned the upload's id, so the same upload is published again, this time with
  // the second answer.
  await composer.post()
  expect(toasts.at(-1)).toBe('Clip posted to Kestova')
})

/** Reloads the page: everything is forgotten except what was stored. */
async function reload() {
  forgetUser()
  return (await openPage({ user: 'ada' })).page.composer
}

test.each([
  ['closes its dialog', 'close'],
  ['discards it as Kestova ends', 'discard'],
] as const)('the text of a failed post is kept after a reload, until the player %s', async (_, giveUp) => {
  const { composer } = await compose({ publish: [{ ok: false, status: 503, uploadId: 'u1' }] })
  const draft = composer.draft.value
  // `null` differs from the initial `undefined`, so this also checks that the chosen value
  // survives being stored.
  if (draft) Object.assign(draft, { caption: 'Look at this', game: null })
  await composer.post()
  const next = await reload()
  expect(next.draft.value).toMatchObject({ item: { id: 'a' }, caption: 'Look at this', game: null })
  // `discard` leaves this dialog open and only removes the stored post, which is why a second
  // reload is needed to see the effect.
  next[giveUp]()
  expect((await reload()).draft.value).toBeUndefined()
})

test('a capture that is deleted takes its unsent post with it', async () => {
  const { composer, page } = await compose({ publish: [{ ok: false, status: 503, uploadId: 'u1' }] })
  await composer.post()
  await deleteCapture({ ...page.local, deleteClip: async () => true }, page.local.clips.value[0]!)
  expect((await reload()).draft.value).toBeUndefined()
})

test('if another player signs in while a clip is uploading, no post is made', async () => {
  let arrive!: (answer: UploadResult) => void
  const { calls, composer, page } = await compose({ stage: [new Promise((resolve) => (arrive = resolve))] })
  const posting = composer.post()
  // The post is waiting for the upload at this point, so the change of player comes before
  // anything could be published.
  useAuthenticationStore().clearStore()
  signIn('grace')
  arrive(STAGED)
  await posting
  expect([calls, page.composer.draft.value]).toEqual([['stage a'], undefined])
})

test('closing the dialog cancels the upload, even if the upload finishes later', async () => {
  let arrive!: (answer: UploadResult) => void
  const { calls, composer } = await compose({ stage: [new Promise((resolve) => (arrive = resolve))] })
  composer.close()
  arrive(STAGED)
  await flushPromises()
  // The first cancellation has no upload id yet. The second follows when the finished upload
  // arrives and has to be deleted by its id.
  expect(calls).toEqual(['stage a', 'abandon a ', 'abandon a u1'])
})

// Both sides of the limits: 301 seconds pass because of the one-second tolerance, 301.5 don't, and
// one byte over 500 MiB is too much.
test.each([
  [{ durationSec: 301 }, undefined],
  [{ durationSec: 301.5 }, 'This clip is too long to post'],
  [{ fileSize: 500 * MIB + 1 }, 'This clip is too big to post'],
])('a clip with %o', async (facts, question) => {
  stored.clips = [clipWith({ id: 'a', ...facts })]
  const { page, composer } = await compose({})
  expect([page.questions.question.value?.title, composer.draft.value !== undefined]).toEqual([question, !question])
})

test.each([
  ['a link', '/content?upload=a', undefined],
  ['a sign-in that came in between', '/content', { route: '/content', action: 'post-clip', payload: { clipId: 'a' } }],
])('%s opens the dialog for the post once the library has loaded', async (_, address, wish) => {
  if (wish) sessionStorage.setItem('kestova_guest_resume', JSON.stringify(wish))
  const { page, router } = await openPage({ address, user: 'ada', media: { stageClipUpload: async () => STAGED } })
  // The query is empty afterwards, so the link's wish is used up once the dialog is open.
  expect([page.composer.draft.value?.item.id, router.currentRoute.value.query]).toEqual(['a', {}])
})
