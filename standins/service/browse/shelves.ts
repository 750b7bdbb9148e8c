/*
 * Describes posts, players, playlists and reviews in one common form, so that the browse routes
 * can list any of them. A shelf supplies its rows, the texts and games to search by, the possible
 * orders and the view. Rows must already be limited to what the viewer may see and come newest
 * first, because the sorting relies on that order for equal ranks.
 */
import type { Viewer } from '../people/records.ts'
import type { Playlist } from '../playlists/records.ts'
import { playlistSummary } from '../playlists/views.ts'
import type { Post } from '../posts/records.ts'
import { postView, reactionView } from '../posts/views.ts'
import { themeView } from '../profiles/theme.ts'
import type { Review } from '../reviews/records.ts'
import { reviewItemView } from '../reviews/views.ts'
import type { Service } from '../topics.ts'

/** One kind of content in the lists: how to find, sort and show it. */
export interface Shelf<Row, View = unknown> {
  /** Everything that the viewer may see, newest first. */
  rowsFor(viewer: Viewer): readonly Row[]
  /** Whether it is by somebody whom the viewer follows or may know. */
  isNear(viewer: Viewer, row: Row): boolean
  textsOf(row: Row): readonly (string | undefined)[]
  /**
   * Undefined entries are allowed, for items that name no game.
   */
  gamesOf(row: Row): readonly (string | undefined)[]
  /** The possible orders by name; the first is the default. Higher numbers come first, then newer items. */
  readonly orders: Readonly<Record<string, (row: Row) => number>>
  view(row: Row, viewer: Viewer): View
}

const HOUR_MS = 3_600_000
const RECENT_POSTS = 3
/**
 * Gives all rows the same rank, which leaves them in the order of `rowsFor`.
 */
const newest = () => 0

/**
 * No viewer is needed, as only the total is used.
 */
const likesOf = (post: Post) => reactionView(post, undefined).likeCount

export const postShelf = (service: Service) =>
  ({
    rowsFor: (viewer) => service.posts.offeredTo(viewer),
    isNear: (viewer, { authorId }) => service.follows.isFollowing(viewer, authorId),
    textsOf: ({ title, caption }) => [title, caption],
    gamesOf: ({ gameId }) => [gameId],
    orders: {
      // Likes count for less as a post ages. Ten likes after two hours give 10 / 4 ** 1.5 = 1.25,
      // after seven hours 10 / 9 ** 1.5, about 0.37. The added 2 keeps a brand-new post from being
      // divided by zero.
      TRENDING: (post) => likesOf(post) / (2 + (service.now() - Date.parse(post.createdAt)) / HOUR_MS) ** 1.5,
      RECENT: newest,
      POPULAR: likesOf,
    },
    view: (post, viewer) => postView(service, post, viewer),
  }) satisfies Shelf<Post>

type Profile = ReturnType<Service['people']['listFor']>[number]

export const playerShelf = ({ people, profiles, posts, follows, files }: Service) =>
  ({
    rowsFor: (viewer) => people.listFor(viewer),
    /** By somebody whom the viewer may know, as a friend of friends. */
    isNear: (viewer, { user: { userId } }) =>
      viewer !== undefined &&
      viewer.userId !== userId &&
      !follows.isFollowing(viewer, userId) &&
      follows.mutualFriendCount(viewer.userId, userId) > 0,
    textsOf: ({ user }) => [user.displayName],
    // Players have no games, so a list filtered by games contains none of them.
    gamesOf: () => [],
    orders: { POPULAR: ({ followerCount }) => followerCount ?? 0, RECENT: newest },
    view(profile, viewer) {
      // Limited to what this viewer may see, so both the number of posts and the previews can
      // differ between viewers.
      const own = posts.visibleBy(profile.user.userId, viewer)
      const recentPosts = own.slice(0, RECENT_POSTS).map(({ postId, media: [first] }) => {
        // A poster is preferred. Without one, an image stands for itself, while any other first
        // medium, or none, leaves the post without a picture.
        const picture = first?.poster ?? (first?.mediaType === 'IMAGE' ? first.file : undefined)
        return { postId, imageUrl: picture ? files.address(picture) : null, thumbHash: undefined }
      })
      const { user } = profile
      // The theme is left out if the viewer may not read this player's profile.
      const theme = people.mayRead(viewer, user.userId) ? profiles.pageOf(user.userId).theme : undefined
      // The card's border colour is the avatar's, repeated under the name that the card uses.
      const profileTheme = theme && { ...themeView(theme), userCardAvatarBorderColor: theme.avatarBorderColor }
      return { ...profile, user: { ...user, profileTheme }, postCount: own.length, recentPosts }
    },
  }) satisfies Shelf<Profile>

export const playlistShelf = (service: Service) =>
  ({
    // Private playlists are removed even for their owner, because these are lists of what the
    // community shares. Sorting here provides the newest-first order that a shelf needs.
    rowsFor: (viewer) =>
      service.playlists
        .visibleTo(viewer)
        .filter(({ isPrivate }) => !isPrivate)
        .toSorted((a, b) => b.createdAt.localeCompare(a.createdAt)),
    isNear: (viewer, { ownerId }) => service.follows.isFollowing(viewer, ownerId),
    textsOf: ({ title, description }) => [title, description],
    // A playlist can have many games, and being about one of them is enough for the filter.
    gamesOf: ({ items }) => items.map(({ externalGameId }) => externalGameId),
    orders: { POPULAR: ({ likerIds }) => likerIds.length, RECENT: newest },
    view: (playlist, viewer) => playlistSummary(service, playlist, viewer),
  }) satisfies Shelf<Playlist>

/**
 * `LOWEST_RATED` turns the sign round, because higher ranks come first: two stars become -2 and so
 * stand before five stars with -5.
 */
export const reviewShelf = (service: Service) =>
  ({
    // Nothing is sorted here, so this shelf depends on the order in which the reviews arrive.
    rowsFor: (viewer) => service.reviews.visibleTo(viewer),
    isNear: (viewer, { userId }) => service.follows.isFollowing(viewer, userId),
    textsOf: ({ comment }) => [comment],
    gamesOf: ({ externalGameId }) => [externalGameId],
    orders: { RECENT: newest, POPULAR: ({ rating }) => rating, LOWEST_RATED: ({ rating }) => -rating },
    view: (review, viewer) => reviewItemView(service, review, viewer),
  }) satisfies Shelf<Review>
