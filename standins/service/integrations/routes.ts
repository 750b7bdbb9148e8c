/*
 * Lets a player link and unlink accounts on other platforms. The connect route checks the owner
 * and answers with an address that carries a signed ticket. The browser then opens `/link`, which
 * takes the player and the platform from that ticket alone, stores a made-up account and redirects
 * back. Linking and unlinking both end in `keep`, so the stored accounts, the profile and the
 * client's signal change together.
 */
import { notFound } from '../http/refusal.ts'
import { HANDLED, route, type Route } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { knownPlatform } from './known-platform.ts'
import { profileDataRoutes } from './profile-data-routes.ts'
import { steamRoutes } from './steam-routes.ts'

const LINK_SECONDS = 600

/**
 * Returns the same player after the check, so a route can check and read in one expression.
 */
function owner(player: Player, userId: string) {
  refuseForeign(player, userId)
  return player
}

/** Links players' accounts on other platforms. */
export function integrationRoutes(service: Service): Route[] {
  const { url, people, profiles, tokens, notifications, achievements, now } = service

  /** Stores the linked accounts, and adds or removes their boxes and links on the profile. */
  function keep(player: Player, integrations: Player['integrations']) {
    // The later steps need the player that `change` returns, because `matchAccounts` compares the
    // profile with the new set of accounts.
    const changed = people.change(player, { integrations })
    profiles.matchAccounts(changed)
    notifications.signal(player.userId, 'USER_UPDATED')
    return changed
  }

  return [
    ...profileDataRoutes(service),
    ...steamRoutes(service),
    route('GET /api/users/:userId/integrations/twitch/status', { access: 'player' }, ({ player, params }) => {
      const link = owner(player, params.userId).integrations['twitch']
      return {
        linked: link !== undefined,
        markersScopeGranted: link !== undefined,
        twitchUsername: link?.username ?? null,
        pastBroadcastsAvailable: link !== undefined,
        vodImportEnabled: true,
      }
    }),
    route(
      'GET /api/users/:userId/integrations/:platform/connect',
      { access: 'player' },
      ({ player, params, query }) => {
        // Two words with a space between, such as `twitch desktop`, which `/link` splits again.
        // Anything but exactly `true` counts as web.
        const scope = `${knownPlatform(params.platform)} ${query.get('desktop') === 'true' ? 'desktop' : 'web'}`
        const ticket = tokens.sign({ aud: 'link', sub: owner(player, params.userId).accountId, scope }, LINK_SECONDS)
        return { redirectUrl: `${url}/link?ticket=${ticket}` }
      },
    ),
    // Plays the other platform's page on which the player agrees to the link. It sends the browser back as that page
    // would.
    route('GET /link', { access: 'anyone' }, ({ query, response }) => {
      const { sub, scope } = tokens.check(query.get('ticket') ?? '', 'link')
      const [name = '', returnTo] = scope.split(' ')
      const linked = knownPlatform(name)
      const player = people.ofAccount(sub)
      if (!player) throw notFound('player')
      // For example, okto_9 linking Twitch gets `okto_9_twitch`.
      const username = `${player.displayName}_${linked}`
      // If the account was linked before, its settings are kept.
      const account = { ...player.integrations[linked], username, linkedAt: new Date(now()).toISOString() }
      // Only this platform's entry is replaced. The review gets the player as stored, with the new
      // account.
      achievements.review(keep(player, { ...player.integrations, [linked]: account }))
      const result = new URLSearchParams({ [`${linked}_connected`]: 'true', linkedUsername: username })
      const target = returnTo === 'desktop' ? 'kestova-desktop://integrations' : `${url}/dashboard/account`
      response.writeHead(303, { Location: `${target}?${result}` }).end()
      return HANDLED
    }),
    route('DELETE /api/users/:userId/integrations/:platform', { access: 'player' }, ({ player, params }) => {
      // Copies all entries but this platform's, so the player's current object isn't changed.
      const { [knownPlatform(params.platform)]: _gone, ...integrations } = owner(player, params.userId).integrations
      return profiles.me(keep(player, integrations))
    }),
  ]
}
