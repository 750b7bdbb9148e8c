/** What the service keeps. Times are ISO texts; pictures are file names of the storage, see media/files.ts. */

export interface Player {
  userId: string
  /** The sign-in provider's name for the account. */
  accountId: string
  email: string
  displayName: string
  birthDate?: string | undefined
  bio: string
  pronouns?: string | null | undefined
  locale: string
  picture?: string | undefined
  banner?: string | undefined
  createdAt: string
  staff: boolean
  developer: boolean
  verified: boolean
  userTag: { label: string; colorKey: string; iconKey: string } | null
  favoriteGame?: string | undefined
  /** People outside the samples, so that counts look lived in. */
  crowd: { followers: number; following: number }
  settings: PlayerSettings
  integrations: Readonly<Record<string, { username: string; linkedAt: string }>>
}

export interface PlayerSettings {
  privateAccount: boolean
  sharedProfilePublic: boolean
  hideFollowerCount: boolean
  connectionPrivacy: 'VISIBLE_TO_ALL' | 'CONNECTIONS_ONLY' | 'HIDDEN'
  shareConnectPrivacy: 'CONNECTIONS_ONLY' | 'NO_ONE'
  autoDownloadSharedMobile: boolean
  autoDownloadSharedDesktop: boolean
  showCreatorPosts: boolean
  showPronounsOnShared: boolean
  showBadgesOnShared: boolean
}

/** An account of the sign-in provider; it may exist before its player does. */
export interface Account {
  accountId: string
  email: string
  picture?: string | undefined
}

export interface Follow {
  followerId: string
  followedId: string
  since: string
  /** A private player has yet to accept it. */
  requestId?: string | undefined
}

export interface Block {
  blockerId: string
  blockedId: string
  since: string
}

export interface Game {
  externalGameId: string
  name: string
  source: string
  hashtag: string
  /** Other names under which the game is searched. */
  aliases: readonly string[]
  steamAppId?: string
  /** Only the made-up games have one. */
  picture?: string
  description?: string
  genres?: readonly string[]
  developer?: string
  iconPending?: boolean
}

export type MediaKind = 'IMAGE' | 'VIDEO'

export interface CloudClip {
  cloudClipId: string
  ownerId: string
  file: string
  poster?: string | undefined
  filmstrip?: string | undefined
  title?: string | undefined
  gameName?: string | undefined
  ugc?: Experience | undefined
  manifest?: string | undefined
  durationSec?: number | undefined
  capturedAt?: string | undefined
  createdAt: string
  sizeBytes: number
  origin: string
  status: 'READY' | 'PROCESSING' | 'FAILED'
  mediaKind: MediaKind
  safetyStatus: 'APPROVED' | 'PENDING' | 'FLAGGED'
  render?: boolean | undefined
  postId?: string | undefined
  pinned: boolean
  contentHash?: string | undefined
  sharedBy?: string | undefined
  /** The sender's clip that this one is a copy of. */
  sharedFrom?: string | undefined
  shareToken?: string | undefined
  companions: readonly Companion[]
}

export interface Companion {
  kind: string
  file: string
  sizeBytes: number
  contentHash?: string | undefined
  details?: unknown
}

export interface Experience {
  ugcExperienceId: string
  platformExperienceId: string
  name: string
  iconUrl?: string
}

/** An upload that was announced and isn't a clip or a post yet. */
export interface Upload {
  uploadId: string
  ownerId: string
  purpose: 'post' | 'library'
  file: string
  contentType: string
  sizeBytes: number
  contentHash?: string | undefined
  poster?: string | undefined
  companions: readonly Companion[]
  replacesCloudClipId?: string | undefined
  expiresAt: string
}

export interface Post {
  postId: string
  slug: string
  authorId: string
  createdAt: string
  title?: string | undefined
  caption?: string | undefined
  media: readonly PostMedia[]
  gameId?: string | undefined
  gameName?: string | undefined
  ugc?: Experience | undefined
  eventCategory?: string | undefined
  gameEventMeta?: string | undefined
  viewCount: number
  commentCount: number
  topComment?: { authorId: string; body: string }
  /** Kind of reaction by player. */
  reactions: Readonly<Record<string, string>>
  reposterIds: readonly string[]
  hiddenBy?: readonly string[]
  /** People outside the samples, so that counts look lived in. */
  crowd: { likes: number; reposts: number }
}

export interface PostMedia {
  mediaType: MediaKind
  file: string
  poster?: string | undefined
  durationSec?: number | undefined
  posterSeconds?: number | undefined
  cloudClipId?: string | undefined
}

export interface Notification {
  id: string
  userId: string
  type: string
  title: string
  body: string
  metadata: Readonly<Record<string, unknown>>
  actorId?: string | undefined
  readAt: string | null
  dismissedAt: string | null
  createdAt: string
  groupingKey: string | null
}

export interface NotificationPreference {
  userId: string
  type: string
  inAppEnabled: boolean
  emailEnabled: boolean
  pushEnabled: boolean
}

export interface EarnedAchievement {
  userId: string
  code: string
  earnedAt: string
  showcased: boolean
}

/** What a player has done so far, by achievement code. */
export interface Progress {
  userId: string
  /** Totals that each device reported. */
  devices: Readonly<Record<string, Readonly<Record<string, number>>>>
  tourPages: readonly string[]
}

export interface Font {
  id: string
  ownerId: string
  familyName: string
  originalFilename: string
  sha256: string
  sizeBytes: number
  file: string
  createdAt: string
}

export interface StreamSession {
  sessionId: string
  ownerId: string
  markerSyncStatus: string
  moments: readonly { externalId: string; offsetMs: number; source: string; kind: string; label: string | null }[]
}

/** Something a client sent that only staff would read. */
export interface Report {
  id: string
  kind: 'clip-failures' | 'process-icon'
  userId: string
  createdAt: string
  content: unknown
}
