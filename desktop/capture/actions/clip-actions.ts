import { clipScore, type MomentContext, type ScoringMoment } from '../../../shared/moments.ts'
import type { HeldClip } from '../auto-clips/disk-budget.ts'
import type { BannerQuery } from '../overlay/banner-query.ts'
import { captureFailureTexts, type RecordedClip } from '../recorder/capture-result.ts'
import type { RecorderService } from '../recorder/recorder-service.ts'
import type { CaptureTrigger, StartReport } from './action-report.ts'

/** What the library gets to know of a new recording. */
export interface ClipToTakeIn {
  stagedPath: string
  replayDurationMs?: number
  startTimeEpochMs?: number
  requestedAtMs: number
  targetSec: number
  origin: 'auto' | 'manual'
  event?: string
  isolatedMicArmed: boolean
}

interface TakenInClip {
  /** False while the file still waits in the staging folder. */
  ok: boolean
  finalPath: string
  basename: string
  finalDurationSec: number
  manifest?: { moments: readonly ScoringMoment[] }
}

/** Work on clips that the library shows as going on. */
interface ClipJobs {
  run<T>(stage: 'capturing', about: object, task: (jobId: string) => Promise<T>): Promise<T>
  /** Does nothing while another such task runs. */
  runExclusive<T>(task: () => Promise<T>): Promise<T | undefined>
  readonly isExclusiveBusy: boolean
}

/** A clip that the game's own events ask for. */
interface AutomaticCut {
  moments: readonly { context?: MomentContext; mode?: string }[]
  /** For the banner. */
  reason: string
  /** For the title. */
  event: string
  pastDurationSec: number
  kills?: { shown: number; inRound?: number; spanSec: number }
}

export interface ClipActionsOptions {
  recorder: () => RecorderService | undefined
  jobs: ClipJobs
  /** `jobId` is the library's entry for this clip, until it is whole. */
  takeIn(clip: ClipToTakeIn, jobId: string): Promise<TakenInClip>
  /** Shows a banner, when the player wants banners. */
  tell(banner: BannerQuery): void
  notify(text: string): void
  startReport: StartReport
  reportFailure(reason: string, detail: string | undefined): void
}

export interface ClipActions {
  /** Saves what has just happened. A second request meanwhile is passed over. */
  takeClip(trigger?: CaptureTrigger): Promise<void>
  /** True when a clip was cut; `book` hears of it once it is in the library. */
  takeAutomaticClip(cut: AutomaticCut, book: (clip: HeldClip) => Promise<void>): Promise<boolean>
}

const SAVED = 'Clip saved to your library.'
const SAVED_LATER = "Clip captured — it'll be added to your library next time you open Kestova."
const FAILED = "Couldn't save your clip."

const detailOf = (error: unknown) => (error instanceof Error ? (error.stack ?? error.message) : String(error))

export function createClipActions(options: ClipActionsOptions): ClipActions {
  const { jobs, takeIn, tell, notify, startReport, reportFailure } = options

  /** Hands the recorder's file on. A clip that was cut counts as saved, whatever happens to it here. */
  async function keep(clip: RecordedClip, about: Omit<ClipToTakeIn, 'stagedPath'>, jobId: string, failure: string) {
    const { filePath, durationMs, startTimeEpochMs } = clip
    try {
      const given = {
        ...about,
        stagedPath: filePath,
        ...(durationMs !== undefined && { replayDurationMs: durationMs }),
        ...(startTimeEpochMs !== undefined && { startTimeEpochMs }),
      }
      return await takeIn(given, jobId)
    } catch (error) {
      console.warn(failure, error)
      return undefined
    }
  }

  async function takeClip(trigger?: CaptureTrigger) {
    if (jobs.isExclusiveBusy) return
    const report = startReport('clip_hotkey', trigger)
    const recorder = options.recorder()
    const blocked = recorder ? recorder.blockedReason() : 'recorder-unavailable'
    if (!recorder || blocked) {
      const reason = blocked ?? 'recorder-unavailable'
      reportFailure(reason, recorder ? 'blocked before the cut was issued' : 'no recorder controller')
      report.failed(reason)
      notify(captureFailureTexts[reason])
      return
    }

    async function cut(from: RecorderService, jobId: string) {
      const about = {
        requestedAtMs: Date.now(),
        targetSec: from.armedClipLengthSeconds(),
        origin: 'manual',
        isolatedMicArmed: from.armedWithIsolatedMic(),
      } as const
      const result = await from.captureClip(undefined, () => tell({ mode: 'clip-taken' }))
      if (!result.ok) {
        const { reason, detail } = result
        reportFailure(reason, detail)
        report.failed(reason)
        tell({ mode: 'clip-error' })
        notify(captureFailureTexts[reason])
        return
      }
      const taken = await keep(result.clip, about, jobId, '[recorder] clip saved but a post-save step failed')
      report.saved({ durationSec: taken?.finalDurationSec ?? about.targetSec })
      notify(taken?.ok ? SAVED : SAVED_LATER)
    }

    try {
      await jobs.runExclusive(() => jobs.run('capturing', {}, (jobId) => cut(recorder, jobId)))
    } catch (error) {
      console.error('[recorder] clip flow failed', error)
      reportFailure('clip-flow-threw', detailOf(error))
      report.failed('clip-flow-threw')
      tell({ mode: 'clip-error' })
      notify(FAILED)
    }
  }

  async function takeAutomaticClip(decision: AutomaticCut, book: (clip: HeldClip) => Promise<void>) {
    const { event, reason: label, pastDurationSec, moments, kills } = decision
    const recorder = options.recorder()
    const blocked = recorder?.blockedReason()
    if (!recorder || blocked) {
      console.log('[auto-capture] skipped —', blocked ?? 'no recorder')
      return false
    }

    async function cut(from: RecorderService, jobId: string) {
      const report = startReport('auto_capture')
      const about = {
        requestedAtMs: Date.now(),
        targetSec: pastDurationSec,
        origin: 'auto',
        event,
        isolatedMicArmed: from.armedWithIsolatedMic(),
      } as const
      const onIssued = () => tell({ mode: 'auto-clip', reason: label })
      const result = await from.captureClip(Math.round(pastDurationSec * 1000), onIssued).catch((error: unknown) => {
        console.warn('[auto-capture] the cut threw', error)
        report.failed('clip-flow-threw')
        return undefined
      })
      if (!result?.ok) {
        if (result) {
          reportFailure(result.reason, 'auto-capture')
          report.failed(result.reason)
        }
        return false
      }
      const taken = await keep(result.clip, about, jobId, '[auto-capture] a post-save step failed')
      if (taken?.ok) {
        const { basename, finalPath: path, manifest } = taken
        const score = clipScore(manifest?.moments ?? [])
        await book({ basename, path, score, capturedAtMs: about.requestedAtMs }).catch((error: unknown) =>
          console.warn('[auto-capture] a post-save step failed', error),
        )
      }
      const mode = moments.map((moment) => moment.mode ?? moment.context?.['gameMode']).find(Boolean)
      report.saved({
        durationSec: taken?.finalDurationSec ?? pastDurationSec,
        trigger: label,
        ...(mode !== undefined && { mode }),
        ...(kills && { killsShown: kills.shown, killSpanSec: kills.spanSec }),
        ...(kills?.inRound !== undefined && { killsInRound: kills.inRound }),
      })
      return true
    }

    const wasCut = await jobs.runExclusive(() => jobs.run('capturing', {}, (jobId) => cut(recorder, jobId)))
    return wasCut ?? false
  }

  return { takeClip, takeAutomaticClip }
}
