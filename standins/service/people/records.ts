import type { PlayerSettings, StreamerAnswer } from '../../../shared/service/account.ts'
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import type { LinkedAccount } from '../integrations/records.ts'
import type { Named } from './named.ts'

/** What a member of the staff may do in the management console. */
export type ConsoleRole = 'admin' | 'media' | 'readStats'

export interface Player {
  userId: string
  /** The account's id at the sign-in provider. */
  accountId: string
  /** The address for their mail, once they have confirmed it. */
  email?: string | undefined
  displayName: string
  birthDate?: string | undefined
  bio: string
  /** The players whom the bio names. */
  named?: readonly Named[] | undefined
  pronouns?: string | null | undefined
  locale: string
  picture?: string | undefined
  banner?: string | undefined
  createdAt: string
  /** Shows the staff's badge. It gives no rights. */
  staff: boolean
  consoleRole?: ConsoleRole | undefined
  developer: boolean
  verified: boolean
  userTag: UserTag | null
  /** The game's id. */
  favoriteGame?: string | undefined
  settings: PlayerSettings
  integrations: Readonly<Partial<Record<IntegrationPlatform, LinkedAccount>>>
  /** The player's answer to the question whether they stream. */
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

/** The player who looks at something; undefined when signed out. */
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
  /** Set while the follow waits for a private player to accept it. */
  requestId?: string | undefined
}
export type FollowRequest = Follow & { requestId: string }

export interface Block {
  blockerId: string
  blockedId: string
  since: string
}
