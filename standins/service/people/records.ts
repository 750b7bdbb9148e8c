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
  /** What the player has answered when asked about streaming. */
  streamerPrompt?: StreamerPrompt
}

export interface StreamerPrompt {
  streamerPromptState: 'SNOOZED' | 'ACCEPTED' | 'DECLINED'
  streamerPromptSnoozeCount: number
  streamerPromptSnoozedUntil: string | null
}

/** Who looks; undefined when signed out. */
export type Viewer = Player | undefined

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

export const newPlayerSettings: PlayerSettings = {
  privateAccount: false,
  sharedProfilePublic: false,
  hideFollowerCount: false,
  connectionPrivacy: 'VISIBLE_TO_ALL',
  shareConnectPrivacy: 'CONNECTIONS_ONLY',
  autoDownloadSharedMobile: false,
  autoDownloadSharedDesktop: false,
  showCreatorPosts: true,
  showPronounsOnShared: false,
  showBadgesOnShared: true,
}

export interface NowPlaying {
  userId: string
  externalGameId: string
  startedAt: string
  seenAt: string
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
