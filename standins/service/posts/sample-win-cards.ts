/**
 * Supplies events that `samples.ts` spreads over its computed posts. A post that gets a card takes
 * the entry at its index modulo the length of the list, so with nine entries index 20 takes the
 * third. The game of that entry then replaces the one whose turn it was.
 */
interface WinCardSample {
  /**
   * The beginning of the names of the game's sample films, by which the picture for the card is
   * found.
   */
  game: string
  eventCategory: string
  /**
   * Stored as JSON text in `gameEventMeta`, so the values must survive `JSON.stringify`. The keys
   * differ by category.
   */
  meta: Readonly<Record<string, unknown>>
}

/** Sample data from games, for events with their own card. */
export const winCards: readonly WinCardSample[] = [
  {
    game: 'quorum',
    eventCategory: 'MATCH_RESULT',
    meta: {
      result: 'VICTORY',
      kills: 24,
      deaths: 9,
      assists: 6,
      score: 5120,
      teamScore: 13,
      opponentScore: 11,
      mapName: 'Market Hall',
      gameMode: 'Ranked',
      characterName: 'Notary',
      rankBefore: 'Delegate II',
      rankAfter: 'Delegate III',
    },
  },
  {
    game: 'derby',
    eventCategory: 'BR_PLACEMENT',
    meta: { placement: 1, kills: 7, gameMode: 'Kitchen Royale', characterName: 'Teapot' },
  },
  {
    game: 'emberwake',
    eventCategory: 'BOSS_KILL',
    meta: { result: 'VICTORY', bossName: 'Orrun, the Ashen Stair', difficulty: 'Kindled', attempts: 41 },
  },
  { game: 'quorum', eventCategory: 'RANK_UP', meta: { rankBefore: 'Clerk I', rankAfter: 'Delegate III' } },
  {
    game: 'reach',
    eventCategory: 'EXTRACTION_SURVIVAL',
    meta: { survived: true, kills: 3, gameMode: 'Deck Nine' },
  },
  {
    game: 'reach',
    eventCategory: 'MULTIKILL',
    meta: { multikillLabel: 'Quadra kill', multikillCount: 4, characterName: 'Welder' },
  },
  {
    game: 'saltmere',
    eventCategory: 'PROGRESSION',
    meta: { milestoneName: 'Ninth island', level: 27, characterName: 'Skipper' },
  },
  {
    game: 'derby',
    eventCategory: 'GOAL',
    meta: { teamScore: 3, opponentScore: 2, scorer: 'pipsqueak' },
  },
  {
    game: 'longnight',
    eventCategory: 'MATCH_RESULT',
    meta: { result: 'VICTORY', kills: 2, score: 212, gameMode: 'Endless', rank: 'Night Warden' },
  },
]
