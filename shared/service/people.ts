import type { Page, PageQuery } from './pages.ts'

/** A player as posts, comments and lists name one. */
export interface Person {
  readonly userId: string
  readonly displayName: string
  readonly profilePictureLink?: string | null
  readonly staff?: boolean
  readonly verified?: boolean
}

/** How the signed-in player and another one stand to each other. */
export interface FollowStatus {
  readonly userId: string
  readonly following: boolean
  readonly followedBy: boolean
  /** Set while the other one has yet to let this player in. */
  readonly outgoingRequestId: string | null
  readonly incomingRequestId: string | null
}

export interface FollowEntry extends Person {
  readonly followedAt: string
}

/** A player who waits to be let in, or who has yet to let this player in. */
export interface ConnectionRequest extends Person {
  readonly requestId: string
  readonly bio: string | null
  readonly createdAt: string
  readonly mutualConnectionCount: number
  /** Null while the other one has yet to answer. */
  readonly connectionCount: number | null
}

/** A friend: two players who follow each other. */
export interface Connection extends Person {
  readonly connectionId: string
  readonly bio: string | null
  readonly mutualConnectionCount: number
  readonly connectedAt: string
}

export type ConnectionSort = 'RECENT' | 'NAME' | 'MOST_SHARED_WITH'

export interface BlockedUser extends Person {
  readonly blockedAt: string
}

type SearchQuery = PageQuery & { readonly search?: string | undefined }
/** Their ids, with commas between. */
interface ManyQuery {
  readonly userIds: string
}

export interface PeopleCalls {
  'POST /api/follows/:userId': { answer: FollowStatus }
  /** Takes an open request back, too. */
  'DELETE /api/follows/:userId': { answer: FollowStatus }
  'DELETE /api/follows/followers/:userId': object
  'GET /api/follows/status/:userId': { answer: FollowStatus }
  /** By the players' ids. */
  'GET /api/follows/status': { query: ManyQuery; answer: Readonly<Record<string, FollowStatus>> }
  'GET /api/follows/users/:userId/followers': { query: SearchQuery; answer: Page<FollowEntry> }
  'GET /api/follows/users/:userId/following': { query: SearchQuery; answer: Page<FollowEntry> }

  'GET /api/connections': { query: SearchQuery & { readonly sort?: ConnectionSort }; answer: Page<Connection> }
  'DELETE /api/connections/:userId': object
  'GET /api/connections/users/:userId': { query: PageQuery; answer: Page<Connection> }
  'GET /api/connections/status/:userId': { answer: FollowStatus }
  'GET /api/connections/status': { query: ManyQuery; answer: Readonly<Record<string, FollowStatus>> }
  'GET /api/connections/requests/incoming': { query: PageQuery; answer: Page<ConnectionRequest> }
  'GET /api/connections/requests/outgoing': { query: PageQuery; answer: Page<ConnectionRequest> }
  'GET /api/connections/requests/incoming/count': { answer: { readonly count: number } }
  'POST /api/connections/requests/:userId': object
  'POST /api/connections/requests/:requestId/accept': object
  'POST /api/connections/requests/:requestId/deny': object
  'DELETE /api/connections/requests/:requestId': object

  'POST /api/users/:userId/block': object
  'DELETE /api/users/:userId/block': object
  'GET /api/users/me/blocked': { answer: readonly BlockedUser[] }
}
