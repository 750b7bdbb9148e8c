/*
 * Turns feed entries into the items that are sent to the client. A post is rendered directly,
 * while a pick holds just a kind and an id, so its content is looked up at the time of the request
 * by the function for that kind. If the lookup finds nothing that the viewer may see, there is no
 * item, and the caller has to filter it out. The common fields, such as the score and the source,
 * are derived afterwards from the entry and the author of the content.
 */
import type { FeedItem, RecReason } from '../../../shared/service/feed.ts'
import { activityView } from '../activities/views.ts'
import { articleInFeed } from '../blog/views.ts'
import { findGameById } from '../games/catalogue.ts'
import { dealsOf } from '../games/prices.ts'
import { gameView } from '../games/views.ts'
import type { Sent } from '../http/router.ts'
import type { Viewer } from '../people/records.ts'
import { playlistSummary } from '../playlists/views.ts'
import { postView } from '../posts/views.ts'
import { reviewItemView } from '../reviews/views.ts'
import type { Service } from '../topics.ts'
import type { Entry } from './feed.ts'

/** Returns the fields with the item's content; undefined if it was deleted, or if this viewer may not see it. */
type PickedView<Fields extends keyof FeedItem> = (
  service: Service,
  id: string,
  viewer: Viewer,
) => Pick<Sent<FeedItem>, 'authorId' | Fields> | undefined

/**
 * Gives every item the same set of fields. It must be spread before the content, which overwrites
 * the fields it has.
 */
const NO_CONTENT = {
  gameType: null,
  post: undefined,
  playlist: undefined,
  review: undefined,
  externalGame: undefined,
  article: undefined,
  activity: undefined,
  stream: undefined,
  repostedBy: undefined,
  recReason: undefined,
  reasonDetail: undefined,
}

/**
 * The keys are the item types of the picks, so feedItemView can choose a function by the type. A
 * new type needs a function here too.
 */
const pickedViews = {
  GAME({ files }, id) {
    const game = findGameById(id)
    const recReason = reasonFor(id)
    return game && { authorId: null, externalGame: gameView(files, game), recReason, gameType: 'EXTERNAL' }
  },
  PLAYLIST(service, id, viewer) {
    // Searching only what the viewer may see treats a hidden playlist like a deleted one. Reviews
    // and activities do the same.
    const found = service.playlists.visibleTo(viewer).find(({ playlistId }) => playlistId === id)
    return found && { authorId: found.ownerId, playlist: playlistSummary(service, found, viewer) }
  },
  REVIEW(service, id, viewer) {
    const found = service.reviews.visibleTo(viewer).find(({ ratingId }) => ratingId === id)
    return found && { authorId: found.userId, review: reviewItemView(service, found, viewer) }
  },
  ARTICLE(service, id) {
    const found = service.articles.findPublished(id)
    return found && { authorId: found.authorId, article: articleInFeed(service, found) }
  },
  PRICE_DEAL({ now }, id) {
    const game = findGameById(id)
    // Only the first deal is shown. Once a game has no deal at this time, its pick disappears from
    // the feed, though the pick itself stays stored.
    const [deal] = dealsOf(game, now())
    if (!game || !deal) return undefined
    const { gameTitle, shopName, historicalLow, cut } = deal
    return {
      authorId: null,
      gameType: 'EXTERNAL',
      reasonDetail: {
        gameTitle,
        shopName,
        historicalLow,
        cut,
        gameId: id,
        pathlumeEligible: game.picture !== undefined,
      },
    }
  },
  ACTIVITY(service, id, viewer) {
    const found = service.activities.visibleTo(viewer).find((activity) => activity.id === id)
    // An activity that is no longer open is left out even if the viewer may still see it.
    return found?.status === 'OPEN'
      ? { authorId: found.hostId, activity: activityView(service, found, viewer) }
      : undefined
  },
  STREAM({ liveStreams, people }, id, viewer) {
    const found = liveStreams.get(id)
    // The pick's id is the streamer's user id. The stream must be live, its owner must have agreed
    // to show it, and the viewer must be allowed to read that player.
    const isShown = found && people.settingsOf(id)?.showLiveStream && people.mayRead(viewer, id)
    return isShown ? { authorId: id, stream: liveStreams.view(found) } : undefined
  },
} satisfies {
  /**
   * Each function is checked against exactly the fields of its kind, so one that returns a
   * playlist can't forget it or its author.
   */
  GAME: PickedView<'externalGame' | 'recReason' | 'gameType'>
  PLAYLIST: PickedView<'playlist'>
  REVIEW: PickedView<'review'>
  ARTICLE: PickedView<'article'>
  PRICE_DEAL: PickedView<'reasonDetail' | 'gameType'>
  ACTIVITY: PickedView<'activity'>
  STREAM: PickedView<'stream'>
}

/** The reason for recommending a game. It is always the same for the same game. */
function reasonFor(gameId: string) {
  // The length of the name chooses the reason, so nothing has to be stored: 8 characters give 8 %
  // 3 = 2, which is POPULAR. Renaming a game can therefore change its reason.
  const game = findGameById(gameId)
  const anchorGameTitle = findGameById('game-5')?.name ?? null
  const reasons: readonly RecReason[] = [
    { kind: 'LIKED_GAME', anchorGameTitle, matchedTags: [] },
    { kind: 'PREFERENCE', anchorGameTitle: null, matchedTags: game?.tags?.slice(0, 2) ?? [] },
    { kind: 'POPULAR', anchorGameTitle: null, matchedTags: [] },
  ]
  return reasons[(game?.name.length ?? 0) % reasons.length]
}

/**
 * The author is passed on with the content, because feedItemView derives the source and the reason
 * code from it.
 */
const postContent = (
  service: Service,
  { post, repostedBy }: Extract<Entry, { post: object }>,
  viewer: Viewer,
): Pick<Sent<FeedItem>, 'authorId' | 'post' | 'repostedBy'> => ({
  authorId: post.authorId,
  post: postView(service, post, viewer),
  repostedBy: service.people.card(repostedBy),
})

export function feedItemView(service: Service, entry: Entry, viewer: Viewer) {
  const { people, follows } = service
  const content = entry.post
    ? postContent(service, entry, viewer)
    : pickedViews[entry.pick.itemType](service, entry.pick.itemId, viewer)
  // The page leaves this item out instead of showing an empty one.
  if (!content) return undefined
  const { authorId = null } = content
  const isRepost = entry.post !== undefined && entry.repostedBy !== undefined
  const isOwn = authorId !== null && authorId === viewer?.userId
  // A viewer's own items count as network, and so does a friend's repost of a stranger's post.
  // Items without an author, such as games and deals, never do.
  const isNetwork = isOwn || isRepost || (authorId !== null && follows.isFollowing(viewer, authorId))
  // Used only for posts from outside the network; all other items get null as their reason code.
  const popular = people.card(authorId ?? undefined)?.verified ? 'CREATOR_POST' : 'POPULAR_POST'
  // The score is the entry's time in a smaller unit, so newer entries score higher:
  // 1,700,000,000,000 ms become 1.7.
  return {
    itemType: entry.post ? 'CONNECTION_POST' : entry.pick.itemType,
    itemId: entry.post ? entry.post.postId : entry.pick.itemId,
    score: Date.parse(entry.at) / 1e12,
    reasonCode: entry.post && !isNetwork ? popular : null,
    sources: [isNetwork ? 'CONNECTION' : 'POPULAR'],
    ...NO_CONTENT,
    ...content,
  }
}
