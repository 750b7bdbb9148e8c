/*
 * Gives each countable product action a function that fixes the event's name and the shape of its
 * properties, then passes them to captureEvent. Values such as reactions and targets are put in
 * lower case, so that spelling does not split the counts.
 */
import { captureEvent } from './analytics.ts'

const contentKinds: Readonly<Record<string, string>> = {
  posts: 'post',
  clips: 'clip',
  reviews: 'review',
  playlists: 'playlist',
  resources: 'article',
  games: 'game',
  activities: 'event',
  careers: 'career',
  community: 'style_pack',
}

/** What a link shows, by its first word; an address of one word alone is a player's own. */
function sharedContentOf(link: string): string {
  // Empty parts are dropped, so a slash at the end changes nothing: "/mirelle/" is still a
  // profile. "/clips/42" gives "clip", while an unknown first word with a second gives "other", as
  // do a bare origin and a text that is no address.
  const [first, second] = URL.canParse(link) ? new URL(link).pathname.split('/').filter(Boolean) : []
  if (!first) return 'other'
  return second ? (contentKinds[first] ?? 'other') : 'profile'
}

/** What players make and share, counted where it succeeds. */
export const productEvents = {
  stylePackCreated: (source: string) => captureEvent('style_pack_created', { source }),
  desktopVideoRendered: () => captureEvent('desktop_video_rendered'),
  commentPosted: (target: string, { isReply, hasGif }: { isReply: boolean; hasGif: boolean }) =>
    captureEvent('comment_posted', { target: target.toLowerCase(), is_reply: isReply, has_gif: hasGif }),
  reactionAdded: (reaction: string, via: 'heart' | 'picker') =>
    captureEvent('reaction_added', { reaction: reaction.toLowerCase(), via }),
  postPublished: (source: 'cloud_library' | 'desktop_library' | 'device', clipCount: number) =>
    captureEvent('post_published', { source, clip_count: clipCount }),
  postReposted: () => captureEvent('post_reposted'),
  userFollowed: (requested: boolean) => captureEvent('user_followed', { requested }),
  // Only the kind of content is sent, not the link.
  linkShared: (link: string, via: 'copy' | 'share_sheet' | 'discord') =>
    captureEvent('link_shared', { content: sharedContentOf(link), via }),
  playlistCreated: (source: string) => captureEvent('playlist_created', { source }),
  reviewCreated: () => captureEvent('review_created'),
  // A missing type is counted as "unknown".
  notificationOpened: (type: string | undefined, via: string) =>
    captureEvent('notification_opened', { type: type?.toLowerCase() ?? 'unknown', via }),
  searchUsed: (outcome: string) => captureEvent('search_used', { outcome }),
}
