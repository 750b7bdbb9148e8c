import { withStreaks } from '../../../shared/game-events/kill-streaks.ts'
import type { ClipHandles } from '../../../shared/game-events/title-records.ts'
import type { MomentCategory } from '../../../shared/moments.ts'
import {
  hasAceCut,
  headlineOf,
  killsOfRound,
  kindsOf,
  leadOf,
  roundKills,
  scoreOf,
  withEarlierKills,
  withWholeFight,
  type CutMoment,
  type Kinds,
  type RoundCut,
  type RoundLedger,
} from './cut-rules.ts'

const MULTIKILL_KILLS = 3
const MAX_KEPT_KILLS = 16
/** How long a multi-kill may wait for one more kill. */
const MAX_HOLD_MS = 20_000
/** A clip is cut while the replay buffer still reaches its first moment by so much. */
const CUT_BEFORE_LOST_MS = 2_000
/** Rounds with fewer kills aren't reported. */
const LEAST_REPORTED_KILLS = 3

/** A clip that is to be cut. */
export interface CutDecision {
  owGameId: string
  triggers: readonly MomentCategory[]
  moments: readonly CutMoment[]
  lead: CutMoment
  /** For the banner in the game. */
  reason: string
  /** For the clip's title. */
  event: string
  score: number
  startMs: number
  endMs: number
  /** How much of the replay buffer to save. */
  pastDurationSec: number
  /** Where the clip ends: what came after that isn't known yet, and another moment would be cut short. */
  endedAgoSec: number
  kills?: { shown: number; inRound?: number; spanSec: number }
}

type Refusal = 'no-armed-trigger' | 'disabled' | 'paused' | 'free-play' | 'cooldown' | 'disk-floor' | 'budget'
export type IgnoreReason = 'disabled' | 'paused' | 'free-play' | 'nothing-armed'
type Admission<Ticket> = { admitted: true; ticket: Ticket } | { admitted: false; reason: Refusal }

export interface RoundReport {
  kills: number
  /** The most of them that one clip shows. */
  shown: number
  /** Why none of them is in a clip. */
  missed?: string
}

interface AutoCaptureOptions<Ticket> {
  isEnabled(): boolean
  isPaused?(): boolean
  isFreePlay?(owGameId: string): boolean
  armedTriggers(owGameId: string): Kinds
  /** The kills of one round that make a multi-kill. */
  multikillKills?(owGameId: string): number
  handles(owGameId: string): Pick<ClipHandles, 'preSec' | 'postSec' | 'clusterGapSec'>
  /** How long after a moment the engine is told, at the latest; 0 when not given. */
  knownAfterMs?(owGameId: string): number
  /** As far back as the replay buffer reaches; 0 without one. */
  maxClipSec(): number
  cooldownSec(): number
  admit(decision: CutDecision): Admission<Ticket>
  /** Starts the cut. If it fails, `captureAbandoned` must be called. */
  capture(decision: CutDecision, ticket: Ticket): void
  onRefused?(owGameId: string, reason: Refusal): void
  onRound?(owGameId: string, report: RoundReport): void
  onIgnored?(owGameId: string, reason: IgnoreReason): void
  now?(): number
}

/** Gathers the moments of each game and decides when they make a clip. */
export interface AutoCaptureEngine {
  moment(owGameId: string, moment: CutMoment): void
  roundOver(owGameId: string, round: number): void
  /** Decides at once what is still pending. */
  gameExit(owGameId: string): void
  captureAbandoned(decision: CutDecision): void
  /** To be called before the replay buffer stops: decides at once what is pending in any game. */
  decidePending(): void
  stop(): void
}

/** Moments that came close together, until play has calmed. */
interface Cluster {
  startMs: number
  lastMs: number
  moments: CutMoment[]
  timer?: NodeJS.Timeout
  /** Until then, a multi-kill waits for one more kill. */
  heldUntilMs?: number | undefined
  /** Later than this, the replay buffer no longer reaches back to the first moment. */
  cutByMs?: number
}

interface GameState {
  cluster?: Cluster | undefined
  /** Kills that were not enough for a clip so far. With the next ones they may be. */
  loneKills: readonly CutMoment[]
  ledger?: RoundLedger | undefined
  lastRoundOver: number
}

function killFigures(moments: readonly CutMoment[], ledger: RoundLedger | undefined) {
  const kills = roundKills(moments)
  const [first, last] = [kills[0], kills.at(-1)]
  if (!first || !last) return undefined
  return {
    shown: kills.length,
    ...(ledger && first.round === ledger.round && { inRound: ledger.total }),
    spanSec: (last.atMs - first.atMs) / 1000,
  }
}

function schedule(cluster: Cluster, delayMs: number, run: () => void) {
  clearTimeout(cluster.timer)
  cluster.timer = setTimeout(run, Math.max(0, delayMs))
}

export function createAutoCaptureEngine<Ticket>(options: AutoCaptureOptions<Ticket>): AutoCaptureEngine {
  const { now = Date.now, armedTriggers, handles, knownAfterMs = () => 0, maxClipSec } = options
  const games = new Map<string, GameState>()
  const cutsByDecision = new WeakMap<CutDecision, { ledger: RoundLedger; cut: RoundCut }>()
  let cooldownEndsMs = 0
  let lastAdmitted: { owGameId: string; round: number } | undefined
  const multikillKills = (owGameId: string) => options.multikillKills?.(owGameId) ?? MULTIKILL_KILLS

  function stateOf(owGameId: string): GameState {
    const known = games.get(owGameId)
    if (known) return known
    const fresh: GameState = { loneKills: [], lastRoundOver: -Infinity }
    games.set(owGameId, fresh)
    return fresh
  }

  /** What a clip would show that is cut now. */
  function planCut(owGameId: string, { loneKills, ledger }: GameState, cluster: Cluster) {
    const armed = armedTriggers(owGameId)
    const maxSec = maxClipSec()
    const leastKills = multikillKills(owGameId)
    const isWithinReach = ({ atMs }: CutMoment) => maxSec <= 0 || now() - atMs <= maxSec * 1000

    const ofRound = withEarlierKills(cluster.moments.filter(isWithinReach), ledger, { armed, isWithinReach })
    const ofFight = armed.has('multikill')
      ? withWholeFight(ofRound, loneKills.filter(isWithinReach), { owGameId, multikillKills: leastKills })
      : ofRound
    const moments = withStreaks(owGameId, ofFight, leastKills)
    const kinds = kindsOf(moments)
    if (hasAceCut(ledger)) kinds.delete('ace')
    const ownKills = killsOfRound(moments, ledger)
    return {
      moments,
      kinds,
      /** The kills of the present round, and that round if there are any. */
      ownKills,
      ownRound: ownKills.length > 0 ? ledger : undefined,
      triggers: [...kinds].filter((kind) => armed.has(kind)),
      // Earlier kills may have joined, so the clip may begin before its cluster.
      startMs: moments[0]?.atMs ?? cluster.startMs,
    }
  }

  function waitForCalm(owGameId: string, state: GameState, cluster: Cluster) {
    const { clusterGapSec, postSec } = handles(owGameId)
    const { triggers, startMs } = planCut(owGameId, state, cluster)
    const maxSec = maxClipSec()
    const untilLost =
      triggers.length > 0 && maxSec > 0 ? startMs + maxSec * 1000 - CUT_BEFORE_LOST_MS - now() : Infinity
    const sinceLast = now() - cluster.lastMs
    const gap = Math.max(clusterGapSec, postSec) * 1000 + knownAfterMs(owGameId) - sinceLast
    const deadline =
      cluster.cutByMs === undefined ? Infinity : Math.max(cluster.cutByMs - now(), postSec * 1000 - sinceLast)
    cluster.heldUntilMs = undefined
    schedule(cluster, Math.min(gap, deadline, untilLost), () => {
      if (!hold(owGameId, state, cluster)) cutClip(owGameId)
    })
  }

  function reportRound(owGameId: string, { total, cuts, missed }: RoundLedger) {
    if (total < LEAST_REPORTED_KILLS) return
    const shown = Math.max(0, ...cuts.map((cut) => cut.kills.length))
    const isSpread = armedTriggers(owGameId).has('multikill') && total >= multikillKills(owGameId)
    options.onRound?.(owGameId, {
      kills: total,
      shown,
      ...(shown === 0 && { missed: missed ?? (isSpread ? 'spread' : 'not-armed') }),
    })
  }

  function noteKill(owGameId: string, state: GameState, moment: CutMoment) {
    const { category, round, countsByRound } = moment
    if (category !== 'kill' || round === undefined || !countsByRound) return
    if (state.ledger && round < state.ledger.round) return
    if (state.ledger?.round === round) {
      state.ledger.kills = [...state.ledger.kills, moment].slice(-MAX_KEPT_KILLS)
      state.ledger.total += 1
      return
    }
    if (state.cluster?.heldUntilMs !== undefined) cutClip(owGameId)
    if (state.ledger) reportRound(owGameId, state.ledger)
    state.ledger = { round, kills: [moment], total: 1, cuts: [], over: state.lastRoundOver >= round }
  }

  function ignoreReason(owGameId: string): IgnoreReason | undefined {
    if (!options.isEnabled()) return 'disabled'
    if (options.isPaused?.()) return 'paused'
    if (options.isFreePlay?.(owGameId)) return 'free-play'
    return armedTriggers(owGameId).size === 0 ? 'nothing-armed' : undefined
  }

  /** Holds back the clip of a multi-kill that may still get more kills. False if it is to be cut right away. */
  function hold(owGameId: string, state: GameState, cluster: Cluster): boolean {
    const { kinds, triggers, startMs, ownKills, ownRound } = planCut(owGameId, state, cluster)
    const mayGrow =
      ownRound && !ownRound.over && ownKills.length >= multikillKills(owGameId) && triggers.includes('multikill')
    if (!mayGrow || kinds.has('ace') || armedTriggers(owGameId).has('kill')) return false
    const cutByMs = startMs + (maxClipSec() - handles(owGameId).preSec) * 1000
    const heldUntilMs = Math.min(cutByMs, cluster.lastMs + MAX_HOLD_MS)
    if (heldUntilMs <= now()) return false
    Object.assign(cluster, { heldUntilMs, cutByMs })
    schedule(cluster, heldUntilMs - now(), () => cutClip(owGameId))
    return true
  }

  function refusalOf(owGameId: string, triggers: readonly MomentCategory[], round: number | undefined) {
    if (triggers.length === 0) return 'no-armed-trigger'
    if (!options.isEnabled()) return 'disabled'
    if (options.isPaused?.()) return 'paused'
    if (options.isFreePlay?.(owGameId)) return 'free-play'
    const completesLast =
      triggers.includes('ace') &&
      round !== undefined &&
      lastAdmitted?.owGameId === owGameId &&
      lastAdmitted.round === round
    return now() < cooldownEndsMs && !completesLast ? 'cooldown' : undefined
  }

  /** Ends the cluster of moments, and captures a clip of it unless there is a reason not to. */
  function cutClip(owGameId: string) {
    const state = stateOf(owGameId)
    const { cluster, ledger } = state
    if (!cluster) return
    const { moments, kinds, triggers, startMs, ownKills, ownRound } = planCut(owGameId, state, cluster)

    clearTimeout(cluster.timer)
    state.cluster = undefined
    const fresh = cluster.moments.filter(({ category, countsByRound }) => category === 'kill' && !countsByRound)
    state.loneKills = triggers.length > 0 ? [] : [...state.loneKills, ...fresh].slice(-MAX_KEPT_KILLS)
    const wantsKills = triggers.some((kind) => kind === 'kill' || kind === 'multikill' || kind === 'ace')
    function refuse(reason: Refusal) {
      if (ownRound && wantsKills) ownRound.missed = reason
      options.onRefused?.(owGameId, reason)
    }

    const refusal = refusalOf(owGameId, triggers, ownRound?.round)
    if (refusal) return refuse(refusal)
    const lead = leadOf(moments)
    if (!lead) return undefined
    const headline = headlineOf(moments, kinds, lead)
    const kills = headline.showsKills ? killFigures(moments, ledger) : undefined
    const { preSec, postSec } = handles(owGameId)
    const untilMs = Math.min(now(), Math.max(now() - knownAfterMs(owGameId), cluster.lastMs + postSec * 1000))
    const decision: CutDecision = {
      owGameId,
      triggers,
      moments,
      lead,
      reason: headline.reason,
      event: headline.event,
      score: scoreOf(moments),
      startMs,
      endMs: cluster.lastMs,
      pastDurationSec: Math.min(maxClipSec(), (untilMs - startMs) / 1000 + preSec),
      endedAgoSec: (now() - untilMs) / 1000,
      ...(kills && { kills }),
    }
    const admission = options.admit(decision)
    if (!admission.admitted) return refuse(admission.reason)

    cooldownEndsMs = now() + options.cooldownSec() * 1000
    lastAdmitted = ownRound && { owGameId, round: ownRound.round }
    if (ownRound) {
      const cut = { kills: ownKills, ace: kinds.has('ace') }
      ownRound.cuts.push(cut)
      delete ownRound.missed
      if (cut.ace) ownRound.over = true
      cutsByDecision.set(decision, { ledger: ownRound, cut })
    }
    return options.capture(decision, admission.ticket)
  }

  return {
    moment(owGameId, told) {
      const ignored = ignoreReason(owGameId)
      if (ignored) {
        options.onIgnored?.(owGameId, ignored)
        return
      }
      const moment = { ...told, atMs: Math.min(told.atMs, now()) }
      const state = stateOf(owGameId)
      noteKill(owGameId, state, moment)
      const { atMs } = moment
      const { startMs, lastMs, moments } = state.cluster ?? { startMs: atMs, lastMs: atMs, moments: [] }
      const cluster = Object.assign(state.cluster ?? {}, {
        startMs: Math.min(startMs, atMs),
        lastMs: Math.max(lastMs, atMs),
        moments: [...moments, moment].toSorted((a, b) => a.atMs - b.atMs),
      })
      state.cluster = cluster
      waitForCalm(owGameId, state, cluster)
    },
    roundOver(owGameId, round) {
      const state = stateOf(owGameId)
      state.lastRoundOver = Math.max(state.lastRoundOver, round)
      const { ledger, cluster } = state
      if (!ledger || ledger.over || ledger.round > round) return
      ledger.over = true
      if (cluster?.heldUntilMs === undefined) return
      const postMs = handles(owGameId).postSec * 1000
      schedule(cluster, Math.min(cluster.heldUntilMs - now(), postMs), () => cutClip(owGameId))
    },
    gameExit(owGameId) {
      cutClip(owGameId)
      const ledger = games.get(owGameId)?.ledger
      if (ledger) reportRound(owGameId, ledger)
      games.delete(owGameId)
    },
    captureAbandoned(decision) {
      cooldownEndsMs = 0
      const known = cutsByDecision.get(decision)
      if (!known) return
      known.ledger.cuts = known.ledger.cuts.filter((cut) => cut !== known.cut)
      known.ledger.missed = 'abandoned'
    },
    decidePending() {
      for (const owGameId of games.keys()) cutClip(owGameId)
    },
    stop() {
      for (const { cluster } of games.values()) clearTimeout(cluster?.timer)
      games.clear()
    },
  }
}
