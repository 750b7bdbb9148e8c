/*
 * Wraps the service's routes by which a player's account on another platform is linked, linked
 * anew or let go, and the one that reads the Twitch status. The functions hand the promise of
 * their request to `logged`, together with the text for the log. Connecting and reconnecting both
 * go through `startLink`, which doesn't make the link itself but answers the address where the
 * player goes on.
 */
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import type { Query } from '../../../shared/service/calls.ts'
import { isDesktop, isPhone } from '../../core/build.ts'
import { ask } from '../../core/service/ask.ts'
import { logged } from '../../core/service/quiet.ts'

export type { TwitchStatus } from '../../../shared/service/integrations.ts'

const CONNECT = 'GET /api/users/:userId/integrations/:platform/connect'

async function startLink(userId: string, platform: IntegrationPlatform, query: Query<typeof CONNECT>) {
  const { redirectUrl } = await ask(CONNECT, { userId, platform, query }, { needs: {} })
  // A `redirectUrl` of null becomes undefined, so callers have one value to check for "no page".
  return redirectUrl ?? undefined
}

/** For the log. */
const NAMES: Readonly<Record<IntegrationPlatform, string>> = {
  steam: 'Steam',
  twitch: 'Twitch',
  discord: 'Discord',
  epicgames: 'Epic Games',
  youtube: 'YouTube',
  itchio: 'Itch.io',
  roblox: 'Roblox',
  xbox: 'Xbox',
  minecraft: 'Minecraft',
}

/**
 * A function, so that the build is asked at the time of the request. Only Twitch is told of the
 * desktop; the other platforms get `mobile` alone.
 */
const twitchQuery = () => ({ mobile: isPhone(), desktop: isDesktop() })

// Every call fails with what the service said.

/** Answers the page on which the player agrees to the link. */
export const connectAccount = (platform: IntegrationPlatform, userId: string) =>
  logged(
    startLink(userId, platform, platform === 'twitch' ? twitchQuery() : { mobile: isPhone() }),
    `Failed to initiate ${NAMES[platform]} account connection:`,
  )
/**
 * Sends the same request as a first Twitch link, with `reconnect: true` added to the query.
 */
export const reconnectTwitchAccount = (userId: string) =>
  logged(
    startLink(userId, 'twitch', { ...twitchQuery(), reconnect: true }),
    'Failed to initiate Twitch account connection:',
  )

/** Answers the player's record, without the link and all that came with it. */
export const disconnectAccount = (platform: IntegrationPlatform, userId: string) =>
  logged(
    ask('DELETE /api/users/:userId/integrations/:platform', { userId, platform }, { needs: { userId: '' } }),
    `Failed to disconnect ${NAMES[platform]} account:`,
  )

export const getTwitchStatus = (userId: string) =>
  logged(
    ask('GET /api/users/:userId/integrations/twitch/status', { userId }, { needs: {} }),
    'Error reading Twitch status:',
  )
