/** The ways by which news reach a player. */
const NOTIFICATION_CHANNELS = ['inApp', 'email', 'push'] as const
export type NotificationChannel = (typeof NOTIFICATION_CHANNELS)[number]

/**
 * Every kind of notification, in the order in which settings list them, with the ways that it may take. Those without
 * any only tell a client that something has changed.
 */
export const channelsOfKinds: Readonly<Record<string, readonly NotificationChannel[]>> = {
  CONNECTION_REQUEST: NOTIFICATION_CHANNELS,
  CONNECTION_ACCEPTED: NOTIFICATION_CHANNELS,
  ACHIEVEMENT: ['inApp', 'push'],
  PLAYLIST_LIKE_MILESTONE: NOTIFICATION_CHANNELS,
  MARKETING_PATHLUME: ['email'],
  NEWS_ARTICLE: ['email'],
  NEWS_DIGEST: NOTIFICATION_CHANNELS,
  MANAGEMENT_BATCH: ['email'],
  MANAGEMENT_MILESTONE: ['email'],
  SWIPE_POOL_READY: ['inApp', 'push'],
  RENDER_READY: [],
  ASSISTANT_RENDER: [],
  CLIP_TRIM_FAILED: ['inApp'],
  CLOUD_STORAGE_REMOVAL_SCHEDULED: NOTIFICATION_CHANNELS,
  CLOUD_STORAGE_CLIPS_REMOVED: ['inApp', 'email'],
  GAME_CLAIM_APPROVED: NOTIFICATION_CHANNELS,
  GAME_CLAIM_REJECTED: ['inApp', 'email'],
  UPDATE_LOG: ['email'],
  CREATOR_BROADCAST: ['email'],
  LIKED_GAME_PRICE_DROP: ['inApp', 'push'],
  POST_LIKED: ['inApp', 'push'],
  POST_COMMENTED: ['inApp', 'push'],
  COMMENT_LIKED: ['inApp', 'push'],
  CONTENT_COMMENTED: ['inApp', 'push'],
  COMMENT_REPLIED: ['inApp', 'push'],
  NEW_CONNECTION_POST: ['inApp', 'push'],
  NEW_FOLLOWER: ['inApp', 'push'],
  CLIP_SHARED: ['inApp', 'push'],
  MENTIONED_IN_POST: ['inApp', 'push'],
  MENTIONED_IN_COMMENT: ['inApp', 'push'],
  MENTIONED_IN_CONTENT: ['inApp', 'push'],
  COOP_GAME_MATCHED: ['inApp', 'push'],
  COOP_SESSION_STARTED: ['inApp', 'push'],
  ACTIVITY_APPLICATION_RECEIVED: ['inApp', 'push'],
  ACTIVITY_APPLICATION_ACCEPTED: ['inApp', 'push'],
  ACTIVITY_APPLICATION_DECLINED: ['inApp'],
  ACTIVITY_MEMBER_JOINED: ['inApp'],
  ACTIVITY_MEMBER_REMOVED: ['inApp'],
  ACTIVITY_ARCHIVED: ['inApp'],
  ACTIVITY_QUEUE_JOINED: ['inApp'],
  ACTIVITY_QUEUE_PROMOTED: ['inApp', 'push'],
  ACTIVITY_QUEUE_DECLINED: ['inApp'],
  CONNECTION_REQUEST_CANCELED: [],
  CONNECTION_REMOVED: [],
  USER_UPDATED: [],
  ACTIVITY_ROSTER_CHANGED: [],
  NOTIFICATION_REMOVED: [],
  COOP_CARD_PASSED: [],
}

/** Whether a kind can reach players that way at all. */
export const reaches = (type: string, channel: NotificationChannel): boolean =>
  channelsOfKinds[type]?.includes(channel) ?? false
