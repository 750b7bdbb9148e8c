import { createEventHook } from '@vueuse/core'
import { computed, reactive, readonly, ref } from 'vue'
import type {
  ApplyStatus,
  CaptionsSkipped,
  CompositeProblem,
  SoundsSkipped,
  StyleRequest,
} from '../../../../shared/bridge/overlays.ts'
import { productEvents } from '../../../core/analytics/product-events.ts'
import { getBridge } from '../../../core/build.ts'
import { isInUse } from '../../../core/screen/in-use.ts'
import { useGuestGate } from '../../../core/session/guest-gate.ts'
import { onSessionEnd } from '../../../core/session/teardown.ts'
import { estimateStagingProgress, rememberRenderRate, type StagingFigures } from './estimate.ts'
import { saveStyledClip, type StyledCloudCopy } from './styled-cloud-copy.ts'

/** A clip that is being dressed in a template, or just was. */
export interface StyleApplyJob {
  readonly clipId: string
  clipName: string
  /** The service makes the films, then the program lays them over the clip. */
  phase: 'rendering' | 'compositing' | 'done' | 'failed'
  staged: number
  expected: number
  lost: number
  startedAt: number | null
  renderSec: number | null
  /** The styled clip, once it is there. */
  output: string
  /** Films that it had to do without. */
  lostInOutput: number
  failure: CompositeProblem | 'all-lost' | null
  cloud: StyledCloudCopy
  /** Part of a batch, so that no dialog opens by itself. */
  readonly quiet: boolean
  captionsSkipped?: CaptionsSkipped
}

interface TrackOptions {
  quiet?: boolean
  /** Told once whether the clip was styled. */
  onSettled?: (styled: boolean) => void
}

export type ApplyStart = { state: 'started'; soundsSkipped?: SoundsSkipped } | { state: 'signed-out' | 'failed' }

const STATUS_POLL_MS = 2000
/** Asking the service costs more than looking at what is there. */
const SETTLE_EVERY_TICKS = 15
const CLOCK_MS = 1000
const COMPOSITING_FRACTION = 0.95

interface Poll {
  ticks: number
  checking: boolean
  timer: ReturnType<typeof setInterval>
}

const jobs = reactive(new Map<string, StyleApplyJob>())
const polls = new Map<string, Poll>()
const outcomes = new Map<string, (styled: boolean) => void>()
const openClipId = ref<string | null>(null)
const lastName = ref('')
const now = ref(Date.now())
let clock: ReturnType<typeof setInterval> | undefined

const ended = createEventHook<{ job: StyleApplyJob; isOpen: boolean }>()
const cloudSettled = createEventHook<StyleApplyJob>()

const isCurrent = (job: StyleApplyJob) => jobs.get(job.clipId) === job
const isOver = ({ phase }: StyleApplyJob) => phase === 'done' || phase === 'failed'

const figuresOf = ({ staged, lost, expected, startedAt, renderSec }: StyleApplyJob): StagingFigures => ({
  staged,
  lost,
  expected,
  elapsedSec: startedAt === null ? undefined : Math.max(0, (now.value - startedAt) / 1000),
  renderSec: renderSec ?? undefined,
})

function stopPolling(clipId: string) {
  clearInterval(polls.get(clipId)?.timer)
  polls.delete(clipId)
  if (polls.size > 0) return
  clearInterval(clock)
  clock = undefined
}

function startPolling(job: StyleApplyJob) {
  const poll: Poll = {
    ticks: 0,
    checking: false,
    timer: setInterval(() => void check(job, ++poll.ticks % SETTLE_EVERY_TICKS === 0), STATUS_POLL_MS),
  }
  polls.set(job.clipId, poll)
  now.value = Date.now()
  clock ??= setInterval(() => {
    now.value = Date.now()
  }, CLOCK_MS)
}

function takeOutcome(clipId: string) {
  const tell = outcomes.get(clipId)
  outcomes.delete(clipId)
  return tell
}
const settle = (clipId: string, styled: boolean) => takeOutcome(clipId)?.(styled)

function forget(clipId: string) {
  const wasDone = jobs.get(clipId)?.phase === 'done'
  stopPolling(clipId)
  jobs.delete(clipId)
  settle(clipId, wasDone)
}

function end(job: StyleApplyJob) {
  stopPolling(job.clipId)
  // Its notice tells of it, too.
  if (openClipId.value === null && !job.quiet && !isInUse()) openClipId.value = job.clipId
  const isOpen = openClipId.value === job.clipId
  if (job.quiet && !isOpen) jobs.delete(job.clipId)
  void ended.trigger({ job, isOpen })
}

function fail(job: StyleApplyJob, failure: NonNullable<StyleApplyJob['failure']>) {
  job.failure = failure
  job.phase = 'failed'
  end(job)
  settle(job.clipId, false)
}

/** Checks how far the films are. When all have arrived or failed, the clip is put together. */
async function check(job: StyleApplyJob, asksService: boolean) {
  const { clipId } = job
  const overlays = getBridge()?.overlays
  const poll = polls.get(clipId)
  if (!overlays || !poll || poll.checking) return
  poll.checking = true
  try {
    const status = await (asksService ? overlays.settleApply(clipId) : overlays.applyStatus(clipId))
    if (!isCurrent(job) || job.phase !== 'rendering') return
    const { staged, expected, lost, captions, facecam, sounds } = status
    if (expected === null) {
      forget(clipId)
      return
    }
    Object.assign(job, { staged, expected, lost })
    if (staged + lost < expected) return
    // A template may do nothing but change the frame: then no film was ever asked for.
    if (staged > 0 || expected === 0 || captions || facecam || sounds) {
      await composite(job)
      return
    }
    await overlays.discard(clipId)
    if (isCurrent(job)) fail(job, 'all-lost')
  } catch (error) {
    console.warn('[stylepacks] could not check on the apply', error)
  } finally {
    poll.checking = false
  }
}

async function composite(job: StyleApplyJob) {
  const { clipId } = job
  const overlays = getBridge()?.overlays
  if (!overlays) return
  stopPolling(clipId)
  rememberRenderRate(figuresOf(job))
  job.phase = 'compositing'
  const result = await overlays.composite(clipId).catch(() => ({ ok: false, reason: 'render-failed' }) as const)
  if (!isCurrent(job)) return
  if (!result.ok) {
    if (result.reason === 'no-clip') forget(clipId) // the player has deleted it meanwhile
    else fail(job, result.reason)
    return
  }
  const { output, captionsSkipped } = result
  Object.assign(job, { output, lostInOutput: job.lost, phase: 'done', ...(captionsSkipped && { captionsSkipped }) })
  productEvents.desktopVideoRendered()
  end(job)
  const tellOutcome = takeOutcome(clipId) // another template may come for the clip during the upload
  await saveStyledClip(result.clipId, (state) => {
    job.cloud = state
    if (state !== 'uploading') void cloudSettled.trigger(job)
  })
  tellOutcome?.(true)
}

/** Follows a template that the program is laying over a clip already. */
function track(
  clipId: string,
  clipName: string,
  status: Pick<ApplyStatus, 'staged' | 'expected' | 'lost' | 'startedAt' | 'renderSec'>,
  asksService: boolean,
  { quiet = false, onSettled }: TrackOptions = {},
) {
  const { staged, expected, lost, startedAt, renderSec } = status
  if (expected === null) {
    onSettled?.(false)
    return
  }
  forget(clipId)
  if (onSettled) outcomes.set(clipId, onSettled)
  const figures = { staged, expected, lost, startedAt, renderSec }
  const outcome = { output: '', lostInOutput: 0, failure: null, cloud: 'pending' } as const
  jobs.set(clipId, { clipId, clipName, quiet, phase: 'rendering', ...figures, ...outcome })
  const job = jobs.get(clipId)
  if (!job) return
  startPolling(job)
  void check(job, asksService)
}

async function startApply(clipName: string, style: StyleRequest, options: TrackOptions = {}): Promise<ApplyStart> {
  const overlays = getBridge()?.overlays
  if (!overlays) return { state: 'failed' }
  const { clipId } = style
  const applied = await overlays.applyStylePack(style).catch(() => ({ ok: false, reason: 'enqueue-failed' }) as const)
  if (!applied.ok) {
    if (applied.reason !== 'not-signed-in') return { state: 'failed' }
    useGuestGate().requireAccount('style_packs')
    return { state: 'signed-out' }
  }
  await trackStarted(clipId, clipName, applied.expected, options)
  return { state: 'started', ...(applied.soundsSkipped && { soundsSkipped: applied.soundsSkipped }) }
}

/** Follows a template that was just laid over a clip, even where its first status cannot be read. */
async function trackStarted(clipId: string, clipName: string, expected: number, options: TrackOptions = {}) {
  const status = await getBridge()
    ?.overlays.applyStatus(clipId)
    .catch(() => undefined)
  const unknown = { staged: 0, expected, lost: 0, startedAt: Date.now(), renderSec: null }
  track(clipId, clipName, status && status.expected !== null ? status : unknown, false, options)
}

/** Goes on with what the program was doing when the page was closed, or crashed. */
async function resume(optionsFor: (clipId: string) => TrackOptions = () => ({})) {
  const unfinished = await getBridge()
    ?.overlays.unfinished()
    .catch(() => [])
  for (const { clipId, clipName, status } of unfinished ?? [])
    if (!jobs.has(clipId)) track(clipId, clipName, status, true, optionsFor(clipId))
}

function open(clipId: string, clipName: string) {
  const job = jobs.get(clipId)
  if (!job && !useGuestGate().requireAccount('style_packs')) return
  if (job) job.clipName = clipName
  lastName.value = clipName
  openClipId.value = clipId
}

/** Finished clips are shown one after another. */
function close() {
  const closed = openClipId.value === null ? undefined : jobs.get(openClipId.value)
  openClipId.value = null
  if (closed && isOver(closed)) forget(closed.clipId)
  openClipId.value = [...jobs.values()].find(isOver)?.clipId ?? null
}

async function startOver(clipId: string) {
  forget(clipId)
  await getBridge()?.overlays.discard(clipId)
}

function estimateFor(job: StyleApplyJob): { fraction: number; remainingSec?: number } {
  if (job.phase === 'rendering') return estimateStagingProgress(figuresOf(job))
  return { fraction: job.phase === 'compositing' ? COMPOSITING_FRACTION : 1 }
}

onSessionEnd('style applies', () => {
  openClipId.value = null
  for (const clipId of jobs.keys()) forget(clipId)
})

const service = {
  jobs: readonly(jobs) as ReadonlyMap<string, Readonly<StyleApplyJob>>,
  openClipId: readonly(openClipId),
  openClipName: computed(() => jobs.get(openClipId.value ?? '')?.clipName ?? lastName.value),
  /** Those whose dialog is closed. */
  background: computed(() => [...jobs.values()].filter(({ clipId }) => clipId !== openClipId.value)),
  estimateFor,
  open,
  close,
  track,
  trackStarted,
  startApply,
  startOver,
  resume,
  onEnded: ended.on,
  onCloudSettled: cloudSettled.on,
}

/** The clips that are being dressed in templates, one job a clip, wherever the player is in the program. */
export const useStyleApplyJobs = () => service
