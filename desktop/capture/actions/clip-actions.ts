import { existsSync } from 'node:fs'
import { clipScore, type MomentContext, type ScoringMoment } from '../../../shared/moments.ts'
import type { HeldClip } from '../auto-clips/disk-budget.ts'
import type { BannerQuery } from '../overlay/banner-query.ts'
import type { BlockedReason, CaptureResult, RecordedClip } from '../recorder/capture-result.ts'
import type { RecorderService } from '../recorder/recorder-service.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { ActionReport, CaptureTrigger, StartReport } from './action-report.ts'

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

type TakeIn = (clip: ClipToTakeIn) => Promise<TakenInClip>

/** Work that the library shows as a clip in progress. */
interface ClipJobs {
  run<T>(stage: 'capturing', about: object, task: (jobId: string) => Promise<T>): Promise<T>
  /** Does nothing while another such task runs. */
  runExclusive<T>(task: () => Promise<T>): Promise<T | undefined>
}

/** A clip that the game's own events ask for. */
interface AutomaticCut {
  moments: readonly { context?: MomentContext; mode?: string }[]
  /** For the banner. */
  reason: string
  /** For the title. */
  event: string
  pastDurationSec: number
  endedAgoSec: number
  kills?: { shown: number; inRound?: number; spanSec: number }
}

export interface ClipActionsOptions {
  recorder: () => RecorderService | undefined
  jobs: ClipJobs
  /**
   * Notes what is being played, because the game may have ended before the clip is a file. `jobId` is the library's
   * entry for this clip, until it is whole. `onKept` hears when the file is in its place, long before it is listed.
   */
  startIntake(jobId: string, onKept?: () => void): TakeIn
  /** Whether another clip would not fit on the disk. */
  isDiskFull(): boolean
  /** Shows a banner, when the player wants banners. */
  tell(banner: BannerQuery): void
  notify(text: string): void
  texts: () => Pick<SystemTexts, 'clip' | 'clipProblems'>
  startReport: StartReport
  reportFailure(reason: string, detail: string | undefined): void
}

export interface ClipActions {
  /** Saves what has just happened, or tells the player why it cannot. */
  takeClip(trigger?: CaptureTrigger): Promise<void>
  /** True when a clip was cut; `book` hears of it once it is in the library. */
  takeAutomaticClip(cut: AutomaticCut, book: BookClip): Promise<boolean>
}

type BookClip = (clip: HeldClip) => Promise<void>

function reportOf({ moments, reason, kills }: AutomaticCut) {
  const mode = moments.map((moment) => moment.mode ?? moment.context?.['gameMode']).find(Boolean)
  return {
    trigger: reason,
    ...(mode !== undefined && { mode }),
    ...(kills && { killsShown: kills.shown, killSpanSec: kills.spanSec }),
    ...(kills?.inRound !== undefined && { killsInRound: kills.inRound }),
  }
}

const detailOf = (error: unknown) => (error instanceof Error ? (error.stack ?? error.message) : String(error))

const LOST = 'the recorded file is gone'
/** Presses that follow each other within this time mean the same clip. */
const DOUBLE_PRESS_MS = 1_000

/**
 * Hands the recorder's file to the library. A failure is only logged: the file is there, so the clip counts as saved.
 */
async function keep(clip: RecordedClip, about: Omit<ClipToTakeIn, 'stagedPath'>, takeIn: TakeIn, warning: string) {
  const { filePath, durationMs, startTimeEpochMs } = clip
  try {
    return await takeIn({
      ...about,
      stagedPath: filePath,
      ...(durationMs !== undefined && { replayDurationMs: durationMs }),
      ...(startTimeEpochMs !== undefined && { startTimeEpochMs }),
    })
  } catch (error) {
    console.warn(warning, error)
    return undefined
  }
}

const isLost = ({ filePath }: RecordedClip, taken: TakenInClip | undefined) => !taken?.ok && !existsSync(filePath)

/**
 * The player may move the recorder's folder away before the clip has left it. The buffer still holds the same seconds
 * then, so they are cut once more.
 */
async function keepOrCutAgain(
  first: RecordedClip,
  keepOne: (clip: RecordedClip) => Promise<TakenInClip | undefined>,
  cutAgain: () => Promise<CaptureResult>,
) {
  const taken = await keepOne(first)
  if (!isLost(first, taken)) return taken
  const again = await cutAgain()
  if (!again.ok) return LOST
  const takenAgain = await keepOne(again.clip)
  return isLost(again.clip, takenAgain) ? LOST : takenAgain
}

export function createClipActions(options: ClipActionsOptions): ClipActions {
  const { jobs, startIntake, tell, notify, texts, startReport, reportFailure } = options

  let pressedAtMs = -Infinity
  /** The player was told to wait for the present clip, and may ask for the next one as soon as it is saved. */
  let isWaiting = false

  function tellFailure(text: string) {
    tell({ mode: 'clip-error' })
    notify(options.isDiskFull() ? texts().clip.diskFull : text)
  }

  function refuse(recorder: RecorderService | undefined, reason: BlockedReason, report: ActionReport) {
    report.failed(reason)
    if (reason === 'buffer-disarmed' && recorder?.isStarting()) {
      notify(texts().clipProblems['just-starting'])
      return
    }
    reportFailure(reason, recorder ? 'blocked before the cut was issued' : 'no recorder controller')
    notify(texts().clipProblems[reason])
  }

  async function cutForPlayer(recorder: RecorderService, jobId: string, report: ActionReport) {
    const about = {
      requestedAtMs: Date.now(),
      targetSec: recorder.armedClipLengthSeconds(),
      origin: 'manual',
      isolatedMicArmed: recorder.armedWithIsolatedMic(),
    } as const
    let isKept = false
    const takeIn = startIntake(jobId, () => {
      isKept = true
      notify(texts().clip.saved)
    })
    // Two quick presses mean one clip. An automatic one is another, whatever the player saves meanwhile.
    const result = await jobs.runExclusive(() => recorder.captureClip())
    if (!result) {
      notify(texts().clip.busy)
      isWaiting = true
      return
    }
    if (isWaiting) pressedAtMs = -Infinity
    isWaiting = false
    if (!result.ok) {
      const { reason, detail } = result
      reportFailure(reason, detail)
      report.failed(reason)
      tellFailure(texts().clipProblems[reason])
      return
    }
    tell({ mode: 'clip-taken' })
    const taken = await keepOrCutAgain(
      result.clip,
      (clip) => keep(clip, about, takeIn, '[recorder] clip saved but a post-save step failed'),
      () => recorder.captureClip(),
    )
    if (taken === LOST) throw new Error(LOST)
    report.saved({ durationSec: taken?.finalDurationSec ?? about.targetSec })
    if (!isKept) notify(texts().clip.savedLater)
  }

  async function takeClip(trigger?: CaptureTrigger) {
    const nowMs = performance.now()
    const isRepeated = nowMs - pressedAtMs < DOUBLE_PRESS_MS
    pressedAtMs = nowMs
    if (isRepeated) {
      console.log('[recorder] asked twice for the same clip')
      return
    }
    const report = startReport('clip_hotkey', trigger)
    const recorder = options.recorder()
    const blocked = recorder ? recorder.blockedReason() : 'recorder-unavailable'
    if (!recorder || blocked) {
      refuse(recorder, blocked ?? 'recorder-unavailable', report)
      return
    }
    try {
      await jobs.run('capturing', {}, (jobId) => cutForPlayer(recorder, jobId, report))
    } catch (error) {
      console.error('[recorder] clip flow failed', error)
      reportFailure('clip-flow-threw', detailOf(error))
      report.failed('clip-flow-threw')
      tellFailure(texts().clip.failed)
    }
  }

  async function cutForGame(recorder: RecorderService, jobId: string, asked: AutomaticCut, book: BookClip) {
    const { event, reason: label, pastDurationSec, endedAgoSec } = asked
    const report = startReport('auto_capture')
    const about = {
      requestedAtMs: Date.now(),
      targetSec: pastDurationSec,
      origin: 'auto',
      event,
      isolatedMicArmed: recorder.armedWithIsolatedMic(),
    } as const
    const takeIn = startIntake(jobId)
    const times = { pastDurationMs: Math.round(pastDurationSec * 1000), endedAgoMs: Math.round(endedAgoSec * 1000) }
    const cut = () => recorder.captureClip(times)
    const result = await cut().catch((error: unknown) => {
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
    tell({ mode: 'auto-clip', reason: label })
    const taken = await keepOrCutAgain(
      result.clip,
      (clip) => keep(clip, about, takeIn, '[auto-capture] a post-save step failed'),
      cut,
    )
    if (taken === LOST) {
      reportFailure('clip-flow-threw', LOST)
      report.failed('clip-flow-threw')
      return false
    }
    if (taken?.ok) {
      const { basename, finalPath: path, manifest } = taken
      const score = clipScore(manifest?.moments ?? [])
      await book({ basename, path, score, capturedAtMs: about.requestedAtMs }).catch((error: unknown) =>
        console.warn('[auto-capture] a post-save step failed', error),
      )
    }
    report.saved({ durationSec: taken?.finalDurationSec ?? pastDurationSec, ...reportOf(asked) })
    return true
  }

  async function takeAutomaticClip(asked: AutomaticCut, book: BookClip) {
    const recorder = options.recorder()
    const blocked = recorder?.blockedReason()
    if (!recorder || blocked) {
      console.log('[auto-capture] skipped —', blocked ?? 'no recorder')
      return false
    }
    return jobs.run('capturing', {}, (jobId) => cutForGame(recorder, jobId, asked, book))
  }

  return { takeClip, takeAutomaticClip }
}
