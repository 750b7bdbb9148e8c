import { isDesktop, isPhone } from '../../core/build.ts'
import { api, authJsonConfig, path, type RequestOptions } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'

interface Redirect {
  /** Where the player agrees to the link. */
  redirectUrl?: unknown
}

export interface TwitchStatus {
  linked: boolean
  /** The link may also set markers on the player's streams. */
  markersScopeGranted?: boolean
}

const redirectOf = ({ redirectUrl }: Redirect) => (typeof redirectUrl === 'string' ? redirectUrl : undefined)

async function startLink(userId: string, platform: string, query: NonNullable<RequestOptions['query']>) {
  const answer = await api.get<Redirect>(path`/api/users/${userId}/integrations/${platform}/connect`, {
    ...authJsonConfig(),
    query,
  })
  return redirectOf(answer)
}

const endLink = (userId: string, platform: string) =>
  api.delete(path`/api/users/${userId}/integrations/${platform}`, authJsonConfig())

/** The two operations of one platform; without a name their failures are not logged. */
function linkedAccount(platform: string, name?: string) {
  const told = <Answer>(call: Promise<Answer>, failure: string) => (name ? logged(call, failure) : call)
  return {
    connect: (userId: string) =>
      told(startLink(userId, platform, { mobile: isPhone() }), `Failed to initiate ${name} account connection:`),
    disconnect: (userId: string) => told(endLink(userId, platform), `Failed to disconnect ${name} account:`),
  }
}

export const { connect: connectDiscordAccount, disconnect: disconnectDiscordAccount } = linkedAccount(
  'discord',
  'Discord',
)
export const { connect: connectEpicGamesAccount, disconnect: disconnectEpicGamesAccount } = linkedAccount(
  'epicgames',
  'Epic Games',
)
export const { connect: connectItchioAccount, disconnect: disconnectItchioAccount } = linkedAccount('itchio', 'Itch.io')
export const { connect: connectRobloxAccount, disconnect: disconnectRobloxAccount } = linkedAccount('roblox', 'Roblox')
export const { connect: connectXboxAccount, disconnect: disconnectXboxAccount } = linkedAccount('xbox', 'Xbox')
export const { connect: connectMinecraftAccount, disconnect: disconnectMinecraftAccount } = linkedAccount('minecraft')
export const { connect: connectSteamAccount, disconnect: disconnectSteamAccount } = linkedAccount('steam', 'Steam')
export const { connect: connectYoutubeAccount, disconnect: disconnectYoutubeAccount } = linkedAccount(
  'youtube',
  'YouTube',
)

const twitchQuery = () => ({ mobile: isPhone(), desktop: isDesktop() })

export const connectTwitchAccount = (userId: string) =>
  logged(startLink(userId, 'twitch', twitchQuery()), 'Failed to initiate Twitch account connection:')
export const reconnectTwitchAccount = (userId: string) =>
  startLink(userId, 'twitch', { ...twitchQuery(), reconnect: true })
export const getTwitchStatus = (userId: string) =>
  api.get<TwitchStatus>(path`/api/users/${userId}/integrations/twitch/status`, authJsonConfig())
export const { disconnect: disconnectTwitchAccount } = linkedAccount('twitch', 'Twitch')
