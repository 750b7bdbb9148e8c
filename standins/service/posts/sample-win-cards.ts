interface WinCardSample {
  picture: string
  eventCategory: string
  meta: Readonly<Record<string, unknown>>
}

/** Sample data from games, for events with their own card. */
export const winCards: readonly WinCardSample[] = [
  {
    picture: 'quorum-1',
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
    picture: 'derby-1',
    eventCategory: 'BR_PLACEMENT',
    meta: { placement: 1, kills: 7, gameMode: 'Kitchen Royale', characterName: 'Teapot' },
  },
  {
    picture: 'emberwake-2',
    eventCategory: 'BOSS_KILL',
    meta: { result: 'VICTORY', bossName: 'Orrun, the Ashen Stair', difficulty: 'Kindled', attempts: 41 },
  },
  { picture: 'quorum-2', eventCategory: 'RANK_UP', meta: { rankBefore: 'Clerk I', rankAfter: 'Delegate III' } },
  {
    picture: 'reach-2',
    eventCategory: 'EXTRACTION_SURVIVAL',
    meta: { survived: true, kills: 3, gameMode: 'Deck Nine' },
  },
  {
    picture: 'reach-1',
    eventCategory: 'MULTIKILL',
    meta: { multikillLabel: 'Quadra kill', multikillCount: 4, characterName: 'Welder' },
  },
  {
    picture: 'saltmere-1',
    eventCategory: 'PROGRESSION',
    meta: { milestoneName: 'Ninth island', level: 27, characterName: 'Skipper' },
  },
  {
    picture: 'derby-1',
    eventCategory: 'GOAL',
    meta: { teamScore: 3, opponentScore: 2, scorer: 'pipsqueak' },
  },
  {
    picture: 'longnight-1',
    eventCategory: 'MATCH_RESULT',
    meta: { result: 'VICTORY', kills: 2, score: 212, gameMode: 'Endless', rank: 'Night Warden' },
  },
]
