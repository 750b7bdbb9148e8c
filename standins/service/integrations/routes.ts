import { z } from 'zod'
import { INTEGRATION_PLATFORMS } from '../../../shared/integrations.ts'
import { forbidden, notFound } from '../http/refusal.ts'
import { HANDLED, route, type Route } from '../http/router.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'

const platform = z.enum(INTEGRATION_PLATFORMS)

const LINK_SECONDS = 600

function owner(player: Player, userId: string) {
  if (player.userId !== userId) throw forbidden('This is another player’s account')
  return player
}

function known(name: string) {
  const result = platform.safeParse(name)
  if (!result.success) throw notFound('platform')
  return result.data
}

/** The accounts on other platforms that players link. */
export function integrationRoutes({ url, people, tokens, notifications, achievements, now }: Service): Route[] {
  return [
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
        const scope = `${known(params.platform)} ${query.get('desktop') === 'true' ? 'desktop' : 'web'}`
        const ticket = tokens.sign({ aud: 'link', sub: owner(player, params.userId).accountId, scope }, LINK_SECONDS)
        return { redirectUrl: `${url}/link?ticket=${ticket}` }
      },
    ),
    // Stands for the other platform's own consent page, which would send the browser back like this.
    route('GET /link', { access: 'anyone' }, ({ query, response }) => {
      const { sub, scope } = tokens.check(query.get('ticket') ?? '', 'link')
      const [linked = '', returnTo] = scope.split(' ')
      const player = people.ofAccount(sub)
      if (!player) throw notFound('player')
      const username = `${player.displayName}_${linked}`
      const integrations = { ...player.integrations, [linked]: { username, linkedAt: new Date(now()).toISOString() } }
      const linkedPlayer = people.change(player, { integrations })
      notifications.signal(player.userId, 'USER_UPDATED')
      achievements.review(linkedPlayer)
      const result = new URLSearchParams({ [`${linked}_connected`]: 'true', linkedUsername: username })
      const target = returnTo === 'desktop' ? 'kestova-desktop://integrations' : `${url}/dashboard/account`
      response.writeHead(303, { Location: `${target}?${result}` }).end()
      return HANDLED
    }),
    route('DELETE /api/users/:userId/integrations/:platform', { access: 'player' }, ({ player, params }) => {
      const { [known(params.platform)]: _gone, ...integrations } = owner(player, params.userId).integrations
      people.change(player, { integrations })
      notifications.signal(player.userId, 'USER_UPDATED')
      return { disconnected: true }
    }),
  ]
}
