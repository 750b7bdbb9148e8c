import { isDesktop, isPhone } from '../../core/build.ts'
import { api, authJsonConfig, failureText, path, type RequestOptions } from '../../core/service/http.ts'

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

async function logged<Answer>(answer: Promise<Answer>, failure: string | undefined): Promise<Answer> {
  try {
    return await answer
  } catch (error) {
    if (failure) console.error(`${failure}:`, failureText(error))
    throw error
  }
}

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
const linkedAccount = (platform: string, name?: string) => ({
  connect: (userId: string) =>
    logged(startLink(userId, platform, { mobile: isPhone() }), name && `Failed to initiate ${name} account connection`),
  disconnect: (userId: string) => logged(endLink(userId, platform), name && `Failed to disconnect ${name} account`),
})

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
  logged(startLink(userId, 'twitch', twitchQuery()), 'Failed to initiate Twitch account connection')
export const reconnectTwitchAccount = (userId: string) =>
  startLink(userId, 'twitch', { ...twitchQuery(), reconnect: true })
export const getTwitchStatus = (userId: string) =>
  api.get<TwitchStatus>(path`/api/users/${userId}/integrations/twitch/status`, authJsonConfig())
export const { disconnect: disconnectTwitchAccount } = linkedAccount('twitch', 'Twitch')
