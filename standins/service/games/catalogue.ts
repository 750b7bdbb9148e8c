import { nameKeyOf } from '../../../shared/game-title.ts'
import type { Experience, Game } from './records.ts'

/** The made-up games that fill the samples with play, and well-known names so that look-ups find something. */
const madeUp: readonly Omit<Game, 'externalGameId' | 'hashtag' | 'aliases'>[] = [
  {
    name: 'Hollow Reach',
    source: 'STEAM',
    steamAppId: '9900101',
    picture: 'reach-1',
    developer: 'Tin Choir',
    genres: ['Shooter'],
    description: 'A station that stopped answering, and the people sent to ask again.',
  },
  {
    name: 'Dust Quorum',
    source: 'STEAM',
    steamAppId: '9900102',
    picture: 'quorum-1',
    developer: 'Second Vote',
    genres: ['Shooter', 'Competitive'],
    description: 'Five against five in a town that wants neither.',
  },
  {
    name: 'Driftline 88',
    source: 'EPIC',
    picture: 'driftline-1',
    developer: 'Wet Tarmac',
    genres: ['Racing'],
    description: 'Night racing through cities that never close.',
  },
  {
    name: 'Emberwake',
    source: 'STEAM',
    steamAppId: '9900104',
    picture: 'emberwake-1',
    developer: 'Ashlight',
    genres: ['Action', 'RPG'],
    description: 'Wake the fires. Mind what else wakes.',
  },
  {
    name: 'Saltmere',
    source: 'STEAM',
    steamAppId: '9900105',
    picture: 'saltmere-1',
    developer: 'Low Tide',
    genres: ['Adventure'],
    description: 'Islands that float, a bell under the sea, and a boat that leaks.',
  },
  {
    name: 'Longnight',
    source: 'STEAM',
    steamAppId: '9900106',
    picture: 'longnight-1',
    developer: 'Polar Desk',
    genres: ['Survival'],
    description: 'The sun left on Tuesday. You have wood for two nights.',
  },
  {
    name: 'Orbital Debt',
    source: 'EPIC',
    picture: 'debt-1',
    developer: 'Perigee',
    genres: ['Simulation', 'Action'],
    description: 'Your ship is paid off in four hundred easy deliveries.',
  },
  {
    name: 'Pocket Derby',
    source: 'NINTENDO',
    picture: 'derby-1',
    developer: 'Small Wheels',
    genres: ['Racing', 'Party'],
    description: 'Karts the size of a thumb, grudges the size of a house.',
  },
  {
    name: 'Gloamwood',
    source: 'XBOX',
    picture: 'gloamwood-1',
    developer: 'Lantern Row',
    genres: ['Co-op', 'Horror'],
    description: 'Keep the fire in. Keep the forest out. Keep count of who is left.',
  },
]

const known: readonly [name: string, source: string, steamAppId?: string | undefined, aliases?: readonly string[]][] = [
  ['Counter-Strike 2', 'STEAM', '730', ['cs2', 'Counter-Strike Global Offensive 2']],
  ['Counter-Strike: Global Offensive', 'STEAM', undefined, ['csgo']],
  ['Apex Legends', 'STEAM', '1172470'],
  ['Valorant', 'EPIC'],
  ['League of Legends', 'STANDALONE'],
  ['Rocket League', 'EPIC', '252950'],
  ['Dota 2', 'STEAM', '570'],
  ['Fortnite', 'EPIC'],
  ['Overwatch 2', 'STEAM', '2357570'],
  ['Marvel Rivals', 'STEAM', '2767030'],
  ['Deadlock', 'STEAM', '1422450'],
  ['Minecraft', 'STANDALONE'],
  ['Roblox', 'STANDALONE'],
  ['Palworld', 'STEAM', '1623730'],
  ['Path of Exile 2', 'STEAM', '2694490'],
  ["Tom Clancy's Rainbow Six Siege", 'STEAM', '359550', ["Tom Clancy's Rainbow Six: Siege", 'Rainbow Six Siege']],
  ["PLAYERUNKNOWN'S BATTLEGROUNDS", 'STEAM', '578080', ['PUBG', 'PUBG: BATTLEGROUNDS']],
  ['ARC Raiders', 'STEAM', '1808500'],
  ['Street Fighter 6', 'STEAM', '1364780'],
  ['Rematch', 'STEAM', '2138720'],
]

/** Experiences that players made inside Roblox, by its own id. */
const experiences: Readonly<Record<string, string>> = {
  '4001': 'Lantern Tycoon',
  '4002': 'Blade Harbor',
  '4003': 'Obby of Regret',
}

export function findExperience(id: string): Experience | undefined {
  const name = experiences[id]
  return name ? { ugcExperienceId: `roblox-${id}`, platformExperienceId: id, name } : undefined
}

export const games: readonly Game[] = [
  ...madeUp.map((game) => ({ ...game, aliases: [] })),
  ...known.map(([name, source, steamAppId, aliases = []]) => ({
    name,
    source,
    aliases,
    ...(steamAppId && { steamAppId }),
  })),
].map((game, index) => ({ ...game, externalGameId: `game-${index + 1}`, hashtag: nameKeyOf(game.name) }))

export function findGame(name: string | undefined): Game | undefined {
  const key = nameKeyOf(name ?? '')
  return key ? games.find((game) => [game.name, ...game.aliases].some((each) => nameKeyOf(each) === key)) : undefined
}
