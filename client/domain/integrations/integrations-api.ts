import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import { isDesktop, isPhone } from '../../core/build.ts'
import { api, authJsonConfig, path, type RequestOptions } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import type { CurrentUser } from '../../core/session/account.ts'

interface Redirect {
  /** Where the player agrees to the link. */
  redirectUrl?: unknown
}

export interface TwitchStatus {
  linked: boolean
  /** The link may also set markers on the player's streams. */
  markersScopeGranted?: boolean
  twitchUsername?: string | null
  /** False when Twitch keeps none of the player's streams. */
  pastBroadcastsAvailable?: boolean | null
  /** The player may record streams, whether Twitch is linked or not. */
  vodImportEnabled?: boolean
}

const redirectOf = ({ redirectUrl }: Redirect) => (typeof redirectUrl === 'string' ? redirectUrl : undefined)

async function startLink(userId: string, platform: IntegrationPlatform, query: NonNullable<RequestOptions['query']>) {
  const answer = await api.get<Redirect>(path`/api/users/${userId}/integrations/${platform}/connect`, {
    ...authJsonConfig(),
    query,
  })
  return redirectOf(answer)
}

/** For the log. Failures of the others stay out of it. */
const NAMES: Readonly<Partial<Record<IntegrationPlatform, string>>> = {
  steam: 'Steam',
  twitch: 'Twitch',
  discord: 'Discord',
  epicgames: 'Epic Games',
  youtube: 'YouTube',
  itchio: 'Itch.io',
  roblox: 'Roblox',
  xbox: 'Xbox',
}

const told = <Answer>(call: Promise<Answer>, platform: IntegrationPlatform, failure: (name: string) => string) => {
  const name = NAMES[platform]
  return name ? logged(call, failure(name)) : call
}

const twitchQuery = () => ({ mobile: isPhone(), desktop: isDesktop() })

/** Answers the page on which the player agrees to the link. */
export const connectAccount = (platform: IntegrationPlatform, userId: string) =>
  told(
    startLink(userId, platform, platform === 'twitch' ? twitchQuery() : { mobile: isPhone() }),
    platform,
    (name) => `Failed to initiate ${name} account connection:`,
  )

/** Answers the player's record, without the link and all that came with it. */
export const disconnectAccount = (platform: IntegrationPlatform, userId: string) =>
  told(
    api.delete<CurrentUser>(path`/api/users/${userId}/integrations/${platform}`, authJsonConfig()),
    platform,
    (name) => `Failed to disconnect ${name} account:`,
  )

export const reconnectTwitchAccount = (userId: string) =>
  startLink(userId, 'twitch', { ...twitchQuery(), reconnect: true })
export const getTwitchStatus = (userId: string) =>
  api.get<TwitchStatus>(path`/api/users/${userId}/integrations/twitch/status`, authJsonConfig())
