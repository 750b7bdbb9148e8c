/*
 * Decides for each game whether a match was won, from its info updates and events. Info updates
 * latch outcomes, scores and context; events count goals, and a boundary event resolves the match,
 * reports the verdict and, where it is also a reset, clears the state. A returned context stands
 * for a win to show, undefined for nothing to show. The order within both calls matters: an old
 * match is cleared before new data is noted, and at a boundary the verdict and context are taken
 * before the clearing.
 */
import { defined } from '../../../../shared/defined.ts'
import { isAmong, outcomeTitle } from '../../../../shared/game-events/catalogue.ts'
import { normaliseKey, normalisePath } from '../../../../shared/game-events/keys.ts'
import type { OutcomeTitle } from '../../../../shared/game-events/title-records.ts'
import { contextFieldFor, contextValue } from '../match-fields.ts'
import { jsonText } from '../redaction.ts'
import { outcomeOf, yesNo, type Outcome } from '../vocabulary.ts'
import { ruleMatches } from './match-context.ts'
import { createRankProgress, type RankProgress } from './rank-progress.ts'
import { createScoreTally, type ScoreTally } from './score-tally.ts'

/**
 * How long after a boundary without an outcome a newly told outcome is still put down to the match
 * that ended.
 */
const LATE_OUTCOME_MS = 60_000
/** Games that tell the outcome well before the match's end: the moment is when the player sees it. */
const ANNOUNCES_AT_OUTCOME: ReadonlySet<string> = new Set(['22730'])
/** Shorter matches were left or broken off. */
const LEAST_MATCH_MS: Readonly<Record<string, number>> = { '22730': 180_000 }

/**
 * Only "recorded" is a win. "late-outcome" comes from an info update, the others from a boundary
 * event.
 */
export type VerdictKind = 'recorded' | 'loss' | 'no-outcome' | 'late-outcome' | 'already-resolved' | 'too-short'

export interface WinVerdict {
  owGameId: string
  /** The key that ended the match. */
  boundary: string
  kind: VerdictKind
  reason: string
  /** From the moment at which the win was known to the match's end. */
  outcomeLeadMs?: number
}

/** What is known of a won match: score, map, mode, rank. */
export type WinContext = Readonly<Record<string, string | number>>

/** Tells of each won match once. */
export interface WinTracker {
  /** A match may be won before its end. */
  info(owGameId: string, category: string, key: string, value: unknown): WinContext | undefined
  event(owGameId: string, feature: string, key: string, value: unknown): WinContext | undefined
  forget(owGameId: string): void
}

type MatchFields = Record<string, string | number>

interface GameWins {
  title: OutcomeTitle
  /**
   * By normalised path, so a key that is told again replaces its earlier outcome.
   */
  outcomes: Map<string, Outcome>
  context: MatchFields
  /** Outlives the match. */
  gameContext: MatchFields
  /**
   * The last text of each reset key. Clearing a match leaves it alone, because the next change is
   * measured against it.
   */
  resetValues: Map<string, string>
  /**
   * The boundary key that recorded the win, kept to recognise a second, different ending of the
   * same match.
   */
  resolvedBy?: string | undefined
  matchStartedAt?: number | undefined
  wonAt?: number | undefined
  announced: boolean
  /** The match is over. What comes from now on belongs to the next one, even before its id is known. */
  isBetweenMatches: boolean
  unresolvedAt?: number | undefined
  tally?: ScoreTally | undefined
  ranks?: RankProgress | undefined
}

/**
 * Winning a round says nothing about the match, so outcomes under such paths aren't latched.
 */
const isRoundKey = (path: string) => normaliseKey(path).includes('round')

export function createWinTracker({
  now,
  report,
}: {
  now: () => number
  report: (verdict: WinVerdict) => void
}): WinTracker {
  const games = new Map<string, GameWins>()

  // State is made at a game's first update or event. A game without an outcome title gets none,
  // and both calls then do nothing.
  function winsOf(owGameId: string): GameWins | undefined {
    const known = games.get(owGameId)
    const title = known ? undefined : outcomeTitle(owGameId)
    if (!title) return known
    const fresh: GameWins = {
      title,
      outcomes: new Map(),
      context: {},
      gameContext: {},
      resetValues: new Map(),
      announced: false,
      isBetweenMatches: false,
      tally: title.scoreOutcome && createScoreTally(title.scoreOutcome),
      ranks: title.rankProgress && createRankProgress(title.rankProgress),
    }
    games.set(owGameId, fresh)
    return fresh
  }

  function clearMatch(game: GameWins, { fromInfo = false, keepResolved = false, keepsNames = false } = {}) {
    game.outcomes.clear()
    // Only text fields can be carried over: of a map name and 12 kills, the map name stays and the
    // kills go.
    const names = Object.entries(game.context).filter(([, told]) => keepsNames && typeof told === 'string')
    game.context = Object.fromEntries(names)
    // Clearing counts as the start of the next match; isTooShort measures from here.
    game.matchStartedAt = now()
    game.wonAt = undefined
    game.announced = false
    game.tally?.clear(fromInfo)
    game.ranks?.matchCleared()
    if (!keepResolved) game.resolvedBy = undefined
  }

  function noteContext(owGameId: string, game: GameWins, scope: string, key: string, value: unknown) {
    const field = contextFieldFor(key)
    const told = field && contextValue(owGameId, field, value)
    if (told === undefined || !field) return
    // What comes under "gameinfo" describes the game rather than one match, and so it isn't
    // cleared.
    const target = normaliseKey(scope) === 'gameinfo' ? game.gameContext : game.context
    target[field] = told
  }

  function latchedOutcome({ outcomes }: GameWins): Outcome {
    const told = new Set(outcomes.values())
    // A single loss outweighs any number of wins among the latched keys.
    if (told.has('loss')) return 'loss'
    return told.has('win') ? 'win' : 'unknown'
  }

  function isTooShort(owGameId: string, { matchStartedAt, wonAt }: GameWins) {
    const least = LEAST_MATCH_MS[owGameId]
    // Measured to the moment of the win if there is one: won after 170 seconds and ended after
    // 200, a match with a least length of 180 is still too short. Before the first clearing no
    // start is known, and nothing is too short.
    return least !== undefined && matchStartedAt !== undefined && (wonAt ?? now()) - matchStartedAt < least
  }

  function noteReset(game: GameWins, category: string, key: string, value: unknown) {
    if (!game.title.resetOn.some(ruleMatches('info', category, key))) return
    const path = normalisePath(`${category}/${key}`)
    const text = typeof value === 'string' ? value : jsonText(value)
    const before = game.resetValues.get(path)
    game.resetValues.set(path, text)
    // The first value only sets the baseline, and the same value told again changes nothing. Only
    // a real change, such as one match id to another, clears the match.
    if (before === undefined || before === text) return
    // Names told since the last match's end already belong to the coming match and must survive.
    clearMatch(game, { fromInfo: true, keepsNames: game.isBetweenMatches })
    // An emptied key, such as a match id that became null, means that no match is running.
    game.isBetweenMatches = !value
    // Once a new match has a value of its own, an outcome can no longer be a late one of the match
    // before.
    if (value && yesNo(value) !== false) game.unresolvedAt = undefined
  }

  // Later parts win: a match's own field replaces the game-wide one of the same name. The score is
  // added only if the tally itself reads as a win.
  const contextOf = ({ gameContext, context, tally, ranks }: GameWins): WinContext => ({
    ...gameContext,
    ...context,
    ...(tally?.outcome() === 'win' && tally.score()),
    ...ranks?.result(),
  })

  /** Decides at a match's end whether it was won. */
  function resolve(owGameId: string, game: GameWins, boundary: string, told: Outcome): Omit<WinVerdict, 'owGameId'> {
    const { tally, wonAt } = game
    const scoreline = tally && `(${tally.describe()})`
    const verdict = (kind: VerdictKind, reason: string) => ({ boundary, kind, reason })

    // A different boundary key after a win is the same match ending twice. The same key again is
    // resolved anew, as the next match ends with it too.
    if (game.resolvedBy !== undefined && game.resolvedBy !== boundary)
      return verdict('already-resolved', 'this match was already resolved')
    if (told === 'loss') return verdict('loss', 'the boundary event reads as a loss')
    // A win told by the boundary itself overrides latched losses, but a tally that reads as a loss
    // still turns it down below.
    const known = told === 'win' ? told : latchedOutcome(game)
    if (known === 'loss') return verdict('loss', 'a latched outcome key reads as a loss')
    const scored = tally?.outcome()
    if (scored === 'loss') return verdict('loss', `the scoreline reads as a loss ${scoreline}`)
    if (known !== 'win' && scored !== 'win')
      return verdict(
        'no-outcome',
        scoreline ? `no winning outcome ${scoreline}` : 'no winning outcome and this title publishes no scoreline',
      )
    if (isTooShort(owGameId, game)) return verdict('too-short', 'the match was too short to be a real one')
    return defined({
      ...verdict('recorded', scoreline ? `won on the scoreline ${scoreline}` : 'won'),
      outcomeLeadMs: wonAt === undefined ? undefined : now() - wonAt,
    })
  }

  return {
    info(owGameId, category, key, value) {
      const game = winsOf(owGameId)
      if (!game) return undefined
      // First, so that a changed match id clears the old match before this update's score, rank
      // and context are noted.
      noteReset(game, category, key, value)
      game.tally?.info(category, key, value)
      game.ranks?.info(category, key, value)
      noteContext(owGameId, game, category, key, value)
      if (!isAmong(game.title.requires, category, key)) return undefined

      const path = normalisePath(`${category}/${key}`)
      const outcome = outcomeOf(key, value, 'info')
      if (isRoundKey(path)) return undefined
      // A late outcome is reported but not latched; otherwise it would count for the next match.
      if (outcome !== 'unknown' && game.unresolvedAt !== undefined && now() - game.unresolvedAt <= LATE_OUTCOME_MS) {
        const reason = 'the outcome arrived after the boundary'
        report({ owGameId, boundary: `${category}/${key}`, kind: 'late-outcome', reason })
        return undefined
      }
      if (outcome !== 'unknown') game.outcomes.set(path, outcome)
      if (latchedOutcome(game) !== 'win') return undefined
      // The first moment stays, however often the win is told again.
      game.wonAt ??= now()
      // Marking the match as announced keeps the boundary from returning the same win a second
      // time.
      if (!ANNOUNCES_AT_OUTCOME.has(owGameId) || game.announced || isTooShort(owGameId, game)) return undefined
      game.announced = true
      return contextOf(game)
    },
    event(owGameId, feature, key, value) {
      const game = winsOf(owGameId)
      if (!game) return undefined
      const boundary = `${feature}/${key}`
      const isReset = game.title.resetOn.some(ruleMatches('event', feature, key))
      const isBoundary = game.title.events.some(
        (event) => normalisePath(`${event.feature}/${event.key}`) === normalisePath(boundary),
      )
      if (!isBoundary) {
        if (isReset) {
          // Map and mode may be told before a match begins; those of the last one went with its end.
          clearMatch(game, { keepsNames: true })
          game.unresolvedAt = undefined
        }
        // Comes after the clearing, so an event that both resets and starts a match counts for the
        // new one.
        game.tally?.event(feature, key)
        noteContext(owGameId, game, feature, key, value)
        return undefined
      }

      // The boundary may itself be a goal, which must be in the tally before the match is
      // resolved.
      game.tally?.event(feature, key)
      const verdict = resolve(owGameId, game, boundary, outcomeOf(key, value, 'event'))
      report({ owGameId, ...verdict })
      game.unresolvedAt = verdict.kind === 'no-outcome' ? now() : undefined
      const won = verdict.kind === 'recorded'
      const context = won && !game.announced ? contextOf(game) : undefined
      // Set before the clearing below, which keeps it after a win so that a second boundary key is
      // still recognised.
      if (won) game.resolvedBy = boundary
      if (isReset) {
        clearMatch(game, { keepResolved: won })
        game.isBetweenMatches = true
      }
      return context
    },
    forget: (owGameId) => void games.delete(owGameId),
  }
}
