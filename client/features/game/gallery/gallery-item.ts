/*
 * Turns a game into the list of media for its gallery: at most one picture and one trailer, and an
 * empty list if it has neither. The picture also serves as the trailer's poster.
 */
import type { Game } from '../../../domain/games/game.ts'
import { trailerKind } from '../../../domain/games/trailer/trailer-embed.ts'

export type GalleryItem =
  | { readonly kind: 'image'; readonly url: string }
  | {
      readonly kind: 'video'
      readonly url: string
      readonly source: string
      /** Shown until the video plays. */
      readonly posterUrl?: string | undefined
    }

/** The game's picture, then its trailer. */
export function galleryOf({ storeImageUrl, trailerVideoUrl, trailerSource }: Game): readonly GalleryItem[] {
  const items: GalleryItem[] = []
  if (storeImageUrl) items.push({ kind: 'image', url: storeImageUrl })
  if (trailerVideoUrl) {
    // An empty source counts as missing too; the kind is then worked out from the address.
    const source = trailerSource || trailerKind(trailerVideoUrl)
    items.push({ kind: 'video', url: trailerVideoUrl, source, posterUrl: storeImageUrl ?? undefined })
  }
  return items
}
