/*
 * Builds the titles and shop listings that game matching starts with. The catalogue gives the
 * plain cases, and `arrival` makes the doubtful ones: names that exist twice and names that are
 * too short. Titles and listings are tied together by `titleId`, which comes from a position in a
 * list, so two separate runs of `samples` still fit each other.
 */
import { pick } from '../data/sample-random.ts'
import { games } from '../games/catalogue.ts'
import type { Game } from '../games/records.ts'
import type { GameTitle, ReviewReason, TitleListing } from './records.ts'

interface Samples {
  titles: GameTitle[]
  listings: TitleListing[]
}

const SHOPS = ['EPIC', 'XBOX', 'PLAYSTATION', 'NINTENDO']
const CASE_EVERY = 10

/**
 * Takes the first four characters of the date, so '2025-02-18' gives 2025; a game without a date
 * gives null.
 */
const yearOf = ({ releasedOn }: Game) => (releasedOn ? Number(releasedOn.slice(0, 4)) : null)

/** The shops' entries for all games in the catalogue, with one title for each game. */
function listedGames(): Samples {
  // The id counts from 1 by position in `games`. The listings below build it with the same
  // formula, and both must change together.
  const titles = games.map((game, index): GameTitle => ({
    titleId: `title-${index + 1}`,
    canonicalName: game.name,
    releaseYear: yearOf(game),
    developer: game.developer ?? null,
    reviewReason: null,
    isSettled: false,
  }))
  // A game in three shops yields three listings that share one title.
  const listings = games.flatMap((game, index) =>
    game.listings.map(({ externalGameId, source }): TitleListing => ({
      externalGameId,
      source,
      name: game.name,
      releaseYear: yearOf(game),
      developer: game.developer ?? null,
      titleId: `title-${index + 1}`,
    })),
  )
  return { titles, listings }
}

/** A title from the last import, with its entries. */
function arrival(
  id: string,
  title: Pick<GameTitle, 'canonicalName' | 'releaseYear' | 'developer' | 'reviewReason'>,
  ...listed: readonly (readonly [source: string, name: string])[]
): Samples {
  const { releaseYear, developer } = title
  return {
    titles: [{ ...title, titleId: `title-${id}`, isSettled: false }],
    listings: listed.map(([source, name], index) => ({
      externalGameId: `listing-${id}-${index + 1}`,
      source,
      name,
      releaseYear,
      developer,
      titleId: `title-${id}`,
    })),
  }
}

/** Games whose name also exists in another shop. Only staff can decide whether they are the same. */
function sameNames(): Samples[] {
  // Among the catalogue's games, this leaves the generated ones: the made-up ones with much
  // content have pictures, and the well-known ones have no developer.
  const known = games.filter(({ developer, picture }) => developer && !picture)
  // Takes positions 4, 14, 24 and so on. The `index` in the next step counts these chosen games
  // from 0, not their places in the catalogue.
  return known
    .filter((_, index) => index % CASE_EVERY === 4)
    .map((game, index) => {
      const isVague = index % 3 === 0
      const reviewReason: ReviewReason = isVague ? 'INSUFFICIENT_EVIDENCE' : 'AMBIGUOUS_MATCH'
      const shop = pick(SHOPS, 'arrival', game.name)
      // Index 0 is vague, with neither year nor developer. Index 1 gets the real developer and a
      // year one too late, index 2 another developer, a year two too late and a second listing.
      const title = {
        canonicalName: game.name,
        releaseYear: isVague ? null : (yearOf(game) ?? 0) + (index % 4),
        // For some of them, the shop has told the developer since, so the next job joins them.
        developer: isVague ? null : index % 5 === 1 ? (game.developer ?? null) : 'Harbour & Sons',
        reviewReason,
      }
      // Leaves out the shop already used, so the edition is listed in a different one.
      const others = SHOPS.filter((each) => each !== shop)
      const edition = [pick(others, 'edition', game.name), `${game.name}: Complete Edition`] as const
      return arrival(`case-${index + 1}`, title, [shop, game.name], ...(index % 4 === 2 ? [edition] : []))
    })
}

const shortNames = ['Io', 'Ash', 'Vex', 'Hum', 'Tor', 'Nib', 'Ulm']

const withShortNames = () =>
  shortNames.flatMap((name, index) => {
    const title = { canonicalName: name, releaseYear: 2018 + index, reviewReason: 'NAME_TOO_SHORT' as const }
    // The title in question has two listings with one developer. Names at even positions also get
    // a rival title on XBOX without developer or reason, so 'Io' has one and 'Ash' has none.
    return [
      arrival(`short-${index + 1}`, { ...title, developer: 'Mild Weather' }, ['STEAM', name], ['EPIC', name]),
      ...(index % 2 === 0
        ? [arrival(`short-other-${index + 1}`, { ...title, developer: null, reviewReason: null }, ['XBOX', name])]
        : []),
    ]
  })

/** Entries from last night that no job has processed yet. */
const unassigned = (): TitleListing[] =>
  games.slice(-6).map((game, index) => ({
    externalGameId: `listing-new-${index + 1}`,
    source: 'PLAYSTATION',
    name: game.name,
    releaseYear: yearOf(game),
    developer: index % 2 === 0 ? (game.developer ?? null) : null,
    titleId: null,
  }))

/**
 * A function rather than a constant, so a caller gets new objects and can change them without
 * affecting the next caller.
 */
const samples = () => [listedGames(), ...sameNames(), ...withShortNames()]

export const sampleTitles = () => samples().flatMap(({ titles }) => titles)
/**
 * The unassigned listings are added here and not in `samples`, because they have no title to go
 * with them.
 */
export const sampleListings = () => [...samples().flatMap(({ listings }) => listings), ...unassigned()]
