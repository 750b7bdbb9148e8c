/** How a game names its modes, and what counts in them. */
export interface TitleModes {
  /** The info that names the mode, in normalised form. */
  key: string
  /** Modes in which five kills in a round are an ace; their kills count by round. */
  aceModes: ReadonlySet<string>
  /** Further modes in which kills count by round. */
  roundModes: ReadonlySet<string>
}

export const titleModes: Readonly<Record<string, TitleModes>> = {
  '22730': {
    key: 'modename',
    aceModes: new Set(['competitive', 'premier']),
    roundModes: new Set(['casual', 'scrimcomp2v2', 'retakes']),
  },
  '21640': {
    key: 'gamemode',
    aceModes: new Set(['bomb', 'swift', 'swiftplay', 'quickbomb', 'spikerush']),
    roundModes: new Set(),
  },
  '10826': { key: 'gamemode', aceModes: new Set(), roundModes: new Set() },
}

export const hasAceModes = (owGameId: string) => (titleModes[owGameId]?.aceModes.size ?? 0) > 0
