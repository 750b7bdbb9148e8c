/*
 * Puts the facts about a game title, or about one of its listings, into a single line of text.
 */
import type { TitleListing, GameTitle } from '../api/games-api.ts'

/**
 * Missing parts vanish along with their separator: 2015, no developer and listings from A and B
 * give "2015 · A, B".
 */
export const summaryOf = ({ releaseYear, developer, listings }: GameTitle) =>
  [releaseYear, developer, listings.map(({ source }) => source).join(', ')].filter(Boolean).join(' · ')

export const listingText = ({ source, name, releaseYear }: TitleListing) =>
  `${source} · ${name}${releaseYear ? ` (${releaseYear})` : ''}`
