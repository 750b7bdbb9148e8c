const NAMES: Readonly<Record<string, string>> = {
  STEAM: 'Steam',
  EPIC: 'Epic Games',
  NINTENDO: 'Nintendo',
  XBOX: 'Xbox',
  PLAYSTATION: 'PlayStation',
  STANDALONE: 'Standalone',
}

/** The shop or console behind a game's entry, as players know it. */
export const gameSourceLabel = (source: string) => NAMES[source] ?? source

/** Where games are sold, in the order in which screens offer them. */
export const storeSources = ['STEAM', 'EPIC', 'NINTENDO', 'XBOX', 'PLAYSTATION'] as const

/** Such games come from no shop, so none is named. */
export const isStandaloneSource = (source: unknown) => String(source).toUpperCase() === 'STANDALONE'
