import type { TitleListing, GameTitle } from '../api/games-api.ts'

/** When and by whom it was made, and where it is sold. */
export const summaryOf = ({ releaseYear, developer, listings }: GameTitle) =>
  [releaseYear, developer, listings.map(({ source }) => source).join(', ')].filter(Boolean).join(' · ')

export const listingText = ({ source, name, releaseYear }: TitleListing) =>
  `${source} · ${name}${releaseYear ? ` (${releaseYear})` : ''}`
