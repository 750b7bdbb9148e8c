/*
 * Holds the games that the other parts look up, search and list. Three sources are joined once at
 * load: detailed made-up games, well-known names and the generated long list. Each set of facts
 * becomes a `Game` with one listing per shop, and two maps then index the result by listing id and
 * by name. Ids come from the position in the joined list, so a game inserted in the middle
 * renumbers those after it.
 */
import { nameKeyOf } from '../../../shared/game-title.ts'
import { plainName } from '../search/plain-text.ts'
import { moreGames } from './more-games.ts'
import type { Experience, Game, GameFacts, Listing } from './records.ts'

/** Made-up games with much content, and some well-known names so that searches find something. */
const madeUp: readonly GameFacts[] = [
  {
    name: 'Hollow Reach',
    source: 'STEAM',
    alsoOn: ['EPIC'],
    steamAppId: '9900101',
    picture: 'reach-1',
    cover: 'reach-cover',
    developer: 'Tin Choir',
    genres: ['Shooter'],
    priceInCents: 2499,
    score: 84,
    tags: ['CoOp', 'FirstPerson', 'Tactical'],
    themes: ['Space', 'Isolation'],
    releasedOn: '2025-02-18',
    trailer: 'reach-1',
    description: 'A station that stopped answering, and the people sent to ask again.',
  },
  {
    name: 'Dust Quorum',
    source: 'STEAM',
    steamAppId: '9900102',
    picture: 'quorum-1',
    cover: 'quorum-cover',
    developer: 'Second Vote',
    genres: ['Shooter', 'Competitive'],
    priceInCents: 0,
    score: 78,
    tags: ['Competitive', 'TeamBased'],
    themes: ['Desert', 'Politics'],
    releasedOn: '2024-09-03',
    trailer: 'quorum-1',
    description: 'Five against five in a town that wants neither.',
  },
  {
    name: 'Driftline 88',
    source: 'EPIC',
    alsoOn: ['STEAM', 'PLAYSTATION'],
    steamAppId: '9900103',
    picture: 'driftline-1',
    cover: 'driftline-cover',
    developer: 'Wet Tarmac',
    genres: ['Racing'],
    priceInCents: 1999,
    score: 81,
    tags: ['Arcade', 'Racing'],
    themes: ['Neon', 'City'],
    releasedOn: '2024-05-30',
    trailer: 'driftline-1',
    description: 'Night racing through cities that never close.',
  },
  {
    name: 'Emberwake',
    source: 'STEAM',
    alsoOn: ['PLAYSTATION', 'XBOX'],
    steamAppId: '9900104',
    picture: 'emberwake-1',
    cover: 'emberwake-cover',
    developer: 'Ashlight',
    genres: ['Action', 'RPG'],
    priceInCents: 3999,
    score: 92,
    tags: ['OpenWorld', 'ThirdPerson', 'Difficult'],
    themes: ['Fire', 'Ruins'],
    releasedOn: '2025-10-09',
    trailer: 'emberwake-2',
    description: 'Wake the fires. Mind what else wakes.',
  },
  {
    name: 'Saltmere',
    source: 'STEAM',
    alsoOn: ['NINTENDO'],
    otherPrices: { NINTENDO: { priceInCents: 1699, priceCurrency: 'EUR' } },
    steamAppId: '9900105',
    picture: 'saltmere-1',
    cover: 'saltmere-cover',
    developer: 'Low Tide',
    genres: ['Adventure'],
    priceInCents: 1799,
    score: 95,
    tags: ['Exploration', 'Relaxing', 'StoryDriven'],
    themes: ['Sea', 'Mystery'],
    releasedOn: '2025-06-12',
    trailer: 'saltmere-1',
    description: 'Islands that float, a bell under the sea, and a boat that leaks.',
  },
  {
    name: 'Longnight',
    source: 'STEAM',
    alsoOn: ['EPIC'],
    otherPrices: { EPIC: { priceInCents: 1999, priceCurrency: 'USD' } },
    steamAppId: '9900106',
    picture: 'longnight-1',
    cover: 'longnight-cover',
    developer: 'Polar Desk',
    genres: ['Survival'],
    priceInCents: 1499,
    score: 76,
    tags: ['Survival', 'Crafting'],
    themes: ['Winter', 'Solitude'],
    releasedOn: '2023-11-21',
    trailer: 'longnight-1',
    description: 'The sun left on Tuesday. You have wood for two nights.',
  },
  {
    name: 'Orbital Debt',
    source: 'EPIC',
    alsoOn: ['STEAM'],
    steamAppId: '9900107',
    picture: 'debt-1',
    cover: 'debt-cover',
    developer: 'Perigee',
    genres: ['Simulation', 'Action'],
    priceInCents: 2299,
    score: 88,
    tags: ['Management', 'Flying'],
    themes: ['Space', 'Money'],
    releasedOn: '2025-03-27',
    trailer: 'debt-2',
    description: 'Your ship is paid off in four hundred easy deliveries.',
  },
  {
    name: 'Pocket Derby',
    source: 'NINTENDO',
    picture: 'derby-1',
    cover: 'derby-cover',
    developer: 'Small Wheels',
    genres: ['Racing', 'Party'],
    priceInCents: 999,
    score: 71,
    tags: ['Party', 'Multiplayer'],
    themes: ['Toys'],
    releasedOn: '2024-12-05',
    trailer: 'derby-1',
    description: 'Karts the size of a thumb, grudges the size of a house.',
  },
  {
    name: 'Gloamwood',
    source: 'XBOX',
    picture: 'gloamwood-1',
    cover: 'gloamwood-cover',
    developer: 'Lantern Row',
    genres: ['Co-op', 'Horror'],
    priceInCents: 1299,
    score: 86,
    tags: ['CoOp', 'Horror', 'Survival'],
    themes: ['Forest', 'Night'],
    releasedOn: '2025-01-16',
    trailer: 'gloamwood-1',
    description: 'Keep the fire in. Keep the forest out. Keep count of who is left.',
  },
]

/**
 * These have no price, which is how `storeLinkOf` tells them from made-up games. Where an app id
 * is unknown but aliases follow, `undefined` keeps the aliases in fourth place.
 */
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

/** Experiences inside Roblox, by their ids there. */
const experiences: Readonly<Record<string, { name: string; picture: string }>> = {
  '4001': { name: 'Lantern Tycoon', picture: 'gloamwood-1' },
  '4002': { name: 'Blade Harbor', picture: 'saltmere-2' },
  '4003': { name: 'Obby of Regret', picture: 'derby-1' },
}

/**
 * The answer carries two ids: the one on the platform, such as '4001', and the same with a prefix,
 * 'roblox-4001'.
 */
export function findExperience(id: string): Experience | undefined {
  const name = experiences[id]?.name
  return name ? { ugcExperienceId: `roblox-${id}`, platformExperienceId: id, name } : undefined
}

/**
 * The picture isn't part of `Experience`, so it is looked up again by the platform's id.
 */
export const experiencePicture = ({ platformExperienceId: id }: Experience) => experiences[id]?.picture

/** Real games link to their page on Steam, made-up ones that cost something to an invented shop. */
function storeLinkOf({ name, priceInCents, steamAppId }: GameFacts, source: string) {
  // Both an unknown price and a price of 0 fail this test and go on to the next lines.
  if (priceInCents) return `https://shops.example/${source.toLowerCase()}/${nameKeyOf(name)}`
  // Comparing with `undefined` keeps the free made-up games out. Dust Quorum costs 0 and so gets
  // an empty link, although it has an app id.
  const isReal = priceInCents === undefined
  // The app id alone isn't enough: Rocket League has one, but its listing is for EPIC, so its link
  // stays empty.
  return isReal && source === 'STEAM' && steamAppId ? `https://store.steampowered.com/app/${steamAppId}` : ''
}

function priceOf({ priceInCents, otherPrices }: GameFacts, source: string) {
  // An unknown price differs from a price of 0, and only the latter counts as free.
  if (priceInCents === undefined) return { free: false, priceInCents: null, priceCurrency: null }
  // The shop's own price is spread last so that it replaces the main one. Saltmere costs 1799 in
  // USD on STEAM, but 1699 in EUR on NINTENDO. Where a shop has no price of its own, the spread
  // adds nothing.
  return { free: priceInCents === 0, priceInCents, priceCurrency: 'USD', ...otherPrices?.[source] }
}

/** The game's entries in all shops that sell it. Its main one comes first, the others have their own ids. */
const listingsOf = (game: GameFacts, id: string): Listing[] =>
  [game.source, ...(game.alsoOn ?? [])].map((source, index) => ({
    externalGameId: index === 0 ? id : `${id}-${source.toLowerCase()}`,
    source,
    storeId: source === 'STEAM' ? (game.steamAppId ?? null) : null,
    storeLink: storeLinkOf(game, source),
    ...priceOf(game, source),
  }))

/**
 * The order decides the ids. The 9 made-up games get 'game-1' to 'game-9', the well-known ones
 * start at 'game-10' and the generated ones at 'game-30'. It also decides which game comes first
 * in searches and pages.
 */
export const games: readonly Game[] = [
  ...madeUp,
  ...known.map(([name, source, steamAppId, aliases]) => ({ name, source, steamAppId, aliases })),
  ...moreGames,
].map((facts, index) => {
  const listings = listingsOf(facts, `game-${index + 1}`)
  // The main listing is spread over the facts, so the game itself carries that shop's id, link and
  // price, and an unknown price turns from undefined into null. The first listing exists because
  // `listingsOf` starts with the game's own source.
  return { ...facts, ...listings[0]!, aliases: facts.aliases ?? [], hashtag: nameKeyOf(facts.name), listings }
})

/**
 * Each listing id leads to a copy of the game with that shop's fields on top. 'game-3' gives
 * Driftline 88 as sold on EPIC, and 'game-3-steam' the same game with STEAM as its source. The
 * copies aren't the objects in `games`, so compare ids and not references.
 */
const byId = new Map(
  games.flatMap((game) => game.listings.map((listing) => [listing.externalGameId, { ...game, ...listing }] as const)),
)
/**
 * A later entry in a map replaces an earlier one with the same key. Going through the games
 * backwards therefore lets the one that stands first in the catalogue keep a shared name.
 * `toReversed` makes a copy, so `games` keeps its order.
 */
const byName = new Map(
  games.toReversed().flatMap((game) => [game.name, ...game.aliases].map((name) => [nameKeyOf(name), game] as const)),
)

/** Finds a game by its id in any shop. */
export const findGameById = (id: string | undefined): Game | undefined => byId.get(id ?? '')

/** Whether two ids belong to the same game, which has a different one in each shop. */
export const isSameGame = (oneId: string, otherId: string) =>
  oneId === otherId || (byId.get(oneId)?.hashtag ?? '') === byId.get(otherId)?.hashtag

/**
 * Needs the whole name or a whole alias, compared by key, whereas `searchGames` also accepts a
 * part. The result carries the fields of the main shop.
 */
export const findGame = (name: string | undefined): Game | undefined => byName.get(nameKeyOf(name ?? ''))

/**
 * Results keep the catalogue's order; there is no ranking by how well a name fits.
 */
export function searchGames(query: string, source?: string | null): Game[] {
  const key = plainName(query)
  // Every string includes the empty one, so without this line a query with nothing left to compare
  // would return the whole catalogue.
  if (!key) return []
  // Names and query go through the same `plainName`, otherwise the comparison would miss. Aliases
  // let a game turn up under a name that its own doesn't contain.
  const fits = (game: Game) => [game.name, ...game.aliases].some((name) => plainName(name).includes(key))
  // The source is compared with the main shop: Driftline 88 is found for EPIC, not for STEAM. Null
  // or an empty source leaves the shop open.
  return games.filter((game) => fits(game) && (!source || game.source === source))
}
