/*
 * Applies one style to many clips with a small pool of workers, and takes up unfinished batches
 * again. `startBatch` queues the clips, the workers take them one by one, and a chain shared by
 * all batches spaces the starts; the outcome of a clip arrives later through a callback. As clips
 * progress, what remains is stored under the player's id. `resume` reads it back, matches it with
 * the jobs that are taken up again, and passes their outcomes to new batches.
 */
import { createEventHook, promiseTimeout } from '@vueuse/core'
import { reactive } from 'vue'
import type { SoundsSkipped, StyleRequest } from '../../../../shared/bridge/overlays.ts'
import { getBridge } from '../../../core/build.ts'
import { watchPlayer } from '../../../core/service/http.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { forgetStored, readStoredJson, writeStored } from '../../../core/stored-values.ts'
import { type ApplyStart, useStyleApplyJobs } from './apply-jobs.ts'

export interface StyledClip {
  clipId: string
  clipName: string
}

export interface StyleBatchTotals {
  total: number
  styled: number
  failed: number
  soundsSkipped?: SoundsSkipped
}

type Style = Omit<StyleRequest, 'clipId'>
interface Batch {
  clips: readonly StyledClip[]
  style: Style
}
interface KeptBatch extends Batch {
  /** The clips that were already started. */
  begun?: readonly StyledClip[]
}

const BATCH_WORKERS = 2
/** The service takes only so many requests at once. */
const BATCH_START_SPACING_MS = 2200

/** Clips of a batch that have not begun. */
const queued = reactive(new Set<string>())
/**
 * Clips that have begun and whose outcome is still awaited.
 */
const underWay = new Set<string>()
const clipStarted = createEventHook()
const batchEnded = createEventHook<StyleBatchTotals>()
let lastStart: Promise<unknown> = Promise.resolve()
const running = new Set<Batch>()

const placeOfPlayer = () => `kestova.stylepacks.waiting.${useAuthenticationStore().currentUser?.userId ?? ''}`

/** Remembers what is left to do: the program knows of no batches, only of clips that have begun. */
function keepUnfinished() {
  // If clip a is done, b under way and c queued, the batch is kept with c in `clips` and b in
  // `begun`.
  const unfinished = [...running].flatMap(({ clips, style }): KeptBatch[] => {
    const waiting = clips.filter(({ clipId }) => queued.has(clipId))
    const begun = clips.filter(({ clipId }) => underWay.has(clipId))
    return waiting.length + begun.length > 0 ? [{ clips: waiting, begun, style }] : []
  })
  if (unfinished.length > 0) writeStored(placeOfPlayer(), JSON.stringify(unfinished))
  else forgetStored(placeOfPlayer())
}

function expectOutcome() {
  let settle: (styled: boolean) => void
  // The executor runs at once, so `settle` is set before `onSettled` can be called.
  const outcome = new Promise<boolean>((resolve) => {
    settle = resolve
  })
  return { outcome, onSettled: (styled: boolean) => settle(styled) }
}

/** Starts follow one another at a distance, those of other batches included. */
function inTurn(start: () => Promise<ApplyStart>): Promise<ApplyStart> {
  const turn = lastStart.then(start)
  // The caller sees a failure of its own start, but the chain swallows it, or each later start
  // would be rejected too. The next one waits for this answer and then 2200 ms more.
  lastStart = turn.catch(() => {}).then(() => promiseTimeout(BATCH_START_SPACING_MS))
  return turn
}

/** Starts a batch. `begun` has the results of clips that the host is already working on. */
async function startBatch(
  clips: readonly StyledClip[],
  style: Style,
  begun: ReadonlyMap<string, Promise<boolean>> = new Map(),
): Promise<void> {
  if (!useGuestGate().requireAccount('style_packs')) return
  const { jobs, startApply } = useStyleApplyJobs()
  const isSamePlayer = watchPlayer()
  const waiting = [...clips]
  const totals: StyleBatchTotals = { total: clips.length, styled: 0, failed: 0 }
  let isSignedOut = false
  const batch = { clips, style }
  running.add(batch)
  for (const { clipId } of clips) if (!begun.has(clipId)) queued.add(clipId)
  const keep = () => isSamePlayer() && keepUnfinished()
  keep()

  async function start({ clipId, clipName }: StyledClip, onSettled: (styled: boolean) => void): Promise<ApplyStart> {
    // Checked when the turn comes, as the player may have changed during the wait.
    if (isSignedOut || !isSamePlayer()) return { state: 'signed-out' }
    return startApply(clipName, { ...style, clipId }, { quiet: true, onSettled })
  }

  async function follow({ clipId }: StyledClip, outcome: Promise<boolean>): Promise<boolean> {
    underWay.add(clipId)
    // Stored before the wait, so that a page closed meanwhile leaves the clip under `begun`.
    keep()
    const isStyled = await outcome
    underWay.delete(clipId)
    return isStyled
  }

  async function styleOne(clip: StyledClip): Promise<boolean> {
    const { outcome, onSettled } = expectOutcome()
    // A clip that already has a job counts as failed and takes no turn.
    const answer: ApplyStart = jobs.has(clip.clipId) ? { state: 'failed' } : await inTurn(() => start(clip, onSettled))
    queued.delete(clip.clipId)
    if (answer.state === 'signed-out') isSignedOut = true
    if (answer.state !== 'started') return false
    if (answer.soundsSkipped) totals.soundsSkipped ??= answer.soundsSkipped
    void clipStarted.trigger()
    return follow(clip, outcome)
  }

  async function work() {
    // The workers share one array, and `shift` is synchronous, so no entry is taken twice. After a
    // sign-out each worker stops once its current clip is done.
    for (let clip = waiting.shift(); clip && !isSignedOut; clip = waiting.shift()) {
      const outcome = begun.get(clip.clipId)
      // A rejection counts as a failed clip and doesn't end the worker.
      const styled = await (outcome ? follow(clip, outcome) : styleOne(clip)).catch(() => false)
      totals[styled ? 'styled' : 'failed']++
      keep()
    }
  }

  await Promise.all(Array.from({ length: BATCH_WORKERS }, work))
  running.delete(batch)
  // After a sign-out, clips that no worker took would otherwise stay marked as queued.
  for (const { clipId } of clips) queued.delete(clipId)
  if (!isSamePlayer()) return // the rest waits for them
  keepUnfinished()
  // Includes clips that were never tried: with 5 clips and 2 styled, 3 failed.
  if (isSignedOut) totals.failed = totals.total - totals.styled
  void batchEnded.trigger(totals)
}

/** Goes on with what was under way when the page was closed, or crashed, or when the player left. */
async function resume() {
  const { jobs, resume: resumeJobs } = useStyleApplyJobs()
  const isSamePlayer = watchPlayer()
  // While clips are queued, their batches still run in this page, and reading them back would
  // start them twice.
  const stored = queued.size > 0 ? undefined : readStoredJson(placeOfPlayer())
  const kept: readonly KeptBatch[] = Array.isArray(stored) ? stored : []
  const ofBatches = new Set(kept.flatMap(({ clips, begun = [] }) => [...begun, ...clips].map(({ clipId }) => clipId)))
  const outcomes = new Map<string, Promise<boolean>>()
  // Jobs that belong to a kept batch report to it quietly; others get no options.
  await resumeJobs((clipId) => {
    if (!ofBatches.has(clipId)) return {}
    const { outcome, onSettled } = expectOutcome()
    outcomes.set(clipId, outcome)
    return { quiet: true, onSettled }
  })
  if (kept.length === 0) return
  await getBridge()?.media.scan() // it may not know its clips yet
  if (!isSamePlayer()) return
  forgetStored(placeOfPlayer())
  for (const { clips, begun = [], style } of kept) {
    const isBegun = ({ clipId }: StyledClip) => outcomes.has(clipId)
    // A begun clip stays only if its job was taken up again. A waiting one also stays if it has no
    // job at all; with a job from elsewhere, `styleOne` would count it as failed.
    const left = [...begun.filter(isBegun), ...clips.filter((clip) => isBegun(clip) || !jobs.has(clip.clipId))]
    if (left.length > 0) void startBatch(left, style, outcomes)
  }
}

const batches = {
  startBatch,
  resume,
  queued: queued as ReadonlySet<string>,
  isStyling: (clipId: string) => queued.has(clipId) || useStyleApplyJobs().jobs.has(clipId),
  onClipStarted: clipStarted.on,
  onEnded: batchEnded.on,
}

/** Many clips dressed in one template, two at a time. */
export const useStyleBatches = () => batches
