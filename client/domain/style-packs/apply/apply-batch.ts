import { createEventHook, promiseTimeout } from '@vueuse/core'
import { reactive } from 'vue'
import type { SoundsSkipped, StyleRequest } from '../../../../shared/bridge/overlays.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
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

const BATCH_WORKERS = 2
/** The service takes only so many requests at once. */
const BATCH_START_SPACING_MS = 2200

/** Clips of a batch that have not begun. */
const queued = reactive(new Set<string>())
const clipStarted = createEventHook()
const batchEnded = createEventHook<StyleBatchTotals>()
let lastStart: Promise<unknown> = Promise.resolve()

/** Starts follow one another at a distance, those of other batches included. */
function inTurn(start: () => Promise<ApplyStart>): Promise<ApplyStart> {
  const turn = lastStart.then(start)
  lastStart = turn.catch(() => {}).then(() => promiseTimeout(BATCH_START_SPACING_MS))
  return turn
}

async function startBatch(clips: readonly StyledClip[], style: Omit<StyleRequest, 'clipId'>): Promise<void> {
  if (!useGuestGate().requireAccount('style_packs')) return
  const { jobs, startApply } = useStyleApplyJobs()
  const waiting = [...clips]
  const totals: StyleBatchTotals = { total: clips.length, styled: 0, failed: 0 }
  let isSignedOut = false
  for (const { clipId } of clips) queued.add(clipId)

  async function styleOne({ clipId, clipName }: StyledClip): Promise<boolean> {
    if (jobs.has(clipId)) return false
    let settle: (styled: boolean) => void
    const outcome = new Promise<boolean>((resolve) => {
      settle = resolve
    })
    const start = await inTurn(async () =>
      isSignedOut
        ? { state: 'signed-out' }
        : startApply(clipName, { ...style, clipId }, { quiet: true, onSettled: (styled) => settle(styled) }),
    )
    queued.delete(clipId)
    if (start.state === 'signed-out') isSignedOut = true
    if (start.state !== 'started') return false
    if (start.soundsSkipped) totals.soundsSkipped ??= start.soundsSkipped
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
  if (isSignedOut) totals.failed = totals.total - totals.styled
  for (const { clipId } of clips) queued.delete(clipId)
  void batchEnded.trigger(totals)
}

const batches = {
  startBatch,
  queued: queued as ReadonlySet<string>,
  isStyling: (clipId: string) => queued.has(clipId) || useStyleApplyJobs().jobs.has(clipId),
  onClipStarted: clipStarted.on,
  onEnded: batchEnded.on,
}

/** Many clips dressed in one template, two at a time. */
export const useStyleBatches = () => batches
