/*
 * Turns what a game tells about its match into a few fixed fields with values that players can
 * read. A key is first mapped to a field, or to undefined when it belongs to none. That field then
 * decides how the value is read: as a number, as short text, or through the tables for VALORANT. A
 * value that can't be used gives undefined, not the raw value.
 */
import { normaliseKey } from '../../../shared/game-events/keys.ts'
import { objectOf, readNumber } from './payload.ts'

const VALORANT = '21640'

const fieldNames = {
  kills: 'kills',
  eliminations: 'kills',
  deaths: 'deaths',
  assists: 'assists',
  score: 'score',
  arenascore: 'score',
  map: 'mapName',
  mapname: 'mapName',
  arena: 'mapName',
  gamemode: 'gameMode',
  modename: 'gameMode',
  matchtype: 'gameMode',
  charactername: 'characterName',
  character: 'characterName',
  hero: 'characterName',
} as const

export type MatchField = (typeof fieldNames)[keyof typeof fieldNames]

const NUMERIC: ReadonlySet<MatchField> = new Set(['kills', 'deaths', 'assists', 'score'])

/** The names under which the game's files know its maps. */
const valorantMaps: Readonly<Record<string, string>> = {
  infinity: 'Abyss',
  triad: 'Haven',
  duality: 'Bind',
  bonsai: 'Split',
  ascent: 'Ascent',
  port: 'Icebox',
  foxtrot: 'Breeze',
  canyon: 'Fracture',
  pitt: 'Pearl',
  jam: 'Lotus',
  juliett: 'Sunset',
  rook: 'Corrode',
  hurm_alley: 'District',
  hurm_yard: 'Piazza',
  hurm_bowl: 'Kasbah',
  hurm_helix: 'Drift',
  hurm_hightide: 'Glitch',
}

const valorantModes: Readonly<Record<string, string>> = {
  'quick bomb': 'Spike Rush',
  deathmatch: 'Deathmatch',
  escalation: 'Escalation',
  swift: 'Swiftplay',
  'team deathmatch': 'Team Deathmatch',
}

/**
 * The names come from the game, so only own properties count. A name such as "constructor" would
 * otherwise find something inherited.
 */
const lookUp = (names: Readonly<Record<string, string>>, name: string) =>
  Object.hasOwn(names, name) ? names[name] : undefined

function valorantMode(text: string): string | undefined {
  const { mode, custom, ranked } = objectOf(text) ?? {}
  if (custom === true) return 'Custom Game'
  if (typeof mode !== 'string') return undefined
  // Spelled "quick_bomb" or "quick bomb".
  const name = mode.toLowerCase().replaceAll('_', ' ')
  // The flag may be text or a number: {"mode":"bomb","ranked":"1"} gives Competitive, and a bomb
  // mode without it gives Unrated.
  if (name === 'bomb') return ranked === '1' || ranked === 1 ? 'Competitive' : 'Unrated'
  return lookUp(valorantModes, name)
}

export function shortName(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : ''
  return text.length >= 1 && text.length <= 60 ? text : undefined
}

export function contextFieldFor(key: string): MatchField | undefined {
  const name = normaliseKey(key)
  return Object.hasOwn(fieldNames, name) ? fieldNames[name as keyof typeof fieldNames] : undefined
}

/** A field of the match's record, in the names that players know. */
export function contextValue(owGameId: string, field: MatchField, value: unknown): string | number | undefined {
  if (NUMERIC.has(field)) return readNumber(value)
  // The mode may come as JSON text or as a record, but valorantMode takes text. Null replaces
  // undefined, for which JSON.stringify gives no string.
  if (owGameId === VALORANT && field === 'gameMode')
    return valorantMode(typeof value === 'string' ? value : JSON.stringify(value ?? null))
  const name = shortName(value)
  if (!name || /^\d+$/.test(name)) return undefined
  // "Triad" becomes Haven, while a map that the table lacks gives undefined.
  return owGameId === VALORANT && field === 'mapName' ? lookUp(valorantMaps, name.toLowerCase()) : name
}
