import type { PlayerSettings, StreamerAnswer } from '../../../shared/service/account.ts'
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import type { LinkedAccount } from '../integrations/records.ts'
import type { Named } from './named.ts'

/** What a member of the staff may do in the management console. */
export type ConsoleRole = 'admin' | 'media' | 'readStats'

export interface Player {
  userId: string
  /** The sign-in provider's name for the account. */
  accountId: string
  /** Where their mail goes, once they have shown that it is theirs. */
  email?: string | undefined
  displayName: string
  birthDate?: string | undefined
  bio: string
  /** In the bio. */
  named?: readonly Named[] | undefined
  pronouns?: string | null | undefined
  locale: string
  picture?: string | undefined
  banner?: string | undefined
  createdAt: string
  /** Wears the staff's badge, which gives no rights. */
  staff: boolean
  consoleRole?: ConsoleRole | undefined
  developer: boolean
  verified: boolean
  userTag: UserTag | null
  /** Its id. */
  favoriteGame?: string | undefined
  settings: PlayerSettings
  integrations: Readonly<Partial<Record<IntegrationPlatform, LinkedAccount>>>
  /** What the player has answered when asked about streaming. */
  streamerPrompt?: StreamerPrompt
}

/** The coloured chip beside a player's name. */
export interface UserTag {
  userTagId: string
  label: string
  colorKey: string | null
  iconKey: string | null
  fontKey: string | null
}

interface StreamerPrompt {
  streamerPromptState: StreamerAnswer
  streamerPromptSnoozeCount: number
  streamerPromptSnoozedUntil: string | null
}

/** Who looks; undefined when signed out. */
export type Viewer = Player | undefined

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
  showLiveStream: false,
}

export interface Follow {
  followerId: string
  followedId: string
  since: string
  /** A private player has yet to accept it. */
  requestId?: string | undefined
}
export type FollowRequest = Follow & { requestId: string }

export interface Block {
  blockerId: string
  blockedId: string
  since: string
}
