import { idOf } from '../people/samples.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import type { Notification } from './records.ts'

const HOUR_MS = 3_600_000

type Sample = [
  type: string,
  hoursAgo: number,
  unread: boolean,
  actor: string | undefined,
  title: string,
  body: string,
  metadata?: Record<string, unknown>,
]

const samples: readonly Sample[] = [
  [
    'POST_LIKED',
    0.3,
    true,
    'Tamsin',
    'Tamsin liked your post',
    'Threading the ring at full burn',
    { postId: samplePostId(7), summary: 'liked your post' },
  ],
  [
    'POST_COMMENTED',
    0.8,
    true,
    'IlseVanDoorn',
    'IlseVanDoorn commented on your post',
    'You are hired',
    { postId: samplePostId(7), summary: 'commented on your post' },
  ],
  [
    'CLIP_SHARED',
    5,
    true,
    'Tamsin',
    'Tamsin shared a clip with you',
    'Last one standing on B',
    { cloudClipId: 'shared-1', summary: 'shared a clip with you' },
  ],
  ['NEW_FOLLOWER', 7, true, 'rook-and-rye', 'rook-and-rye follows you', '', { summary: 'started following you' }],
  [
    'CONNECTION_ACCEPTED',
    26,
    false,
    'halvard',
    'halvard follows you back',
    '',
    { summary: 'followed you back. You’re friends now' },
  ],
  ['ACHIEVEMENT', 28, false, undefined, 'Friend of a Friend', 'Follow 5 people', {}],
  [
    'MENTIONED_IN_POST',
    50,
    false,
    'juno_exe',
    'juno_exe mentioned you',
    'Four idiots and a tent.',
    { postId: samplePostId(5), summary: 'mentioned you in a post' },
  ],
  [
    'NEW_CONNECTION_POST',
    70,
    false,
    'okto_9',
    'okto_9 posted',
    'First try, no flask',
    { postId: samplePostId(10), summary: 'posted a clip' },
  ],
  [
    'COMMENT_REPLIED',
    120,
    false,
    'Brandt',
    'Brandt replied to you',
    'Closed for renovation',
    { postId: samplePostId(3), summary: 'replied to your comment' },
  ],
  [
    'PLAYLIST_LIKE_MILESTONE',
    300,
    false,
    undefined,
    'Your playlist has 10 likes',
    'Boats, and what sinks them',
    { subject: 'Your playlist', summary: 'has 10 likes' },
  ],
]

export const sampleNotifications = (now: number): Notification[] =>
  samples.map(([type, hours, unread, actor, title, body, metadata = {}], index) => ({
    id: `notification-${index + 1}`,
    userId: idOf('mirelle'),
    type,
    title,
    body,
    metadata,
    actorId: actor && idOf(actor),
    readAt: unread ? null : new Date(now - hours * HOUR_MS + 60_000).toISOString(),
    dismissedAt: null,
    createdAt: new Date(now - hours * HOUR_MS).toISOString(),
    groupingKey: null,
  }))
