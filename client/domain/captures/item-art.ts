import type { ArtMap, GameArt } from '../games/art/game-art.ts'
import { normalizeGameName } from '../games/game-names.ts'
import type { LibraryItem } from './items.ts'

// Returns the same object for the same picture, so that components aren't updated for nothing.
const covers = new Map<string, GameArt>()
function coverArt(url: string): GameArt {
  const art = covers.get(url) ?? { url, kind: 'cover' as const }
  covers.set(url, art)
  return art
}

export function artOf(item: LibraryItem, art: ArtMap): GameArt | undefined {
  const known = art.get(normalizeGameName(item.game))
  return known ?? (item.kind === 'clip' && item.coverUrl ? coverArt(item.coverUrl) : undefined)
}
