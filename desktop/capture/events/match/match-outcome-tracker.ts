/*
 * Takes the infos and events of the detected games and reports moments, finished rounds, modes and
 * verdicts to its listeners. Each input passes through the win tracker, the match contexts and the
 * game's own state for rounds, deaths, kills and goals. The order of these steps matters: the live
 * round and the context are read before a boundary moves them on, so that a kill or win which ends
 * a round is still described by that round. Repetitions and kills after the player's death are
 * dropped before a moment is recorded.
 */
import {
  eventRoleFor,
  isAmong,
  isIgnoredGame,
  isOutcomeEvent,
  raidSurvivalFor,
} from '../../../../shared/game-events/catalogue.ts'
import { defined } from '../../../../shared/defined.ts'
import { normaliseKey } from '../../../../shared/game-events/keys.ts'
import { titleModes } from '../../../../shared/game-events/modes.ts'
import type { MomentCategory, MomentContext } from '../../../../shared/moments.ts'
import { classifyEvent, isOwnDeath, readsAsCompletion, type ClassifiedEvent, type Self } from '../vocabulary.ts'
import { isFreePlayMode, modeTexts, readsAsPractice } from './game-mode.ts'
import { createKillCounter } from './kill-counter.ts'
import { createMatchContexts, type CurrentMatch } from './match-context.ts'
import { isForeignGoal, noteSelf } from './player.ts'
import { createRepetitions } from './told-again.ts'
import { createWinTracker, type WinContext, type WinVerdict } from './win-tracker.ts'

/** A kill may be reported a little after the round that it ended. */
const ROUND_JUST_PLAYED_MS = 12_000
/** A kill and the player's own death may come at once. */
const AT_ONCE_MS = 500
/** Some games tell one goal in two ways. */
const SAME_GOAL_MS = 1_500

/** A moment of play as it happens. */
export interface GameMoment {
  category: MomentCategory
  /** When the game told it, in epoch milliseconds. */
  atMs: number
  context: MomentContext
  /**
   * For a kill this may be the round just decided, even if the game has already moved on to the
   * next.
   */
  round: number
  /** Kills of its round may be counted together. */
  countsByRound?: true
  /**
   * Set only for a kill whose round is known, in a mode that allows aces.
   */
  aceEligible?: true
  mode?: string
}

interface TrackerListeners {
  now: () => number
  onMode(owGameId: string, mode: string): void
  onKillDiscarded(owGameId: string, reason: 'dead'): void
  /**
   * May come twice for one round: when the player dies and again when the round is decided.
   */
  recordRoundOver(owGameId: string, round: number): void
  recordMoment(owGameId: string, moment: GameMoment): void
  recordWinVerdict(verdict: WinVerdict): void
}

/** Turns what games tell into moments of play, rounds and won matches. */
export interface MatchOutcomeTracker {
  /** False for a game whose events aren't used. */
  gameDetected(owGameId: string): boolean
  gameExit(owGameId: string): void
  info(owGameId: string, category: string, key: string, value: unknown): void
  event(owGameId: string, feature: string, key: string, value: unknown): void
  currentMatch(owGameId: string): CurrentMatch | undefined
  /** Practice, warm-up and modes in which kills don't count for much. */
  isFreePlay(owGameId: string): boolean
}

/**
 * What is known of one running game. It is created on detection and dropped on exit, so nothing
 * here outlasts a session.
 */
interface GameState {
  self: Self
  kills: ReturnType<typeof createKillCounter>
  roundIsLive: boolean
  isToldAgain: ReturnType<typeof createRepetitions>
  lastGoalAt?: number
  roundNumber?: unknown
  decidedRound?: { at: number; round: number } | undefined
  died?: { at: number; round: number }
  mode?: string | undefined
  warmUp: boolean
  raid?: { survived: boolean } | undefined
}

/**
 * Expects a normalised key. A new round number means that the round isn't live yet, until a phase
 * or a start event says so.
 */
function noteRoundPhase(game: GameState, key: string, value: unknown) {
  if (key === 'roundnumber' && value !== game.roundNumber) {
    game.roundNumber = value
    game.roundIsLive = false
  }
  if (key !== 'roundphase' || typeof value !== 'string') return
  game.roundIsLive = ['combat', 'live'].includes(value.trim().toLowerCase())
  if (game.roundIsLive) game.warmUp = false
}

function noteRoundEvent(game: GameState, key: string) {
  if (key === 'roundstart') game.roundIsLive = true
  if (['roundend', 'matchstart', 'matchend'].includes(key)) game.roundIsLive = false
  if (key === 'matchstart' || key === 'matchend') {
    // Kill totals begin again with each match, and an old total would make the first kills look
    // like repetitions.
    game.kills.matchChanged()
    game.decidedRound = undefined
  }
}

/** True when the event ends a raid that the player survived without being told so. */
function endsSurvivedRaid(owGameId: string, game: GameState, feature: string, key: string, extracts: boolean) {
  // A raid counts as survived from its start until a death or an extraction is told. If its end
  // comes first, the result is true. Without a start there is no raid, so a game joined midway
  // gives false.
  const rule = raidSurvivalFor(owGameId)
  if (!rule) return false
  if (isAmong(rule.start, feature, key)) game.raid = { survived: true }
  // An extraction is a moment of its own already.
  if (game.raid && (extracts || isAmong(rule.death, feature, key))) game.raid.survived = false
  if (!isAmong(rule.end, feature, key)) return false
  const survived = game.raid?.survived === true
  game.raid = undefined
  return survived
}

/**
 * The catalogue's category for an event, withheld when the event tells an outcome and its value
 * isn't a success, as with an extraction that "failed".
 */
function mappedCategory(owGameId: string, feature: string, key: string, value: unknown) {
  const category = eventRoleFor(owGameId, feature, key)
  return isOutcomeEvent(owGameId, feature, key) && !readsAsCompletion(key, value) ? undefined : category
}

export function createMatchOutcomeTracker(listeners: TrackerListeners): MatchOutcomeTracker {
  const { now, recordMoment } = listeners
  const games = new Map<string, GameState>()
  const contexts = createMatchContexts(now)
  const wins = createWinTracker({ now, report: listeners.recordWinVerdict })

  function tellWin(owGameId: string, won: WinContext) {
    // The win's own facts come last and so replace values of the same name from the snapshot.
    const context = { ...contexts.snapshot(owGameId), ...won }
    recordMoment(owGameId, { category: 'match_win', atMs: now(), context, round: contexts.round(owGameId) })
  }

  const liveRound = (owGameId: string, game: GameState) => (game.roundIsLive ? contexts.round(owGameId) : undefined)

  // Acts only when a live round has stopped being live. The caller must take liveBefore before it
  // changes any state, because by now the contexts may count the next round.
  function noteRoundDecided(owGameId: string, game: GameState, liveBefore: number | undefined) {
    if (liveBefore === undefined || game.roundIsLive) return
    game.decidedRound = { at: now(), round: liveBefore }
    listeners.recordRoundOver(owGameId, liveBefore)
  }

  function noteMode(owGameId: string, game: GameState, key: string, value: unknown) {
    if (normaliseKey(key) !== titleModes[owGameId]?.key) return
    // A value without a mode's name clears the mode, and the listener isn't told of that.
    game.mode = modeTexts(value)[0]
    if (game.mode !== undefined) listeners.onMode(owGameId, game.mode)
  }

  // The live round, or else the one decided in the last 12 seconds. If round 4 is decided at
  // second 100, a kill at 105 still belongs to it, and one at 113 to no known round.
  function playedRound(owGameId: string, game: GameState): number | undefined {
    const { decidedRound } = game
    const justPlayed = decidedRound && now() - decidedRound.at <= ROUND_JUST_PLAYED_MS ? decidedRound.round : undefined
    return liveRound(owGameId, game) ?? justPlayed
  }

  function isNewGoal(owGameId: string, game: GameState, value: unknown) {
    if (isForeignGoal(owGameId, game.self, value)) return false
    const isNew = game.lastGoalAt === undefined || now() - game.lastGoalAt > SAME_GOAL_MS
    // Renewed by repetitions as well, so a chain of reports less than 1.5 seconds apart stays one
    // goal. Goals of others don't touch it.
    game.lastGoalAt = now()
    return isNew
  }

  /** How a kill counts towards its round. */
  function roundFacts(owGameId: string, game: GameState, classified: ClassifiedEvent | undefined, round?: number) {
    // Other moments only get the current round number. The flags below also need a known round and
    // a known mode, and an ace mode always counts by round.
    if (classified?.category !== 'kill') return { round: contexts.round(owGameId) }
    const modes = titleModes[owGameId]
    const inAceMode = game.mode !== undefined && modes?.aceModes.has(game.mode) === true
    const byRound = inAceMode || (game.mode !== undefined && modes?.roundModes.has(game.mode) === true)
    return {
      round: round ?? contexts.round(owGameId),
      ...(round !== undefined && byRound && { countsByRound: true as const }),
      ...(round !== undefined && inAceMode && { aceEligible: true as const }),
    }
  }

  return {
    gameDetected(owGameId) {
      if (isIgnoredGame(owGameId)) return false
      // A second detection keeps the state of the running game.
      if (!games.has(owGameId))
        games.set(owGameId, {
          self: { nicknames: [] },
          kills: createKillCounter(owGameId, now),
          isToldAgain: createRepetitions(now),
          roundIsLive: false,
          warmUp: false,
        })
      return true
    },
    gameExit(owGameId) {
      games.delete(owGameId)
      contexts.forget(owGameId)
      wins.forget(owGameId)
    },

    info(owGameId, category, key, value) {
      const game = games.get(owGameId)
      if (!game) return
      const name = normaliseKey(key)
      // Taken first, since both the contexts and noteRoundPhase may end the round.
      const liveBefore = liveRound(owGameId, game)
      const won = wins.info(owGameId, category, key, value)
      contexts.info(owGameId, category, key, value)
      // Told after the contexts have stored the info, so the win's snapshot reflects it.
      if (won) tellWin(owGameId, won)
      noteRoundPhase(game, name, value)
      noteRoundDecided(owGameId, game, liveBefore)
      if (name === 'gamephase') game.warmUp = typeof value === 'string' && normaliseKey(value) === 'warmup'
      if (name === 'kills') game.kills.noteTotal(value)
      noteMode(owGameId, game, key, value)
      noteSelf(game.self, category, key, value)
    },

    event(owGameId, feature, key, value) {
      const game = games.get(owGameId)
      // Dropped before anything else sees it, so that the win tracker and the round count don't
      // count it twice either.
      if (!game || game.isToldAgain(feature, key, value)) return
      const liveBefore = liveRound(owGameId, game)
      const won = wins.event(owGameId, feature, key, value)
      // Told before contexts.event, which clears the match's values when this event ends the
      // match.
      if (won) tellWin(owGameId, won)

      const classified = classifyEvent(feature, key, value, game.self)
      const told = mappedCategory(owGameId, feature, key, value)
      const extracts = (told ?? classified?.category) === 'extraction'
      const mapped = endsSurvivedRaid(owGameId, game, feature, key, extracts) ? 'extraction' : told
      // Has to run before playedRound: an event that ends the round makes it the decided one, and
      // a kill told by the same event then still counts for it.
      noteRoundEvent(game, normaliseKey(key))
      noteRoundDecided(owGameId, game, liveBefore)

      const round = playedRound(owGameId, game)
      // Deaths matter only in games with known modes and in a known round. They let later kills in
      // that round be recognised as not the player's.
      if (round !== undefined && titleModes[owGameId] && isOwnDeath(feature, key, value, game.self)) {
        game.died = { at: now(), round }
        listeners.recordRoundOver(owGameId, round)
      }
      // The catalogue's category goes before the one guessed from the event's words.
      const category = mapped ?? classified?.category
      const context = contexts.snapshot(owGameId)
      const facts = roundFacts(owGameId, game, classified, round)
      // Called after the snapshot and the round facts are taken, yet before the return below,
      // because events without a category can be boundaries too.
      contexts.event(owGameId, feature, key)
      if (!category) return

      const isKill = classified?.category === 'kill'
      const isDirectKill = classified?.source === 'direct' && (isKill || classified.category === 'multikill')
      // Dying at 30.0 and killing at 30.4 is a trade that counts, while a kill at 31.0 is
      // discarded. Without a known round nothing matches, and the kill stays.
      const wasDead = game.died && game.died.round === round && now() - game.died.at > AT_ONCE_MS
      if (isDirectKill && wasDead) {
        listeners.onKillDiscarded(owGameId, 'dead')
        return
      }
      // A discarded kill never gets here, so the counter doesn't pair it with a later report.
      if (isKill && game.kills.isRepetition(classified, value)) return
      if (category === 'goal' && !isNewGoal(owGameId, game, value)) return
      recordMoment(owGameId, defined({ category, atMs: now(), context, ...facts, mode: game.mode }))
    },

    currentMatch: (owGameId) => (games.has(owGameId) ? contexts.currentMatch(owGameId) : undefined),
    isFreePlay(owGameId) {
      const game = games.get(owGameId)
      if (!game) return false
      // The contexts give what was told for the mode role in this match, and game.mode what came
      // under the title's own key. Either may reveal practice.
      const modes = [...contexts.valuesOf(owGameId, 'mode'), game.mode]
      return game.warmUp || (game.mode !== undefined && isFreePlayMode(game.mode)) || modes.some(readsAsPractice)
    },
  }
}
