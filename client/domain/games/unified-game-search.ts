/*
 * Reduces search hits to the fields a list of games needs and writes the line of shops under each
 * name. The mapping prepares platformLabels, which formatGamePlatforms later joins.
 */
import { gameSourceLabel, isStandaloneSource } from './game-sources.ts'
import type { ExternalGame } from './games-api.ts'

type GamePlatform = Pick<ExternalGame, 'externalGameId' | 'source' | 'storeId' | 'storeLink'>

export interface UnifiedGameEntry extends ExternalGame {
  /** Where else the game is sold, by name. */
  readonly platformLabels: readonly string[]
  readonly platforms: readonly GamePlatform[]
}

/** Search hits as game entries; hits without a game are left out. */
export const mapUnifiedSearchHits = (
  hits: readonly { readonly externalGame?: ExternalGame | null }[],
): UnifiedGameEntry[] =>
  hits.flatMap(({ externalGame }) => {
    // An empty array adds nothing to what flatMap returns, so the hit disappears.
    if (!externalGame) return []
    const { externalGameId, name, storeId, storeLink, storeImageUrl, iconUrl, source, platforms = [] } = externalGame
    // Standalone sources are kept out of the labels only; platforms still lists them.
    const named = platforms.filter((platform) => !isStandaloneSource(platform.source))
    return {
      externalGameId,
      name,
      storeId,
      storeLink,
      storeImageUrl,
      iconUrl,
      source,
      platformLabels: named.map((platform) => gameSourceLabel(platform.source)).filter(Boolean),
      platforms: platforms.map((each) => ({
        externalGameId: each.externalGameId,
        source: each.source,
        storeId: each.storeId,
        storeLink: each.storeLink,
      })),
    }
  })

/** The line under a game's name. */
export function formatGamePlatforms({ platformLabels, source }: UnifiedGameEntry): string {
  // Labels win over the entry's own source: A and B give "A · B". The source is named only when
  // there are none.
  if (platformLabels.length > 0) return platformLabels.join(' · ')
  return isStandaloneSource(source) ? '' : gameSourceLabel(source)
}
