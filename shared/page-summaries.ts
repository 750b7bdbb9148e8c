/** What links to a page show of it, in chats and among search results. */
export interface PageSummary {
  readonly title: string
  readonly description: string
  /** The address of a picture. */
  readonly image?: Text
  /**
   * Set only by `profileSummary` and `articleSummary`; in the other summaries the key is absent.
   */
  readonly ogType?: 'article' | 'profile'
}

type Text = string | null | undefined

interface Named {
  readonly displayName: string
}

interface Media {
  readonly mediaType: 'IMAGE' | 'VIDEO'
  readonly mediaLink: string
  readonly posterUrl?: Text
}

interface Game {
  readonly name: string
  readonly description?: Text
  readonly storeImageUrl?: Text
  readonly iconUrl?: Text
}

const MOST_STARS = 5

/**
 * An empty title falls back just as a missing one does. Without a game name, `filter(Boolean)`
 * drops the gap, so the description has no leading dot.
 */
export const clipSummary = (clip: {
  title?: Text
  gameName?: Text
  /**
   * Only 'IMAGE' makes `clipUrl` the picture. Any other value, also null, leads to `posterUrl`,
   * which may be missing.
   */
  mediaKind?: Text
  clipUrl: string
  posterUrl?: Text
  ownerDisplayName: string
}): PageSummary => ({
  title: clip.title || `Clip by ${clip.ownerDisplayName}`,
  description: [clip.gameName, `Shared by ${clip.ownerDisplayName}`].filter(Boolean).join(' · '),
  image: clip.mediaKind === 'IMAGE' ? clip.clipUrl : clip.posterUrl,
})

export const postSummary = (post: {
  title?: Text
  caption?: Text
  author: Named
  /**
   * The first entry that yields an address wins, so a video without a poster followed by an image
   * shows the image.
   */
  media: readonly Media[]
}): PageSummary => ({
  title: post.title || `Post by ${post.author.displayName}`,
  description: post.caption || `${post.author.displayName} on Kestova`,
  image: post.media.map((each) => (each.mediaType === 'IMAGE' ? each.mediaLink : each.posterUrl)).find(Boolean),
})

/**
 * The bio is trimmed before the fallback is chosen, so one of spaces alone counts as missing. The
 * banner goes before the profile picture.
 */
export const profileSummary = (
  profile: Named & { bio?: Text; bannerImageLink?: Text; profilePictureLink?: Text },
): PageSummary => ({
  title: profile.displayName,
  description: profile.bio?.trim() || `${profile.displayName} on Kestova — game reviews, playlists, and activity.`,
  image: profile.bannerImageLink || profile.profilePictureLink,
  ogType: 'profile',
})

export const playlistSummary = (playlist: {
  title: string
  description?: Text
  coverImageLink?: Text
  user: Named
}): PageSummary => ({
  title: playlist.title,
  description: playlist.description || `Playlist by ${playlist.user.displayName}`,
  image: playlist.coverImageLink,
})

export const reviewSummary = (review: {
  /**
   * A rating of 3 gives ★★★☆☆. `repeat` drops fractions, so 3.5 looks the same, and throws a
   * RangeError below zero. Above 5 nothing is padded or cut.
   */
  rating: number
  comment?: Text
  user: Named
  externalGame?: Game | null | undefined
}): PageSummary => ({
  title: `${review.externalGame?.name ?? 'Game'}, reviewed by ${review.user.displayName}`,
  description: `${'★'.repeat(review.rating).padEnd(MOST_STARS, '☆')} ${review.comment ?? ''}`,
  image: review.externalGame?.storeImageUrl || review.externalGame?.iconUrl,
})

export const activitySummary = (activity: {
  title: string
  description?: Text
  customImageLink?: Text
  /**
   * Used twice: its title goes before the host when there is no description, and its cover serves
   * when there is no custom image.
   */
  game?: { readonly gameTitle: string; readonly coverImageLink?: Text } | null | undefined
  host: Named
}): PageSummary => ({
  title: activity.title,
  description:
    activity.description ||
    [activity.game?.gameTitle, `Hosted by ${activity.host.displayName}`].filter(Boolean).join(' · '),
  image: activity.customImageLink || activity.game?.coverImageLink,
})

export const stylePackSummary = (pack: {
  name: string
  description?: Text
  author?: Named | null | undefined
  /**
   * Previews without a poster are passed over; if none has one, `image` is undefined.
   */
  previews: readonly { readonly posterUrl?: Text }[]
}): PageSummary => ({
  title: pack.name,
  description: pack.description || `Template by ${pack.author?.displayName ?? 'a player'}`,
  image: pack.previews.find(({ posterUrl }) => posterUrl)?.posterUrl,
})

export const articleSummary = (article: {
  title: string
  excerpt?: Text
  coverImageLink?: Text
  owningUser: Named
}): PageSummary => ({
  title: article.title,
  description: article.excerpt || `By ${article.owningUser.displayName}`,
  image: article.coverImageLink,
  ogType: 'article',
})

/**
 * As in `profileSummary`, a description of spaces alone gives way to the fallback. The icon serves
 * only when there is no store image.
 */
export const gameSummary = (game: Game): PageSummary => ({
  title: game.name,
  description: game.description?.trim() || `${game.name} on Kestova`,
  image: game.storeImageUrl || game.iconUrl,
})
