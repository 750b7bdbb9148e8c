import type { ClipExperience } from '../records/library.ts'
import type { PageQuery } from './pages.ts'
import type { Post } from './posts.ts'

/** A clip or screenshot that the service keeps for a player. */
export interface CloudClip {
  readonly cloudClipId: string
  readonly clipUrl: string
  readonly posterUrl?: string
  readonly filmstripUrl?: string
  readonly title?: string
  readonly gameName?: string
  readonly ugc?: ClipWorld
  /** The desktop's own record of the clip, as JSON. */
  readonly manifest?: string
  readonly durationSec?: number
  readonly capturedAt?: string
  readonly createdAt: string
  readonly sizeBytes: number
  /** How it came here: "SHARE_CONNECT" from a friend, "STREAM_VOD" from a stream, else from the player. */
  readonly origin: string
  /** Everything but these two is still being made. */
  readonly status: 'READY' | 'FAILED' | (string & {})
  readonly mediaKind: 'IMAGE' | 'VIDEO'
  /** "PENDING" and "FLAGGED" keep it from others. */
  readonly safetyStatus: string
  readonly render?: boolean
  readonly postId?: string
  readonly pinned: boolean
  readonly contentHash?: string
  readonly sharedByDisplayName?: string
  readonly shareToken?: string
}

/** The world inside a game in which a clip was recorded. All of them are in Roblox. */
type ClipWorld = Omit<ClipExperience, 'platform'>

/** What somebody sees of a clip who has its link. */
interface SharedClip extends Pick<
  CloudClip,
  'mediaKind' | 'clipUrl' | 'posterUrl' | 'title' | 'gameName' | 'capturedAt' | 'durationSec'
> {
  readonly ownerDisplayName: string
  readonly ownerProfilePictureLink?: string | null
}

export interface StorageUse {
  readonly usedBytes: number
  readonly limitBytes: number
}

export interface CloudAllowance extends StorageUse {
  /** How many clips of their own the player has there, and how many from friends. */
  readonly ownedUsed: number
  readonly receivedUsed: number
}

export interface GameCount {
  readonly name: string
  readonly count: number
}

export interface ExperienceCount {
  readonly gameName?: string
  readonly ugc: ClipWorld
  readonly count: number
}

export type KindCounts = Readonly<Record<'screenshots' | 'clips' | 'renders', number>>

/** Everybody whom a clip was sent to stands in one of these lists, by user id. */
export interface ShareResult {
  readonly delivered: readonly string[]
  /** Those who take no clips, or not from this player. */
  readonly ineligible: readonly string[]
  readonly alreadyHeld: readonly string[]
}

export interface ClipKind {
  readonly render?: boolean | undefined
  readonly media?: CloudClip['mediaKind'] | undefined
}

export interface ClipFilters extends ClipKind {
  readonly game?: string | undefined
  readonly sort?: 'newest' | 'oldest' | 'game' | 'size' | 'duration' | undefined
  /** The id of an experience. */
  readonly ugc?: string | undefined
  readonly search?: string | undefined
}

/** A file that belongs to a clip: the camera's recording, or the clip without the camera. */
interface ClipCompanion {
  readonly kind: string
  readonly url: string
  /** JSON. */
  readonly details?: string | undefined
}

/** A file that is about to be sent. */
export interface ClipAnnouncement {
  readonly filename: string
  readonly contentType: string
  readonly sizeBytes: number
  readonly contentHash?: string | undefined
  readonly posterSizeBytes?: number | undefined
  /** A styled or captioned version of a clip. */
  readonly render?: boolean | undefined
  /** The clip whose file this one takes the place of. */
  readonly replacesCloudClipId?: string | undefined
  /** An empty list drops those of the clip that is replaced. */
  readonly companions?:
    | readonly (Omit<ClipCompanion, 'url'> & Pick<ClipAnnouncement, 'sizeBytes' | 'contentHash'>)[]
    | undefined
}

/** Where the file goes, or the clip that has the same content. */
export interface ClipUpload {
  readonly alreadyInLibrary?: string
  readonly uploadId?: string
  readonly uploadUrl?: string
  readonly contentType?: string
  /** Until when the address can be used, and until when the upload can be finished. */
  readonly urlExpiresAt?: string
  readonly expiresAt?: string
  readonly posterUploadUrl?: string
  /** By their kinds. */
  readonly companionUploadUrls?: Readonly<Record<string, string>>
}

/** What is known of how a clip was recorded. */
export interface CaptureFacts {
  readonly capturedAt?: string | undefined
  readonly durationSec?: number | undefined
  readonly gameName?: string | undefined
  readonly robloxUniverseId?: string | undefined
}

/** What becomes of a file that has been sent. */
export interface SentClip extends CaptureFacts {
  readonly uploadId: string
  readonly origin: string
  readonly contentHash?: string | undefined
  readonly title?: string | undefined
  readonly manifest?: string | undefined
  readonly render?: boolean | undefined
  readonly replacesCloudClipId?: string | undefined
}

/** What a player says of clips that they post. */
export interface ClipPostFields {
  readonly caption?: string | undefined
  readonly title?: string | undefined
  readonly posterSeconds?: number | undefined
  readonly externalGameId?: string | undefined
  readonly gameName?: string | undefined
  /** The post shows none, though a clip names one. */
  readonly noGame?: boolean | undefined
}

export interface ClipCalls {
  'GET /api/cloud-clips': { query: PageQuery & ClipFilters; answer: readonly CloudClip[] }
  'GET /api/cloud-clips/me/games': { query: ClipKind; answer: readonly GameCount[] }
  'GET /api/cloud-clips/me/ugc': { query: ClipKind; answer: readonly ExperienceCount[] }
  'GET /api/cloud-clips/me/kinds': { answer: KindCounts }
  'GET /api/cloud-clips/me/allowance': { answer: CloudAllowance }
  'GET /api/cloud-clips/:cloudClipId': { answer: CloudClip }
  'GET /api/cloud-clips/by-hash/:hash': { answer: CloudClip }
  'GET /api/cloud-clips/:cloudClipId/companions': { answer: readonly ClipCompanion[] }
  'PATCH /api/cloud-clips/:cloudClipId/pin': { body: { pinned: boolean }; answer: CloudClip }
  'PATCH /api/cloud-clips/:cloudClipId/title': { body: { title: string }; answer: CloudClip }
  'PATCH /api/cloud-clips/:cloudClipId/game': { body: { gameName: string } }
  'PATCH /api/cloud-clips/:cloudClipId/manifest': { body: { manifest: string } }
  'PATCH /api/cloud-clips/:cloudClipId/capture': { body: CaptureFacts }
  'DELETE /api/cloud-clips/:cloudClipId': object
  /** Without an address while the strip is being made. */
  'POST /api/cloud-clips/:cloudClipId/filmstrip': { answer: Pick<CloudClip, 'filmstripUrl'> }
  /** Answers the part, a clip of its own, which is still being made. */
  'POST /api/cloud-clips/:cloudClipId/trim': {
    body: { startSeconds: number; endSeconds: number }
    answer: CloudClip
  }

  'POST /api/cloud-clips/presign': { body: ClipAnnouncement; answer: ClipUpload }
  'POST /api/cloud-clips/commit': { body: SentClip; answer: CloudClip }
  'DELETE /api/posts/clip/staged/:uploadId': object

  'GET /api/cloud-clips/shared/:shareToken': { answer: SharedClip }
  'POST /api/cloud-clips/:cloudClipId/share-link': { body: Record<string, never>; answer: { shareToken: string } }
  'DELETE /api/cloud-clips/:cloudClipId/share-link': object
  'GET /api/cloud-clips/:cloudClipId/recipients': { answer: { recipientIds: readonly string[] } }
  'POST /api/cloud-clips/:cloudClipId/share': { body: { recipientIds: readonly string[] }; answer: ShareResult }

  'POST /api/posts/clip/library/:cloudClipId': { body: ClipPostFields; answer: Post }
  /** The clips stand in the post in the order of their ids. */
  'POST /api/posts/clip/library': { body: ClipPostFields & { cloudClipIds: readonly string[] }; answer: Post }
}
