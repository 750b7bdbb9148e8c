import type { Profile, Pronouns } from './profiles.ts'

/** What players write of themselves when they sign up. */
export interface NewPlayer {
  readonly displayName: string
  /** Year, month and day. */
  readonly birthDate: string
  readonly locale: string
  readonly bio?: string
  readonly pronouns?: Pronouns
}

/** Choices that are kept in the player's own record. */
export interface PlayerSettings {
  readonly privateAccount: boolean
  /** With a private account, others still see the shared profile. */
  readonly sharedProfilePublic: boolean
  readonly hideFollowerCount: boolean
  readonly connectionPrivacy: 'VISIBLE_TO_ALL' | 'CONNECTIONS_ONLY' | 'HIDDEN'
  /** Who may send clips. */
  readonly shareConnectPrivacy: 'CONNECTIONS_ONLY' | 'NO_ONE'
  readonly autoDownloadSharedMobile: boolean
  readonly autoDownloadSharedDesktop: boolean
  readonly showCreatorPosts: boolean
  readonly showPronounsOnShared: boolean
  readonly showBadgesOnShared: boolean
  /** Followers find the player's stream in their feeds. */
  readonly showLiveStream: boolean
}

export type PlayerChanges = Partial<Omit<NewPlayer, 'pronouns'> & PlayerSettings> & {
  readonly pronouns?: Pronouns | null
}

/** What the player answers when asked about recording their streams. */
export type StreamerAnswer = 'ACCEPTED' | 'SNOOZED' | 'DECLINED'

/** What the player has answered so far. */
export interface StreamerPromptAnswers {
  readonly streamerPromptState?: 'UNSEEN' | StreamerAnswer | null
  readonly streamerPromptSnoozeCount?: number | null
  readonly streamerPromptSnoozedUntil?: string | null
}

/** The signed-in player's own record: their profile, with what only they may see. */
export interface CurrentUser
  extends Omit<Profile, keyof PlayerSettings>, Partial<PlayerSettings>, StreamerPromptAnswers {
  /** Year, month and day; missing until the player has finished signing up. */
  readonly birthDate?: string | null
  /** The client changes it together with its own. */
  locale?: string | null
}

/** Where Kestova writes to: an address counts once the link that it was sent has been opened. */
interface EmailStatus {
  /** The confirmed one. */
  readonly email: string | null
  /** Still waits for its link to be opened. */
  readonly pendingEmail: string | null
  /** The player may set it here. */
  readonly editable: boolean
}

/** A player's own code: whoever signs up with it counts toward them. */
export interface OwnSignupCode {
  readonly code: string
  readonly signupCount: number
}

export interface SignupCode {
  /** As it is written by its owner. */
  readonly code: string
  readonly holderDisplayName?: string | null
}

/** A player says that a game is theirs; our team looks into it. */
export interface GameClaim {
  readonly claimId: string
  readonly game: { readonly name: string }
  readonly status: 'PENDING' | 'APPROVED' | 'REJECTED'
  readonly createdAt: string
  readonly reviewNote?: string | null
}

export interface NewGameClaim {
  readonly externalGameId: string
  readonly proofUrl: string
  readonly contactEmail?: string
  readonly message?: string
}

interface DeveloperSignIn {
  readonly token: string
  /** In seconds. */
  readonly expiresIn: number
  readonly accountId: string
  readonly email: string
}

export interface AccountCalls {
  /** For work on Kestova itself. */
  'POST /api/dev/login': { body: { readonly admin: boolean }; answer: DeveloperSignIn }
  'GET /api/users/authenticated': object
  'GET /api/users/authorized': { answer: CurrentUser }
  /** Whether somebody has this name. */
  'GET /api/users/exists/:displayName': { answer: boolean }
  'POST /api/users': { body: NewPlayer; answer: CurrentUser }
  'PATCH /api/users/:userId': { body: PlayerChanges; answer: CurrentUser }
  'DELETE /api/users/:userId': object
  'PATCH /api/users/me/locale': { body: { readonly locale: string } }
  'PATCH /api/users/:userId/streamer-prompt': { body: { readonly answer: StreamerAnswer }; answer: CurrentUser }

  'GET /api/users/me/email': { answer: EmailStatus }
  'PATCH /api/users/me/email': { body: { readonly email: string }; answer: EmailStatus }
  'POST /api/users/email/confirm': { body: { readonly token: string } }
  'POST /api/users/me/desktop-download-email': object

  /** These two answer nothing where there is no code. */
  'GET /api/signup-codes/mine': { answer: OwnSignupCode | undefined }
  'GET /api/signup-codes/lookup': {
    query: { readonly code?: string; readonly profile?: string }
    answer: SignupCode | undefined
  }
  'POST /api/signup-codes/attribute': { body: { readonly code?: string; readonly referredByDisplayName?: string } }

  'GET /api/game-claims/mine': { answer: readonly GameClaim[] }
  'POST /api/game-claims': { body: NewGameClaim; answer: GameClaim }
}
