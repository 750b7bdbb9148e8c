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

const BATCH_WORKERS = 2
/** The service takes only so many requests at once. */
const BATCH_START_SPACING_MS = 2200

/** Clips of a batch that have not begun. */
const queued = reactive(new Set<string>())
const clipStarted = createEventHook()
const batchEnded = createEventHook<StyleBatchTotals>()
let lastStart: Promise<unknown> = Promise.resolve()
const running = new Set<Batch>()

const placeOfPlayer = () => `kestova.stylepacks.waiting.${useAuthenticationStore().currentUser?.userId ?? ''}`

/** Remembers what has not begun: the program knows only of clips that have. */
function keepWaiting() {
  const waiting = [...running].flatMap(({ clips, style }) => {
    const left = clips.filter(({ clipId }) => queued.has(clipId))
    return left.length > 0 ? [{ clips: left, style }] : []
  })
  if (waiting.length > 0) writeStored(placeOfPlayer(), JSON.stringify(waiting))
  else forgetStored(placeOfPlayer())
}

/** Starts follow one another at a distance, those of other batches included. */
function inTurn(start: () => Promise<ApplyStart>): Promise<ApplyStart> {
  const turn = lastStart.then(start)
  lastStart = turn.catch(() => {}).then(() => promiseTimeout(BATCH_START_SPACING_MS))
  return turn
}

async function startBatch(clips: readonly StyledClip[], style: Style): Promise<void> {
  if (!useGuestGate().requireAccount('style_packs')) return
  const { jobs, startApply } = useStyleApplyJobs()
  const isSamePlayer = watchPlayer()
  const waiting = [...clips]
  const totals: StyleBatchTotals = { total: clips.length, styled: 0, failed: 0 }
  let isSignedOut = false
  const batch = { clips, style }
  running.add(batch)
  for (const { clipId } of clips) queued.add(clipId)
  keepWaiting()

  async function start({ clipId, clipName }: StyledClip, onSettled: (styled: boolean) => void): Promise<ApplyStart> {
    if (isSignedOut || !isSamePlayer()) return { state: 'signed-out' }
    return startApply(clipName, { ...style, clipId }, { quiet: true, onSettled })
  }

  async function styleOne(clip: StyledClip): Promise<boolean> {
    let settle: (styled: boolean) => void
    const outcome = new Promise<boolean>((resolve) => {
      settle = resolve
    })
    const begun: ApplyStart = jobs.has(clip.clipId)
      ? { state: 'failed' }
      : await inTurn(() => start(clip, (styled) => settle(styled)))
    queued.delete(clip.clipId)
    if (isSamePlayer()) keepWaiting()
    if (begun.state === 'signed-out') isSignedOut = true
    if (begun.state !== 'started') return false
    if (begun.soundsSkipped) totals.soundsSkipped ??= begun.soundsSkipped
    void clipStarted.trigger()
    return outcome
  }

  async function work() {
    for (let clip = waiting.shift(); clip && !isSignedOut; clip = waiting.shift()) {
      const styled = await styleOne(clip).catch(() => false)
      totals[styled ? 'styled' : 'failed']++
    }
  }

  await Promise.all(Array.from({ length: BATCH_WORKERS }, work))
  running.delete(batch)
  for (const { clipId } of clips) queued.delete(clipId)
  if (!isSamePlayer()) return // the rest waits for them
  keepWaiting()
  if (isSignedOut) totals.failed = totals.total - totals.styled
  void batchEnded.trigger(totals)
}

/** Goes on with the clips that were still waiting when the page was closed, or when the player left. */
async function resume() {
  const kept = readStoredJson(placeOfPlayer())
  if (queued.size > 0 || !Array.isArray(kept)) return
  forgetStored(placeOfPlayer())
  const isSamePlayer = watchPlayer()
  await getBridge()?.media.scan() // it may not know its clips yet
  if (!isSamePlayer()) return
  for (const { clips, style } of kept as Batch[]) {
    const left = clips.filter(({ clipId }) => !useStyleApplyJobs().jobs.has(clipId))
    if (left.length > 0) void startBatch(left, style)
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
