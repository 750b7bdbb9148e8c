import { clipHandlesFor } from '../../../shared/game-events/catalogue.ts'
import {
  armedTriggersFor,
  multikillLeastKills,
  setArmedTriggers,
  setMultikillKillCount,
  triggerOptionsFor,
  type EventsPause,
  type TriggerOption,
} from '../../../shared/game-events/triggers.ts'
import { freeBytesOf } from '../../files/free-bytes.ts'
import type { GepListeners, GepService } from '../events/game-event-service.ts'
import { detectionLeadMs, knownAfterMs } from '../events/offsets.ts'
import type { PackageVersions } from '../events/package-versions.ts'
import type { GepSessionRecord } from '../events/session-tracker.ts'
import { createGepStatusFeed, fetchGepStatusIndex, gepSupportStatus } from '../events/status-feed.ts'
import { createDiskBudget, type HeldClip } from './disk-budget.ts'
import { gepSessionLogLine, gepSessionSummary, type GepSessionSummary } from './session-report.ts'
import { createGepSessionStats } from './session-stats.ts'
import { createAutoCaptureEngine, type CutDecision, type IgnoreReason, type RoundReport } from './trigger-engine.ts'

/** Read anew at every use. */
interface AutoClipSettings {
  get(name: 'autoClipEnabled'): boolean
  get(name: 'autoClipTriggers'): Readonly<Record<string, string[]>> | undefined
  get(name: 'autoClipKillCounts'): Readonly<Record<string, number>> | undefined
  get(name: 'autoClipsPerSession' | 'autoClipCooldownSec'): number
}

interface AutoClipsOptions {
  settings: AutoClipSettings
  /** Undefined while no game events come. */
  gameEvents(): GepService | undefined
  versions: PackageVersions
  /** Where the platform publishes which games' events work at the moment. */
  statusAddress: string
  clipsFolder(): string
  /** As far back as the armed replay buffer reaches; 0 without one. */
  maxClipSec(): number
  /** A stream recording marks the same moments, or captures are locked. */
  isPaused(): boolean
  /** True when a clip was cut. `book` must be called with it once it is in the library. */
  capture(decision: CutDecision, book: (clip: HeldClip) => Promise<void>): Promise<boolean>
  /** The player practises, so that no automatic clips are made. Called once a session. */
  onFreePlay(owGameId: string): void
  /** A text that changes whenever the player edits, titles or uploads the clip; undefined once the clip is gone. */
  playersWorkOn(clip: HeldClip): string | undefined
  removeClip(clip: HeldClip): Promise<void>
  reportSession(session: GepSessionSummary): void
}

/** Clips that cut themselves when something happens in the game. */
export interface AutoClips extends Required<GepListeners> {
  /** How many kills make a multi-kill. */
  leastKills(owGameId: string): number
  refreshStatus(): Promise<void>
  view(): readonly TriggerOption[]
  withTriggers: typeof setArmedTriggers
  withKillCount: typeof setMultikillKillCount
  /** To be called before the replay buffer stops: cuts at once the clips that still wait for play to calm. */
  cutPending(): void
  stop(): void
}

const ignoredTexts: Readonly<Record<IgnoreReason, string>> = {
  disabled: 'auto-capture is off',
  paused: 'auto-capture is paused while OBS records a VOD',
  'free-play': 'the game is in a practice or free-play mode',
  'nothing-armed': 'nothing is armed for this game',
}

const roundText = ({ kills, shown, missed = 'unknown' }: RoundReport) =>
  `round of ${kills} kills, ${shown > 0 ? `${shown} in a clip` : `no clip — ${missed}`}`

const log = (owGameId: string, text: string) => console.log(`[auto-capture] ${owGameId}: ${text}`)

export function createAutoClips(options: AutoClipsOptions): AutoClips {
  const { settings, gameEvents, versions, capture } = options
  const stats = createGepSessionStats()
  const status = createGepStatusFeed({ fetchIndex: () => fetchGepStatusIndex(options.statusAddress) })
  const budget = createDiskBudget({
    maxPerSession: () => settings.get('autoClipsPerSession'),
    freeBytes: () => freeBytesOf(options.clipsFolder()),
    sessionId: () => gameEvents()?.currentSession()?.id,
    playersWorkOn: options.playersWorkOn,
    remove: options.removeClip,
  })
  const armedTriggers = (owGameId: string) =>
    armedTriggersFor(owGameId, settings.get('autoClipTriggers'), settings.get('autoClipKillCounts'))

  const leastKills = (owGameId: string) => multikillLeastKills(owGameId, settings.get('autoClipKillCounts'))

  const engine = createAutoCaptureEngine<HeldClip | undefined>({
    isEnabled: () => settings.get('autoClipEnabled'),
    isPaused: options.isPaused,
    isFreePlay: (owGameId) => gameEvents()?.isFreePlay(owGameId) === true,
    armedTriggers,
    multikillKills: leastKills,
    handles: clipHandlesFor,
    knownAfterMs,
    maxClipSec: options.maxClipSec,
    cooldownSec: () => settings.get('autoClipCooldownSec'),
    admit({ score }) {
      const answer = budget.admit(score)
      return answer.admitted ? { admitted: true, ticket: answer.evict } : answer
    },
    capture: (decision, evicted) => void cut(decision, evicted),
    onRefused(owGameId, reason) {
      stats.refused(owGameId, reason)
      log(owGameId, `no clip — ${reason}`)
    },
    onRound(owGameId, report) {
      stats.round(owGameId, report)
      log(owGameId, roundText(report))
    },
    onIgnored(owGameId, reason) {
      if (!stats.ignored(owGameId, reason)) return
      log(owGameId, `moments arriving but ignored — ${ignoredTexts[reason]}`)
      if (reason === 'free-play' && armedTriggers(owGameId).size > 0) options.onFreePlay(owGameId)
    },
  })

  async function cut(decision: CutDecision, evicted: HeldClip | undefined) {
    const finish = stats.startCut(decision.owGameId)
    let wasCut = false
    try {
      wasCut = await capture(decision, (clip) => budget.recorded(clip, evicted))
    } catch (error) {
      console.warn('[auto-capture] the cut threw', error)
    }
    if (!wasCut) engine.captureAbandoned(decision)
    finish(wasCut)
  }

  const pausedFor = (owGameId: string, gepVersion = versions.packageVersion('gep')): EventsPause | undefined =>
    gepSupportStatus(owGameId, status.entryFor(owGameId), { gepVersion, supported: gameEvents()?.supportedGameIds() })

  async function summarise(session: GepSessionRecord) {
    const autoClipEnabled = settings.get('autoClipEnabled')
    const settled = await stats.settle(session.owGameId)
    await status.refresh()
    const paused = pausedFor(session.owGameId, session.gepVersion)?.reasons
    const summary = gepSessionSummary(session, settled, { autoClipEnabled, paused })
    console.log(gepSessionLogLine(summary))
    options.reportSession(summary)
  }

  return {
    leastKills,
    // An event arrives a little after what it tells about.
    onMoment: (owGameId, moment) =>
      engine.moment(owGameId, { ...moment, atMs: moment.atMs - detectionLeadMs(owGameId) }),
    onRoundOver: engine.roundOver,
    onGameExit: engine.gameExit,
    onSessionSummary: (session) => void summarise(session),

    refreshStatus: status.refresh,
    view: () =>
      triggerOptionsFor({
        triggers: settings.get('autoClipTriggers'),
        killCounts: settings.get('autoClipKillCounts'),
        supported: gameEvents()?.supportedGameIds(),
        pausedFor: (owGameId) => pausedFor(owGameId),
      }),
    withTriggers: setArmedTriggers,
    withKillCount: setMultikillKillCount,
    cutPending: engine.decidePending,
    stop: engine.stop,
  }
}
