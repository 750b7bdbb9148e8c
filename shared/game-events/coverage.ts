/*
 * Builds a fixed table of what automatic clips can do with each game, keyed by game id. A row
 * names the moments a game has, the events that stand for one, the seconds of play around it, the
 * paths that fill each role, and the rules that end a match or round. Rows are small sets of facts
 * laid over common defaults, and path strings become boundary rules through fires and changes. All
 * of this runs once, when the module loads, so the shared pieces must stand above the table. Many
 * rows point at the same handles, roles and reset objects, so changing one piece changes each game
 * that uses it.
 */
import { changes, fires, type CatalogueTitle, type ClipHandles } from './title-records.ts'

/**
 * What a row may state about its game. The name is left out because it is passed on its own, which
 * lets one set of facts serve two games. Every other field is optional, and title fills in those
 * that are missing.
 */
type Facts = Partial<Omit<CatalogueTitle, 'name'>>

/**
 * Takes the seconds before a moment, the seconds after it, and the longest pause between two
 * moments of a row, in that order. All three are plain numbers, so swapped arguments would still
 * compile. The pause is inclusive where kills are grouped: with a gap of 6, kills at 10 and 16
 * seconds form one row, while a kill at 17 would start a new one.
 */
const handles = (preSec: number, postSec: number, clusterGapSec: number): ClipHandles => ({
  preSec,
  postSec,
  clusterGapSec,
  measured: false,
})

/**
 * Used by title for rows that give no handles. The tests expect a game id without a row to get
 * these numbers too. The streak tests also lean on the gap of 10: their kills 4 seconds apart join
 * and a pause of 12 ends the row, so a gap of 12 or more would turn that case into a multi-kill.
 */
export const DEFAULT_HANDLES = handles(12, 6, 10)
/**
 * The tightest set, with 8 + 4 = 12 seconds around a single moment. The gap of 6 matters only for
 * kills that do not count by round: where they do, streaksOf joins all kills of a round, however
 * long the pause between them.
 */
const FAST_SHOOTER = handles(8, 4, 6)
/**
 * A little wider than FAST_SHOOTER on every side. Two kills 7 seconds apart are one row with this
 * gap of 8, but two rows with the gap of 6.
 */
const SHOOTER = handles(10, 5, 8)
/**
 * Differs from SHOOTER by one more second after the moment. The fighting games Street Fighter 6
 * and 2XKO use it as well, so a change made for goals also moves their round and match wins.
 */
const BALL_GAME = handles(10, 6, 8)
/**
 * Bears longer pauses than the default: kills 12 seconds apart still belong together here, where
 * the default gap of 10 would part them.
 */
const FIGHT = handles(12, 5, 12)
/**
 * The default seconds before and after, with the widest gap of all. The gap is measured from the
 * latest kill and not from the first, so kills at 0, 15 and 30 seconds are still one row.
 */
const LONG_FIGHT = handles(12, 6, 15)
/**
 * The default with 3 more seconds of lead-in, 15 instead of 12, so that more of the fight before
 * the kill belongs to the moment.
 */
const BOSS_FIGHT = handles(15, 6, 10)
/**
 * The same span around a boss kill as BOSS_FIGHT. Only the gap is longer, so two moments 11 or 12
 * seconds apart stay in one row.
 */
const LONG_BOSS_FIGHT = handles(15, 6, 12)
/**
 * The longest span, 15 + 8 = 23 seconds, and the longest wait after the last moment. The rows that
 * offer an extraction use it.
 */
const RAID = handles(15, 8, 12)

/**
 * Lays the facts over defaults that mean "nothing known": no triggers, no roles, no boundaries.
 * The spread must come last, or the defaults would overwrite the facts. It replaces whole fields
 * and does not merge them, so a row that gives resetOn has to give both match and round. Palworld,
 * for example, states only triggers, events and handles, and so ends up with empty roles and with
 * no rule that ends a match. There is no default for runtimeGated, since leaving it out is how a
 * row says that it is not gated.
 */
const title = (name: string, facts: Facts): CatalogueTitle => ({
  name,
  triggers: [],
  events: {},
  outcomeEvents: [],
  raidSurvival: null,
  handles: DEFAULT_HANDLES,
  roles: {},
  resetOn: { match: [], round: [] },
  ...facts,
})

/** Its events are only followed; nothing in them is known to be worth a clip. */
const tracked = (name: string, facts: Facts = {}) => title(name, facts)
/**
 * The const assertion keeps the type at the literal true, which is all that runtimeGated accepts;
 * a plain object would widen it to boolean and no longer fit. It can be the whole set of facts of
 * a tracked game or be spread into a longer row.
 */
const gated = { runtimeGated: true } as const

/** The match boundaries that most games name alike. */
const usualMatch = [
  ...fires('match_info/match_start', 'match_info/match_end'),
  ...changes('match_info/pseudo_match_id'),
]
/**
 * For games whose rounds are not followed: the empty round list means that no rule ends a round,
 * while three rules can end a match. An id that arrives for the first time is not a change, so it
 * takes a second, different id to mark a new match by that rule.
 */
const usualReset = { match: usualMatch, round: [] }
/**
 * Adds round boundaries in the same three ways: a start event, an end event and a changed number.
 * It fits only games that send all of this under match_info. Counter-Strike has its round number
 * under live_data and Siege uses match/number, so those rows write out their own rules. Following
 * rounds is independent of offering round wins: Splitgate 2 uses this without a round_win trigger.
 */
const resetWithRounds = {
  match: usualMatch,
  round: [...fires('match_info/round_start', 'match_info/round_end'), ...changes('match_info/round_number')],
}
/**
 * Rows spread this first and add their own roles after it, so that a role of the same name in the
 * row would win. The satisfies check catches a misspelt role or a path without a slash here, and
 * it keeps the paths from widening to plain strings, which the rows could not take.
 */
const usualRoles = {
  match_id: ['match_info/pseudo_match_id'],
  map: ['match_info/map'],
  mode: ['match_info/game_mode'],
} satisfies CatalogueTitle['roles']

/**
 * Shared by the live game and its PBE edition, so an edit reaches both rows. Its match boundaries
 * rest on the two matchState events alone; the match id fills a role but ends nothing. The
 * triggers say which moments the row covers, not what a player is offered: the tests expect an
 * empty offer for game 5426 although two triggers are listed.
 */
const leagueOfLegends: Facts = {
  triggers: ['multikill', 'ace'],
  events: {},
  handles: LONG_FIGHT,
  roles: {
    self: ['summoner_info/accountId', 'summoner_info/id'],
    match_id: ['match_info/pseudo_match_id'],
    mode: ['match_info/game_mode', 'game_info/gameMode'],
    phase: ['game_info/matchStarted'],
    outcome: ['match_info/matchOutcome'],
  },
  resetOn: { match: [...fires('matchState/matchStart', 'matchState/matchEnd')], round: [] },
}

/**
 * Rows by game id. They follow what is publicly known of each game's events and were not tried in every game: a key that
 * a game never sends does no harm, its moments just don't come.
 */
export const coverageTitles: Readonly<Record<string, CatalogueTitle>> = {
  '765': tracked('World of Warcraft'),
  '4688': tracked('Roblox', { roles: { match_id: ['match_info/universe_id'] } }),
  '5426': title('League of Legends', leagueOfLegends),
  '6350': tracked('Final Fantasy XIV'),
  '7212': title('Path of Exile', {
    triggers: ['boss'],
    events: { 'kill/boss_kill': 'boss' },
    handles: BOSS_FIGHT,
    roles: { self: ['me/character_name'], map: ['match_info/current_zone'] },
  }),
  '7314': title('Dota 2', {
    triggers: ['multikill', 'ace', 'match_win'],
    handles: LONG_FIGHT,
    roles: {
      self: ['me/steam_id'],
      match_id: ['match_info/pseudo_match_id'],
      mode: ['match_info/game_mode'],
      phase: ['game_state/game_state'],
      roster: ['roster/players'],
    },
    resetOn: { match: [...fires('match_ended/match_ended'), ...changes('match_info/pseudo_match_id')], round: [] },
  }),
  '8032': tracked('Minecraft'),
  '8954': tracked('Warframe'),
  '9898': tracked('Hearthstone: Heroes of Warcraft'),
  '10798': title('Rocket League', {
    triggers: ['goal', 'round_win', 'match_win'],
    events: { 'stats/goal': 'goal', 'stats/teamGoal': 'goal' },
    handles: BALL_GAME,
    roles: {
      self: ['me/name', 'me/steamId'],
      match_id: ['match_info/pseudo_match_id'],
      mode: ['matchInfo/gameMode', 'matchInfo/ranked'],
      map: ['matchInfo/arena'],
      score: ['teamsScore/team1_score', 'teamsScore/team2_score'],
    },
    resetOn: {
      match: [...fires('match/matchStart', 'match/matchEnd'), ...changes('match_info/pseudo_match_id')],
      round: fires('training/training_round'),
    },
  }),
  '10826': title("Tom Clancy's Rainbow Six: Siege", {
    triggers: ['multikill', 'ace', 'round_win', 'match_win'],
    events: { 'match/roundOutcome': 'round_win' },
    outcomeEvents: ['match/roundOutcome'],
    handles: FAST_SHOOTER,
    roles: {
      self: ['player/name'],
      match_id: ['match_info/pseudo_match_id'],
      mode: ['match_info/game_mode'],
      phase: ['game_info/phase'],
      map: ['match_info/map'],
      score: ['match/score'],
      outcome: ['match/matchOutcome', 'match/roundOutcome'],
      round: ['match/number'],
      health: ['player/health'],
    },
    resetOn: {
      match: [...fires('match/matchOutcome'), ...changes('match_info/pseudo_match_id')],
      round: [...fires('match/roundStart', 'match/roundEnd'), ...changes('match/number')],
    },
  }),
  '10844': title('Overwatch 2', {
    triggers: ['multikill', 'ace', 'match_win'],
    handles: SHOOTER,
    roles: {
      ...usualRoles,
      self: ['game_info/battle_tag'],
      phase: ['game_info/game_state'],
      roster: ['roster/roster'],
      outcome: ['match_info/match_outcome'],
    },
    resetOn: resetWithRounds,
  }),
  '10906': title("PLAYERUNKNOWN'S BATTLEGROUNDS", {
    triggers: ['multikill', 'revive'],
    events: { 'revived/revived': 'revive' },
    handles: FIGHT,
    roles: { ...usualRoles, self: ['me/name'], phase: ['game_info/phase'], health: ['me/health'] },
    resetOn: { match: [...fires('match/matchStart', 'match/matchEnd'), ...changes('match_info/match_id')], round: [] },
  }),
  '21216': title('Fortnite', {
    triggers: ['multikill', 'revive'],
    events: { 'revived/revived': 'revive' },
    handles: FIGHT,
    roles: { ...usualRoles, self: ['me/name'], phase: ['game_info/phase'], health: ['me/health'] },
    resetOn: { match: [...fires('match/matchStart', 'match/matchEnd'), ...changes('match_info/sessionID')], round: [] },
  }),
  '21308': tracked('Magic the Gathering: Arena', { roles: { match_id: ['match_info/pseudo_match_id'] } }),
  '21404': title('Splitgate: Arena Warfare', {
    triggers: ['multikill', 'ace', 'round_win', 'match_win'],
    handles: FAST_SHOOTER,
    roles: { ...usualRoles, outcome: ['match_info/match_outcome'] },
    resetOn: resetWithRounds,
    ...gated,
  }),
  '21566': title('Apex Legends', {
    triggers: ['multikill', 'ace', 'revive', 'round_win', 'match_win'],
    events: { 'revive/healed_from_ko': 'revive', 'revive/respawn': 'revive' },
    handles: SHOOTER,
    roles: {
      self: ['me/name'],
      match_id: ['match_info/pseudo_match_id'],
      mode: ['match_info/game_mode'],
      phase: ['game_info/phase'],
      map: ['match_info/map_id'],
      outcome: ['match_info/victory'],
      weapon: ['me/inUse'],
    },
    resetOn: {
      match: [...fires('match_state/match_start', 'match_state/match_end'), ...changes('match_info/pseudo_match_id')],
      round: [],
    },
  }),
  '21570': title('Teamfight Tactics', {
    triggers: ['round_win'],
    handles: LONG_FIGHT,
    roles: { self: ['me/summoner_name'], round: ['match_info/round_type'], outcome: ['match_info/round_outcome'] },
    resetOn: { match: usualMatch, round: changes('match_info/round_type') },
  }),
  '21634': title('Escape from Tarkov', {
    triggers: ['extraction'],
    raidSurvival: {
      start: ['match_info/match_start'],
      end: ['match_info/match_end'],
      death: ['match_info/death'],
    },
    handles: RAID,
    roles: { phase: ['game_info/phase'], map: ['match_info/map'] },
    resetOn: { match: fires('match_info/match_start', 'match_info/match_end'), round: [] },
  }),
  '21640': title('Valorant', {
    triggers: ['multikill', 'ace', 'round_win', 'match_win'],
    handles: FAST_SHOOTER,
    roles: {
      self: ['me/player_name', 'me/player_id'],
      match_id: ['match_info/pseudo_match_id', 'match_info/match_id'],
      mode: ['match_info/game_mode'],
      phase: ['match_info/round_phase', 'game_info/scene'],
      map: ['match_info/map'],
      score: ['match_info/score'],
      round: ['match_info/round_number'],
      roster: ['match_info/roster'],
      outcome: ['match_info/match_outcome'],
      health: ['me/health'],
    },
    resetOn: resetWithRounds,
  }),
  '21656': tracked('Genshin Impact'),
  '21816': tracked('New World'),
  '21864': tracked('Lost Ark'),
  '21876': title('Call of Duty: Vanguard', {
    triggers: ['multikill', 'ace', 'match_win'],
    handles: FAST_SHOOTER,
    roles: { ...usualRoles, outcome: ['match_info/match_outcome'] },
    resetOn: usualReset,
  }),
  '22088': tracked("Baldur's Gate III"),
  '22174': tracked('Roblox Microsoft edition', { roles: { match_id: ['match_info/universe_id'] } }),
  '22176': tracked('Minecraft Bedrock'),
  '22328': title('Call of Duty: Modern Warfare II', {
    triggers: ['multikill', 'ace', 'match_win'],
    handles: FAST_SHOOTER,
    roles: { ...usualRoles, outcome: ['match_info/match_outcome'] },
    resetOn: usualReset,
  }),
  '22584': title('Dark and Darker', {
    triggers: ['extraction'],
    handles: RAID,
    roles: { map: ['match_info/map'] },
    resetOn: usualReset,
  }),
  '22638': tracked('Sons Of The Forest'),
  '22700': tracked('Diablo IV'),
  '22730': title('Counter-Strike Global Offensive 2', {
    triggers: ['multikill', 'ace', 'round_win', 'match_win'],
    handles: FAST_SHOOTER,
    roles: {
      mode: ['match_info/game_mode', 'match_info/is_ranked'],
      phase: ['live_data/game_phase'],
      streak: ['live_data/kills'],
      map: ['live_data/map_name'],
      outcome: ['match_info/match_outcome'],
      match_id: ['match_info/pseudo_match_id'],
      roster: ['match_info/roster'],
      round: ['live_data/round_number', 'live_data/round_phase'],
      score: ['live_data/score'],
      self: ['live_data/steam_id'],
    },
    resetOn: {
      match: [...fires('match_info/match_end', 'match_info/match_start'), ...changes('match_info/pseudo_match_id')],
      round: [...fires('match_info/round_end', 'match_info/round_start'), ...changes('live_data/round_number')],
    },
  }),
  '22804': tracked('Honkai: Star Rail'),
  '22848': title('League of Legends PBE', leagueOfLegends),
  '22894': title('Street Fighter 6', {
    triggers: ['round_win', 'match_win'],
    handles: BALL_GAME,
    roles: { ...usualRoles, outcome: ['match_info/match_outcome'] },
    resetOn: resetWithRounds,
  }),
  '23476': tracked('ARK: Survival Ascended', gated),
  '23478': title('The Finals', {
    triggers: ['multikill', 'revive'],
    events: { 'match_info/revive': 'revive' },
    handles: SHOOTER,
    roles: usualRoles,
    resetOn: usualReset,
  }),
  '23522': tracked('Lethal Company'),
  '23930': tracked('Once Human'),
  '23944': title('Palworld', {
    triggers: ['boss'],
    events: { 'match_info/boss_kill': 'boss' },
    handles: LONG_BOSS_FIGHT,
  }),
  '24000': title('HELLDIVERS 2', { triggers: ['multikill'], handles: FIGHT, roles: usualRoles, resetOn: usualReset }),
  '24110': tracked('Content Warning'),
  '24300': tracked('Wuthering Waves'),
  '24346': title('Supervive', {
    triggers: ['multikill', 'revive'],
    events: { 'match_info/revive': 'revive' },
    handles: SHOOTER,
    roles: usualRoles,
    resetOn: usualReset,
  }),
  '24482': title('Deadlock', {
    triggers: ['multikill', 'match_win'],
    handles: LONG_FIGHT,
    roles: { ...usualRoles, self: ['match_info/steam_id'], outcome: ['match_info/match_outcome'] },
    resetOn: usualReset,
  }),
  '24504': tracked('Black Myth: Wukong'),
  '24548': title('Warhammer 40000 Space Marine 2', {
    triggers: ['multikill'],
    handles: FIGHT,
    roles: usualRoles,
    resetOn: usualReset,
  }),
  '24886': title('Path of Exile 2', {
    triggers: ['boss'],
    events: { 'kill/boss_kill': 'boss' },
    handles: BOSS_FIGHT,
    roles: { self: ['me/character_name'], map: ['match_info/current_zone'] },
  }),
  '24890': title('Marvel Rivals', {
    triggers: ['multikill', 'ace', 'match_win'],
    handles: SHOOTER,
    roles: {
      ...usualRoles,
      self: ['match_info/player_name'],
      roster: ['match_info/roster'],
      outcome: ['match_info/match_outcome'],
    },
    resetOn: resetWithRounds,
  }),
  '25446': tracked('Monster Hunter Wilds'),
  '25448': tracked('R.E.P.O'),
  '25610': tracked('Schedule I'),
  '25884': title('Splitgate 2', {
    triggers: ['multikill', 'ace'],
    handles: FAST_SHOOTER,
    roles: usualRoles,
    resetOn: resetWithRounds,
  }),
  '25918': title('ELDEN RING NIGHTREIGN', {
    triggers: ['boss'],
    events: { 'match_info/boss_kill': 'boss' },
    handles: LONG_BOSS_FIGHT,
    resetOn: usualReset,
  }),
  '26092': tracked('PEAK'),
  '26120': title('Rematch', {
    triggers: ['goal', 'match_win'],
    events: { 'match_info/team_goal': 'goal' },
    handles: BALL_GAME,
    roles: { ...usualRoles, phase: ['game_info/scene'], score: ['match_info/score'] },
    resetOn: usualReset,
  }),
  '26462': title('Battlefield 6', {
    triggers: ['multikill', 'revive'],
    events: { 'match_info/revive': 'revive' },
    handles: SHOOTER,
    roles: usualRoles,
    resetOn: usualReset,
    ...gated,
  }),
  '26840': title('2XKO', {
    triggers: ['round_win', 'match_win'],
    handles: BALL_GAME,
    roles: { ...usualRoles, outcome: ['match_info/match_outcome'] },
    resetOn: resetWithRounds,
  }),
  '27168': title('ARC Raiders', {
    triggers: ['extraction'],
    handles: RAID,
    roles: { map: ['match_info/map'] },
    resetOn: usualReset,
  }),
  '27618': tracked('Hytale', gated),
  '27724': tracked('Arknight: Endfield'),
  '27858': tracked('Slay the Spire 2', gated),
  '27860': title('Call of Duty', {
    triggers: ['multikill'],
    handles: FAST_SHOOTER,
    roles: usualRoles,
    resetOn: usualReset,
  }),
  '27886': tracked('Windrose', gated),
  '27936': tracked('Subnautica 2', gated),
  '28196': title('WARDOGS', {
    triggers: ['multikill'],
    handles: SHOOTER,
    roles: usualRoles,
    resetOn: usualReset,
    ...gated,
  }),
  '46883': title('Roblox - Rivals', {
    triggers: ['multikill'],
    handles: FAST_SHOOTER,
    roles: { match_id: ['match_info/universe_id'] },
    ...gated,
  }),
}
