import { api, authJsonConfig, longTimeoutApi, optionalAuthJsonConfig, path } from '../../core/service/http.ts'
import type { CarStyle, IntegrationKey } from './integration-data.ts'

/** What players let others see of each linked account. */
export interface AccountSettings {
  discord: {
    showProfile: boolean
    suggestConnections?: boolean
    favoriteServerIds?: readonly string[]
    /** Links that let others join, by server. */
    serverInvites?: Readonly<Record<string, string>>
  }
  epicGames: { showProfile: boolean; favoriteCarStyle?: CarStyle | null }
  itchio: { showProfile: boolean; showPublishedGames?: boolean; selectedGameIds?: readonly string[] }
  minecraft: { showProfile: boolean; showSkin?: boolean; favoriteServerAddress?: string | null }
  roblox: { showProfile: boolean; showExperiences?: boolean; showAvatar?: boolean }
  twitch: {
    showProfile: boolean
    showFollowerCount?: boolean
    showSubscriberCount?: boolean
    showUpcomingStreams?: boolean
    showChannelLink?: boolean
  }
  xbox: { showProfile: boolean; showGamerscore?: boolean }
  youtube: {
    showProfile: boolean
    showRecentVideos?: boolean
    selectedPlaylistIds?: readonly string[]
    sharedVideoMode?: 'LATEST_LONG_FORM' | 'PICKED'
    sharedVideoId?: string | null
    sharedVideoOnProfile?: boolean
    showChannelLink?: boolean
    channelTrailerId?: string | null
  }
}
/** Steam has a showcase in place of settings. */
export type AccountWithSettings = keyof AccountSettings

/** What an account offers to choose from, asked of its platform just now. */
export interface AccountOffers {
  discord: AccountSettings['discord'] & {
    liveData?: {
      availableServers?: readonly {
        readonly id: string
        readonly name: string
        readonly iconUrl?: string | null
        readonly memberCount?: number | null
      }[]
    }
  }
  itchio: AccountSettings['itchio'] & {
    liveData?: {
      availableGames?: readonly { readonly gameId: string; readonly title: string; readonly coverUrl?: string | null }[]
    }
  }
  youtube: AccountSettings['youtube'] & {
    liveData?: {
      availableVideos?: readonly {
        readonly videoId: string
        readonly title: string
        readonly thumbnailUrl?: string | null
        readonly durationSeconds?: number | null
      }[]
      availablePlaylists?: readonly { readonly playlistId: string; readonly title: string }[]
    }
  }
}

export interface ServerCheck {
  readonly online: boolean
  readonly reason?: 'refused' | 'unresolved' | 'unreachable'
  readonly playersOnline?: number
  readonly playersMax?: number
}

export interface ServerStatus {
  readonly online: boolean
  readonly playersOnline?: number
  readonly playersMax?: number
  readonly version?: string
  readonly icon?: string
  readonly motd?: readonly {
    readonly text: string
    readonly color?: string
    readonly bold?: boolean
    readonly italic?: boolean
    readonly underlined?: boolean
    readonly strikethrough?: boolean
    readonly obfuscated?: boolean
  }[]
}

const segmentOf = (account: IntegrationKey) => (account === 'epicGames' ? 'epic-games' : account)
const addressOf = (userId: string, account: IntegrationKey) =>
  path`/api/users/${userId}/integrations/${segmentOf(account)}/profile-data`

/** Every call but `getServerStatus` fails with what the service said. */
export const accountsApi = {
  getSettings: <Account extends AccountWithSettings>(userId: string, account: Account) =>
    longTimeoutApi.get<AccountSettings[Account]>(addressOf(userId, account), authJsonConfig()),
  updateSettings: <Account extends AccountWithSettings>(
    userId: string,
    account: Account,
    settings: Partial<AccountSettings[Account]>,
  ) => api.patch<AccountSettings[Account]>(addressOf(userId, account), settings, authJsonConfig()),
  getOffers: <Account extends keyof AccountOffers>(userId: string, account: Account) =>
    longTimeoutApi.get<AccountOffers[Account]>(`${addressOf(userId, account)}/live`, authJsonConfig()),
  checkMinecraftServer: (userId: string, address: string) =>
    api.post<ServerCheck>(`${addressOf(userId, 'minecraft')}/server-check`, { address }, authJsonConfig()),
  /** The owner's favourite Minecraft server; null when nobody can tell. */
  getServerStatus: (userId: string) =>
    api
      .get<ServerStatus>(path`/api/users/${userId}/integrations/minecraft/server-status`, optionalAuthJsonConfig())
      .catch(() => null),
}

/** Shows the account's box or hides it; all its other settings stay. */
export async function setAccountVisible(userId: string, account: IntegrationKey, showProfile: boolean) {
  if (account === 'steam') return
  if (account === 'minecraft') {
    await accountsApi.updateSettings(userId, account, { showProfile })
    return
  }
  const settings = await accountsApi.getSettings(userId, account)
  await accountsApi.updateSettings(userId, account, { ...settings, showProfile })
}
