/*
 * Turns a bracket, its matches and a viewer's path into translated texts. The bracket model
 * decides which round, label or feeder match a text is about, and the helpers here add the key
 * prefix and the values. The title and the note for a viewer are chosen separately from the same
 * path, so both go through a player's cases in the same order: champion, knocked out, next match.
 * Nothing is kept between calls.
 */
import { useI18n } from 'vue-i18n'
import type { Bracket, BracketMatch } from '../../../domain/activities/bracket.ts'
import {
  feederMatch,
  isAbandoned,
  liveMatchCount,
  matchLabelKey,
  readyMatchCount,
  type RoundName,
  roundNameOf,
  slotsOf,
  type ViewerPath,
} from './bracket-model.ts'

/** The texts for a tournament and its matches. */
export function useBracketWords() {
  const { t, locale } = useI18n()
  const word = (key: string, values: object = {}) => t(`pages.activities.bracket.${key}`, { ...values })
  // The count is passed twice: as a value inside the text, and as the number that picks the plural
  // form.
  const plural = (key: string, count: number) => t(`pages.activities.bracket.${key}`, { count }, count)
  // The family picks another set of texts for the same round. Eight matches give rounds.roundOf
  // with the count 16, or nextRound.roundOf with the same count.
  const round = ({ key, count }: RoundName, family = 'rounds') => word(`${family}.${key}`, { count })
  /** The name of a match's round inside a sentence. In German, nouns keep their capital letter. */
  function inSentence(bracket: Bracket, match: BracketMatch): string {
    const name = round(roundNameOf(bracket, match.roundIndex))
    return locale.value.startsWith('de') ? name : name.toLocaleLowerCase(locale.value)
  }

  const matchLabel = (bracket: Bracket, match: BracketMatch) =>
    word(`matchLabel.${matchLabelKey(bracket, match)}`, { position: match.matchIndex + 1 })

  /** The text for a player who isn't known yet. */
  function placeholder(bracket: Bracket, match: BracketMatch, slot: 0 | 1): string {
    if (match.bye) return word('slot.bye')
    // For matchIndex 3 and slot 1, the feeder is match 2 * 3 + 1 = 7 of the round before. The
    // first round has no feeders, so its open slots get an empty text.
    const feeder = feederMatch(bracket, match, slot)
    return feeder ? word('slot.winnerOf', { label: matchLabel(bracket, feeder) }) : ''
  }

  const cardWords = (bracket: Bracket, match: BracketMatch) => ({
    label: matchLabel(bracket, match),
    slotOnePlaceholder: placeholder(bracket, match, 0),
    slotTwoPlaceholder: placeholder(bracket, match, 1),
  })

  /** Where the winner of a match continues, for texts like "advances to the final". */
  function nextRound(bracket: Bracket, { roundIndex }: BracketMatch): string {
    // With three rounds, roundIndex 2 is the final, and its winner gets the title instead of
    // another round.
    if (roundIndex >= bracket.roundCount - 1) return word('nextRound.title')
    return round(roundNameOf(bracket, roundIndex + 1), 'nextRound')
  }

  function contextTitle(bracket: Bracket, path: ViewerPath, tournament: string): string {
    const champion = bracket.champion?.user.displayName
    if (path.role === 'host') return champion ? word('host.complete', { name: champion }) : word('host.title')
    if (path.role === 'spectator')
      return champion ? word('spectator.champion', { name: champion }) : word('spectator.following')
    if (path.isChampion) return word('player.won', { tournament })
    if (path.knockedOutIn) return word('player.knockedOut', { round: inSentence(bracket, path.knockedOutIn) })
    // Reached when each match that holds the player is decided, without a defeat or the title.
    if (!path.nextMatch) return word('player.fallback')
    return word('player.nextMatch', { round: round(roundNameOf(bracket, path.nextMatch.roundIndex)) })
  }

  function playerNote({ participant, isChampion, knockedOutIn, nextMatch }: ViewerPath): string {
    const seed = participant?.seedNumber ?? 0
    // Gives undefined while the opponent isn't known, because an empty slot is null and is passed
    // over.
    const opponentIn = (match: BracketMatch) => slotsOf(match).find((slot) => slot && slot.id !== participant?.id)
    if (isChampion) return word('player.wonNote', { seed })
    if (knockedOutIn) return word('player.knockedOutNote', { name: opponentIn(knockedOutIn)?.user.displayName ?? '' })
    if (!nextMatch) return ''
    const other = opponentIn(nextMatch)
    if (!other) return word('player.nextMatchWaitingNote', { seed })
    return word(other.hasLeft ? 'player.opponentLeftNote' : 'player.nextMatchNote', {
      seed,
      opponent: other.user.displayName,
    })
  }

  function contextNote(bracket: Bracket, path: ViewerPath): string {
    if (path.role === 'player') return playerNote(path)
    if (path.role === 'host')
      return bracket.champion ? word('host.completeNote') : plural('host.note', readyMatchCount(bracket))
    return bracket.champion
      ? word('spectator.championNote')
      : plural('spectator.followingNote', liveMatchCount(bracket))
  }

  return {
    word,
    round,
    matchLabel,
    // An abandoned match is named as such whatever its status says, until it has a winner.
    statusLabel: (match: BracketMatch) =>
      word(`status.${isAbandoned(match) ? 'abandoned' : match.status.toLowerCase()}`),
    cardWords,
    nextRound,
    contextTitle,
    contextNote,
  }
}
