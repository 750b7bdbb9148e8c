/*
 * Turns a compact table of examples into full notifications for one sample player. Times are
 * stored as ages in hours and become timestamps relative to the given time, so the samples look
 * equally recent whenever the data is made.
 */
import { idOf } from '../people/samples.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import type { NoticeName } from '../texts/notice-texts.ts'
import type { Notification } from './records.ts'

const HOUR_MS = 3_600_000

/**
 * The optional parts are positional, so a row with metadata needs a body before it.
 */
type Sample = [
  type: string,
  notice: NoticeName,
  hoursAgo: number,
  unread: boolean,
  actor: string | undefined,
  body?: string,
  metadata?: Record<string, unknown>,
]

/**
 * Rows run from newest to oldest. The ids come from the position, so a row inserted in the middle
 * renumbers those after it.
 */
const samples: readonly Sample[] = [
  ['POST_LIKED', 'postLiked', 0.3, true, 'Tamsin', 'Threading the ring at full burn', { postId: samplePostId(7) }],
  ['POST_COMMENTED', 'postCommented', 0.8, true, 'IlseVanDoorn', 'You are hired', { postId: samplePostId(7) }],
  ['CLIP_SHARED', 'clipShared', 5, true, 'Tamsin', 'Last one standing on B', { cloudClipId: 'shared-1' }],
  ['NEW_FOLLOWER', 'newFollower', 7, true, 'rook-and-rye'],
  ['CONNECTION_ACCEPTED', 'followedBack', 26, false, 'halvard'],
  ['ACHIEVEMENT', 'FRIEND_OF_A_FRIEND', 28, false, undefined],
  [
    'MENTIONED_IN_POST',
    'mentionedInPost',
    50,
    false,
    'juno_exe',
    'Four idiots and a tent.',
    { postId: samplePostId(5) },
  ],
  ['NEW_CONNECTION_POST', 'clipPosted', 70, false, 'okto_9', 'First try, no flask', { postId: samplePostId(10) }],
  ['COMMENT_REPLIED', 'commentReplied', 120, false, 'Brandt', 'Closed for renovation', { postId: samplePostId(3) }],
  ['PLAYLIST_LIKE_MILESTONE', 'playlistLiked', 300, false, undefined, 'Boats, and what sinks them'],
]

/**
 * Read samples count as read one minute after they were created: with 26 hours, that is 25 hours
 * and 59 minutes ago. Without an actor, actorId stays undefined and no id is looked up.
 */
export const sampleNotifications = (now: number): Notification[] =>
  samples.map(([type, notice, hours, unread, actor, body = '', metadata = {}], index) => ({
    id: `notification-${index + 1}`,
    userId: idOf('mirelle'),
    type,
    notice,
    values: { count: '10' },
    title: '',
    body,
    metadata,
    actorId: actor && idOf(actor),
    readAt: unread ? null : new Date(now - hours * HOUR_MS + 60_000).toISOString(),
    dismissedAt: null,
    createdAt: new Date(now - hours * HOUR_MS).toISOString(),
    groupingKey: null,
  }))
