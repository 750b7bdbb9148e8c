/*
 * Decides which icon a notification gets and which page it opens. A table maps each known type to
 * its kind, whose link is a function that reads the notification's metadata or actor when asked.
 * Most links are built by `to` for a fixed path or `place` for a path with an id, and a few
 * functions choose between several places. Missing metadata leads to a more general page, not to a
 * broken path.
 */
import { profilePath, type Person } from '../people/person.ts'
import { flagOf, textOf, type Metadata } from './metadata.ts'

/** What a notification, or a push message, tells of the place that it is about. */
export interface NotificationSubject {
  type: string
  metadata: Metadata
  /**
   * May be absent or null; links to a player then fall back to the connections page.
   */
  actor?: Pick<Person, 'displayName'> | null
}

type Link = (subject: NotificationSubject) => string

interface NotificationKind {
  icon: string
  /** Where it leads; without it, the row leads nowhere. */
  link?: Link
  /** Its title says what another player did, and its body has that player's own words. */
  byActor?: true
}

const to =
  (path: string): Link =>
  () =>
    path

/** A place named by one of the metadata's values, or `fallback` without that value. */
const place =
  (root: string, name: string, fallback: string): Link =>
  ({ metadata }) => {
    // An empty string or a value that is no string counts as missing here.
    const id = textOf(metadata, name)
    // Encoding keeps the id in one piece: 'a/b' after '/posts/' gives '/posts/a%2Fb'. It suits a
    // root that ends in a query as well, such as '/content?clip='.
    return id ? root + encodeURIComponent(id) : fallback
  }

/**
 * These links are constants that the table below reads while it is being built, so they have to
 * stand above it.
 */
const post = place('/posts/', 'postId', '/feed')
/**
 * Reviews are addressed by slug, unlike playlists: targetSlug 'saltmere' gives
 * '/reviews/saltmere'.
 */
const review = place('/reviews/', 'targetSlug', '/feed')
const playlist = place('/playlists/', 'targetId', '/feed')
const activity = place('/activities/', 'activityId', '/activities')
const coop = place('/pathlume/coop/', 'partnerId', '/pathlume')

const comment: Link = (subject) => {
  const target = textOf(subject.metadata, 'targetType')
  // Any other target, or none, is taken for a post, which in turn falls back to the feed without a
  // postId.
  return (target === 'RATING' ? review : target === 'PLAYLIST' ? playlist : post)(subject)
}

const mention: Link = (subject) => {
  const target = textOf(subject.metadata, 'targetType')
  if (target === 'PLAYLIST') return playlist(subject)
  // Past this line the target is an activity. Unlike comments, mentions with another target go to
  // the feed even if a postId is there.
  if (target !== 'ACTIVITY') return '/feed'
  // The id wins over the slug. An empty id comes back as undefined, so the slug gets its turn then
  // too.
  const id = textOf(subject.metadata, 'targetId') ?? textOf(subject.metadata, 'targetSlug')
  return id ? `/activities/${encodeURIComponent(id)}` : '/activities'
}

const actor: Link = ({ actor: player }) =>
  player?.displayName ? profilePath(player.displayName) : '/dashboard/connections'

/**
 * Leads to the page for managing the activity, where `activity` leads to the activity itself; both
 * need the same activityId.
 */
const manageActivity: Link = ({ metadata }) => {
  const id = textOf(metadata, 'activityId')
  return id ? `/activities/${encodeURIComponent(id)}/manage` : '/activities'
}

const gameOnSale: Link = ({ metadata }) => {
  const id = textOf(metadata, 'gameId')
  // Both conditions must hold. The flag may be true or the text 'true', so gameId '4' with type
  // EXTERNAL and 'true' gives '/games/external/4'.
  const isListed = textOf(metadata, 'gameType') === 'EXTERNAL' && flagOf(metadata, 'pathlumeEligible')
  return id && isListed ? `/games/external/${encodeURIComponent(id)}` : '/pathlume'
}

const verifiedGames = to('/dashboard/account#verified-games')

/**
 * Keys are the types as the service sends them. An entry without a link leads nowhere unless the
 * notification carries its own deeplink, which notificationLink prefers.
 */
const kinds: Readonly<Record<string, NotificationKind>> = {
  CONNECTION_REQUEST: {
    icon: 'tabler-user-plus',
    link: to('/dashboard/connections?view=pending'),
  },
  CONNECTION_ACCEPTED: { icon: 'tabler-user-check', link: actor },
  ACHIEVEMENT: { icon: 'tabler-medal', link: to('/profile?edit=layout&section=ACHIEVEMENTS') },
  PLAYLIST_LIKE_MILESTONE: {
    icon: 'tabler-heart',
    link: place('/playlists/', 'playlistId', '/explore?tab=playlists'),
  },
  MARKETING_PATHLUME: { icon: 'tabler-sparkles', link: to('/pathlume') },
  NEWS_ARTICLE: { icon: 'tabler-news', link: place('/resources/', 'slug', '/blog') },
  NEWS_DIGEST: { icon: 'tabler-news', link: to('/discover/weekly-update') },
  MANAGEMENT_BATCH: { icon: 'tabler-shield', link: to('/management') },
  MANAGEMENT_MILESTONE: { icon: 'tabler-shield', link: to('/management') },
  SWIPE_POOL_READY: { icon: 'tabler-sparkles', link: to('/pathlume') },
  RENDER_READY: { icon: 'tabler-wand', link: to('/captures') },
  ASSISTANT_RENDER: { icon: 'tabler-wand', link: to('/captures') },
  CLIP_TRIM_FAILED: {
    icon: 'tabler-scissors',
    link: place('/content?clip=', 'sourceCloudClipId', '/content'),
  },
  CLOUD_STORAGE_REMOVAL_SCHEDULED: {
    icon: 'tabler-cloud-off',
    link: to('/content'),
  },
  CLOUD_STORAGE_CLIPS_REMOVED: { icon: 'tabler-trash', link: to('/content') },
  GAME_CLAIM_APPROVED: {
    icon: 'tabler-rosette-discount-check',
    link: verifiedGames,
  },
  GAME_CLAIM_REJECTED: { icon: 'tabler-circle-x', link: verifiedGames },
  UPDATE_LOG: { icon: 'tabler-sparkles', link: to('/feed') },
  CREATOR_BROADCAST: { icon: 'tabler-star', link: to('/creators') },
  LIKED_GAME_PRICE_DROP: { icon: 'tabler-tag', link: gameOnSale },
  POST_LIKED: { icon: 'tabler-heart', link: post, byActor: true },
  POST_COMMENTED: { icon: 'tabler-message-circle', link: post, byActor: true },
  COMMENT_LIKED: { icon: 'tabler-message-circle-heart', link: comment, byActor: true },
  CONTENT_COMMENTED: { icon: 'tabler-message-circle', link: comment, byActor: true },
  COMMENT_REPLIED: { icon: 'tabler-message-reply', link: comment, byActor: true },
  NEW_CONNECTION_POST: { icon: 'tabler-affiliate', link: post, byActor: true },
  NEW_FOLLOWER: { icon: 'tabler-user-plus', link: actor, byActor: true },
  CLIP_SHARED: {
    icon: 'tabler-video',
    link: place('/content?clip=', 'cloudClipId', '/content'),
    byActor: true,
  },
  MENTIONED_IN_POST: { icon: 'tabler-at', link: post, byActor: true },
  MENTIONED_IN_COMMENT: { icon: 'tabler-at', link: comment, byActor: true },
  MENTIONED_IN_CONTENT: { icon: 'tabler-at', link: mention, byActor: true },
  COOP_GAME_MATCHED: { icon: 'tabler-heart-handshake', link: coop },
  COOP_SESSION_STARTED: { icon: 'tabler-users', link: coop },
  ACTIVITY_APPLICATION_RECEIVED: { icon: 'tabler-user-plus', link: manageActivity },
  ACTIVITY_APPLICATION_ACCEPTED: { icon: 'tabler-user-check', link: activity },
  ACTIVITY_APPLICATION_DECLINED: { icon: 'tabler-user-x', link: activity },
  ACTIVITY_MEMBER_JOINED: { icon: 'tabler-users-plus', link: manageActivity },
  ACTIVITY_MEMBER_REMOVED: { icon: 'tabler-user-minus', link: activity },
  ACTIVITY_ARCHIVED: { icon: 'tabler-calendar-off', link: activity },
  ACTIVITY_QUEUE_JOINED: { icon: 'tabler-clock-hour-4', link: manageActivity },
  ACTIVITY_QUEUE_PROMOTED: { icon: 'tabler-user-check', link: activity },
  ACTIVITY_QUEUE_DECLINED: { icon: 'tabler-user-x', link: activity },
  CONNECTION_REQUEST_CANCELED: { icon: 'tabler-user-x' },
  CONNECTION_REMOVED: { icon: 'tabler-user-x' },
  USER_UPDATED: { icon: 'tabler-refresh' },
  COOP_CARD_PASSED: { icon: 'tabler-heart-handshake' },
}

/**
 * A type that the table lacks still gets an icon, and no link.
 */
const UNKNOWN: NotificationKind = { icon: 'tabler-bell' }

/**
 * The check for an own key matters because the type is free text: 'constructor' would otherwise
 * find what every object inherits.
 */
export const kindOf = (type: string): NotificationKind =>
  (Object.hasOwn(kinds, type) ? kinds[type] : undefined) ?? UNKNOWN

/** The page that a notification leads to: the one it names itself, else that of its kind. */
export const notificationLink = (subject: NotificationSubject): string | undefined =>
  textOf(subject.metadata, 'deeplink') ?? kindOf(subject.type).link?.(subject)
