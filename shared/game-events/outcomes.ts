/*
 * Describes how a won match is recognised in each game: by an event alone, by an event together
 * with an info, or by comparing scores. Most rows come from toldByInfo, which assumes the usual
 * match_info paths and lets a row replace single fields. Apex Legends replaces its events,
 * required info and reset rules together, because its match events lie under match_state. The
 * tests hold each name against the game's catalogue entry, and a row gated here must be gated
 * there too.
 */
import { changes, eventsAt, fires, type OutcomeTitle } from './title-records.ts'

/**
 * One list shared by many rows. A row that passes its own fields replaces it entirely, so those
 * that only want to add one spread it first: Deadlock ends up with six fields, these five and
 * characterName. Street Fighter 6 does not spread it and keeps just gameMode and characterName.
 */
const USUAL_FIELDS = ['mapName', 'gameMode', 'kills', 'deaths', 'assists']

/** An info says how the match went, and an event ends it. */
const toldByInfo = (name: string, facts: Partial<OutcomeTitle> = {}): OutcomeTitle => ({
  name,
  derivation: 'event+context',
  events: eventsAt('match_info/match_end'),
  requires: ['match_info/match_outcome'],
  resetOn: [...fires('match_info/match_start', 'match_info/match_end'), ...changes('match_info/pseudo_match_id')],
  fields: USUAL_FIELDS,
  ...facts,
})

/** The games in which a won match is recognised, by game id. */
export const outcomeTitles: Readonly<Record<string, OutcomeTitle>> = {
  '10798': {
    name: 'Rocket League',
    derivation: 'score',
    events: eventsAt('match/matchEnd'),
    requires: [],
    resetOn: [...fires('match/matchStart', 'match/matchEnd'), ...changes('match_info/pseudo_match_id')],
    fields: ['gameMode', 'mapName', 'teamScore', 'opponentScore', 'rank'],
    scoreOutcome: {
      start: ['match/matchStart'],
      self: ['stats/teamGoal'],
      opponent: ['stats/opposingTeamGoal'],
      scoreboard: ['teamsScore/team1_score', 'teamsScore/team2_score'],
    },
    rankProgress: { self: 'me/name', ranks: 'playersInfo/players_rank', ranked: 'matchInfo/ranked' },
  },
  '10826': {
    name: "Tom Clancy's Rainbow Six: Siege",
    derivation: 'event',
    events: eventsAt('match/matchOutcome'),
    requires: [],
    resetOn: [...fires('match/matchOutcome'), ...changes('match_info/pseudo_match_id')],
    fields: USUAL_FIELDS,
  },
  '10844': toldByInfo('Overwatch 2'),
  '21404': toldByInfo('Splitgate: Arena Warfare', { runtimeGated: true }),
  '21566': toldByInfo('Apex Legends', {
    events: eventsAt('match_state/match_end'),
    requires: ['match_info/victory'],
    resetOn: [...fires('match_state/match_start', 'match_state/match_end'), ...changes('match_info/pseudo_match_id')],
  }),
  '21640': toldByInfo('Valorant'),
  '21876': toldByInfo('Call of Duty: Vanguard'),
  '22328': toldByInfo('Call of Duty: Modern Warfare II'),
  '22730': toldByInfo('Counter-Strike Global Offensive 2'),
  '22894': toldByInfo('Street Fighter 6', { fields: ['gameMode', 'characterName'] }),
  '24482': toldByInfo('Deadlock', { fields: [...USUAL_FIELDS, 'characterName'] }),
  '24890': toldByInfo('Marvel Rivals', { fields: [...USUAL_FIELDS, 'characterName'] }),
  '26120': {
    name: 'Rematch',
    derivation: 'score',
    events: eventsAt('match_info/match_end'),
    requires: [],
    resetOn: fires('match_info/match_start', 'match_info/match_end'),
    fields: ['gameMode', 'teamScore', 'opponentScore'],
    scoreOutcome: {
      start: ['match_info/match_start'],
      self: ['match_info/team_goal'],
      opponent: ['match_info/opponent_goal'],
      scoreboard: ['match_info/score'],
      presence: { key: 'game_info/scene', outOfMatch: ['lobby'] },
    },
  },
}
