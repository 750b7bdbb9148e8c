/*
 * Runs the job service, the batches and the progress estimate against a fake bridge and fake
 * timers. The bridge answers from the mutable `host`, so a test sets what the program would say,
 * moves the clock and then looks at the jobs. The job service is one instance for the whole file,
 * so a job outlives its test unless it is closed, started over or removed as a quiet one.
 */
import { promiseTimeout } from '@vueuse/core'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ApplyStatus, StyleApply, StyleComposite } from '../../../../shared/bridge/overlays.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { forgetUser } from '../../../core/session/teardown.ts'
import { type StyleBatchTotals, useStyleBatches } from './apply-batch.ts'
import { type StyleApplyJob, useStyleApplyJobs } from './apply-jobs.ts'
import { estimateStagingProgress } from './estimate.ts'

/**
 * An `expected` of null means that nothing is being applied: `track` makes no job of it, and a
 * running check forgets its job.
 */
const none: ApplyStatus = { staged: 0, expected: null, lost: 0, packId: null, startedAt: null, renderSec: null }
const applied: StyleApply = { ok: true, enqueued: 2, alreadyRendered: [], expected: 2, skipped: [], sounds: 0 }

/** What the program answers; a test changes it as the films come in. */
const host = {
  status: none,
  apply: applied as StyleApply,
  composite: { ok: true, output: '/clips/a-styled.mp4', clipId: 'b' } as StyleComposite,
  discarded: [] as string[],
  unfinished: [] as object[],
  /** Styled clips go to the cloud. */
  isSaved: false,
  isUploaded: true,
  begun: [] as string[],
  uploads: 0,
}
/**
 * Longer than a poll, so that a second template can start while the upload runs.
 */
const UPLOAD_MS = 10_000
const jobs = useStyleApplyJobs()
/**
 * Filled by one listener that stays for the whole file, hence emptied after each test.
 */
const ends: (readonly [string, string | null, boolean])[] = []
jobs.onEnded(({ job, isOpen }) => void ends.push([job.phase, job.failure, isOpen]))

beforeEach(() => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  useAuthenticationStore().token = 'mika'
  Object.assign(host, {
    status: none,
    apply: applied,
    discarded: [],
    unfinished: [],
    isSaved: false,
    begun: [],
    uploads: 0,
  })
  host.isUploaded = true
  host.composite = { ok: true, output: '/clips/a-styled.mp4', clipId: 'b' }
  vi.stubGlobal('electronAPI', {
    overlays: {
      applyStylePack: async ({ clipId }: { clipId: string }) => {
        // Noted before the answer, so refused clips count as begun too.
        host.begun.push(clipId)
        return host.apply
      },
      applyStatus: async () => host.status,
      settleApply: async () => host.status,
      composite: async () => host.composite,
      discard: async (clipId: string) => host.discarded.push(clipId),
      unfinished: async () => host.unfinished,
    },
    settings: { getSaveStyledToCloud: async () => host.isSaved },
    media: {
      scan: async () => {},
      async uploadClipToCloud() {
        host.uploads++
        await promiseTimeout(UPLOAD_MS)
        // Read after the wait, so the value at the end of the upload decides.
        return { ok: host.isUploaded }
      },
    },
  })
})
afterEach(() => {
  // Closing forgets the finished job on show and opens the next finished one, so it takes a loop
  // to clear them. Jobs without an open dialog are not reached from here when none is open.
  while (jobs.openClipId.value !== null) jobs.close()
  ends.length = 0
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const rendering = (fields: Partial<ApplyStatus>): ApplyStatus => ({ ...none, expected: 2, packId: 'neon', ...fields })
/**
 * One polling interval; the async variant also lets the awaited bridge calls finish.
 */
const poll = () => vi.advanceTimersByTimeAsync(2000)
const job = (): Readonly<StyleApplyJob> | undefined => jobs.jobs.get('a')

test('a clip is put together once its films are there or lost, and shown', async () => {
  host.status = rendering({ staged: 1 })
  const settled = vi.fn<(styled: boolean) => void>()
  await jobs.startApply('Ace', { clipId: 'a', packId: 'neon' }, { onSettled: settled })
  await poll()
  expect(job()).toMatchObject({ phase: 'rendering', staged: 1, expected: 2 })
  // 1 staged + 1 lost reaches the 2 expected, and one staged film is enough to put the clip
  // together.
  host.status = rendering({ staged: 1, lost: 1 })
  await poll()
  expect(job()).toMatchObject({ phase: 'done', output: '/clips/a-styled.mp4', lostInOutput: 1, cloud: 'off' })
  expect([jobs.openClipId.value, settled.mock.calls]).toEqual(['a', [[true]]])
})

// In the first two cases 0 staged + 2 lost reaches 2; only the captions decide between compositing
// and 'all-lost'. In the third, 0 of 0 is complete at the first check.
test.each([
  ['no film came', rendering({ lost: 2 }), ['failed', 'all-lost', true]],
  ['no film came, but the captions are made here', rendering({ lost: 2, captions: true }), ['done', null, true]],
  ['the template only changes the frame', rendering({ expected: 0 }), ['done', null, true]],
] as const)('%s', async (_, status, end) => {
  host.status = status
  await jobs.startApply('Ace', { clipId: 'a', packId: 'neon' })
  await poll()
  expect(ends).toEqual([end])
  expect(host.discarded).toEqual(end[1] === 'all-lost' ? ['a'] : [])
})

test('a result that comes while the player types takes no key from them', async () => {
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  host.status = rendering({ staged: 2 })
  await jobs.startApply('Ace', { clipId: 'a', packId: 'neon' })
  await poll()
  field.remove()
  expect([jobs.openClipId.value, job()?.phase, ends]).toEqual([null, 'done', [['done', null, false]]])
  // Its dialog never opened, so the clean-up after the test would leave this job behind.
  await jobs.startOver('a')
})

test('a clip that was deleted while it was put together is forgotten without a word', async () => {
  host.status = rendering({ staged: 2 })
  host.composite = { ok: false, reason: 'no-clip' }
  await jobs.startApply('Ace', { clipId: 'a', packId: 'neon' })
  await poll()
  // 'no-clip' leads to `forget` instead of `fail`, so the job goes without an ended event.
  expect([job(), ends]).toEqual([undefined, []])
})

test('a styled clip counts as styled, though another template follows during its upload', async () => {
  host.status = rendering({ staged: 2 })
  host.isSaved = true
  const settled = vi.fn<(styled: boolean) => void>()
  const apply = (onSettled?: typeof settled) =>
    jobs.startApply('Ace', { clipId: 'a', packId: 'neon' }, { quiet: true, ...(onSettled && { onSettled }) })
  await apply(settled)
  await poll()
  // Keeps the second job rendering, so that only the first one can report an outcome.
  host.status = rendering({})
  await apply()
  await vi.advanceTimersByTimeAsync(UPLOAD_MS)
  // The callback is taken out of the map before the upload. Otherwise the second `track` would
  // find it there and, with the quiet job already removed, report false.
  expect(settled.mock.calls).toEqual([[true]])
  await jobs.startOver('a')
})

test('a page that was loaded anew goes on with the clips that the program still has', async () => {
  // The list below still says 1 of 2, but resuming checks at once through `settleApply`, which
  // answers with this newer 2 of 2.
  host.status = rendering({ staged: 2 })
  host.unfinished = [{ clipId: 'a', clipName: 'Ace', status: rendering({ staged: 1 }) }]
  await jobs.resume()
  await poll()
  expect(job()).toMatchObject({ clipName: 'Ace', phase: 'done' })
})

test('a batch goes on when one clip fails, and comes to nobody’s eyes', async () => {
  host.status = rendering({ staged: 2 })
  const totals: StyleBatchTotals[] = []
  const { off } = useStyleBatches().onEnded((each) => void totals.push(each))
  const clips = ['a', 'b', 'c'].map((clipId) => ({ clipId, clipName: clipId }))
  const batch = useStyleBatches().startBatch(clips, { packId: 'neon' })
  await vi.advanceTimersByTimeAsync(100)
  host.apply = { ok: false, reason: 'no-overlays' }
  await vi.advanceTimersByTimeAsync(2200)
  host.apply = applied
  await vi.advanceTimersByTimeAsync(10_000)
  // Awaited only after the clock has moved: fake time stands still during a plain await, so
  // waiting earlier would hang.
  await batch
  off()
  // One clip falls into the time of refusals and the other two are styled: 2 + 1 = 3.
  expect(totals).toEqual([{ total: 3, styled: 2, failed: 1 }])
  expect([jobs.openClipId.value, jobs.jobs.size]).toEqual([null, 0])
})

test('the clips of a batch that had not begun wait for their player, and no styled one goes to the next one’s cloud', async () => {
  const session = useAuthenticationStore()
  // The upload takes 10 seconds and then fails, so the session changes while the first clip is
  // still on its way.
  Object.assign(host, { status: rendering({ staged: 2 }), isSaved: true, isUploaded: false })
  const clips = ['a', 'b', 'c'].map((clipId) => ({ clipId, clipName: clipId }))
  const batch = useStyleBatches().startBatch(clips, { packId: 'neon' })
  await vi.advanceTimersByTimeAsync(100)
  session.token = ''
  forgetUser()
  session.token = 'bo'
  await vi.advanceTimersByTimeAsync(200_000)
  await batch
  // The one upload is that begun before the change of player; neither it nor the waiting clips go
  // on under the next one.
  expect([host.begun, host.uploads]).toEqual([['a'], 1])

  session.token = ''
  session.token = 'mika'
  host.isSaved = false
  await useStyleBatches().resume()
  await vi.advanceTimersByTimeAsync(200_000)
  // `begun` was not reset in between, so this also shows that the first clip is not asked for
  // twice.
  expect(host.begun).toEqual(['a', 'b', 'c'])
})

test('a batch that was left in the middle goes on as one, in silence', async () => {
  const session = useAuthenticationStore()
  // 1 of 2 films keeps the jobs rendering, so the batch is cut off before any clip is done.
  host.status = rendering({ staged: 1 })
  const clips = ['a', 'b', 'c'].map((clipId) => ({ clipId, clipName: clipId }))
  const batch = useStyleBatches().startBatch(clips, { packId: 'neon' })
  await vi.advanceTimersByTimeAsync(3000)
  session.token = ''
  forgetUser()
  await vi.advanceTimersByTimeAsync(3000)
  await batch

  session.token = 'mika'
  // The program reports just those clips it was asked to style, still at 1 of 2.
  host.unfinished = host.begun.map((clipId) => ({ clipId, clipName: clipId, status: host.status }))
  const totals: StyleBatchTotals[] = []
  const { off } = useStyleBatches().onEnded((each) => void totals.push(each))
  await useStyleBatches().resume()
  host.status = rendering({ staged: 2 })
  await vi.advanceTimersByTimeAsync(10_000)
  off()
  // Each clip was asked for once, and the totals cover the whole batch, not only what came after
  // the break.
  expect([host.begun, totals]).toEqual([['a', 'b', 'c'], [{ total: 3, styled: 3, failed: 0 }]])
  expect([jobs.openClipId.value, jobs.jobs.size]).toEqual([null, 0])
})

// First case: no film yet, so the default rate of 2.5 gives 60 × 2.5 + 3 × 12 = 186 seconds; 30 /
// 186 × 0.9 ≈ 0.145, with 156 left. Second case: (100 − 2 × 12) / (60 × 2 / 3) = 1.9 is measured,
// which gives 60 × 1.9 + 36 = 150 seconds; 100 / 150 × 0.9 = 0.6, with 50 left.
test.each([
  [{ staged: 0, lost: 0, expected: 3, elapsedSec: 30, renderSec: 60 }, 0.145, 156],
  [{ staged: 2, lost: 0, expected: 3, elapsedSec: 100, renderSec: 60 }, 0.6, 50],
])('%o', (figures, fraction, remainingSec) => {
  // A stored rate would be used before the default and change the first case.
  localStorage.clear()
  const estimate = estimateStagingProgress(figures)
  expect(estimate.fraction).toBeCloseTo(fraction, 3)
  expect(estimate.remainingSec).toBeCloseTo(remainingSec, 3)
})
