/*
 * Answers requests about the creator programme, sign-up codes and linked platform accounts.
 * Sign-up codes are not stored but worked out from the display name on each request. Linking takes
 * two requests: the connect route signs a ticket that carries the account, the platform and the
 * way back, and `/link` reads all three from the ticket, stores the link and redirects. Changes to
 * links go through `store.players.change` first, and the player is signalled afterwards.
 */
import { z } from 'zod'
import { INTEGRATION_PLATFORMS } from '../../../shared/integrations.ts'
import type { Player } from '../data/records.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { HANDLED, reply, route, type Route } from '../http/router.ts'
import type { Service } from '../service.ts'

const platform = z.enum(INTEGRATION_PLATFORMS)

/**
 * Ten minutes, handed to `tokens.sign` with each link ticket.
 */
const LINK_SECONDS = 600

/**
 * Upper-cases first, so that small letters survive the filter, then drops what is not A-Z, 0-9,
 * underscore or hyphen and pads to three characters. `Käthe` gives `KTHE`, and a name with no
 * usable character gives `XXX`. A new display name therefore means a new code.
 */
const signupCodeOf = ({ displayName }: Player) =>
  displayName
    .toUpperCase()
    .replaceAll(/[^A-Z0-9_-]/g, '')
    .padEnd(3, 'X')

/**
 * Returns the player so that a route can check the id in the path and read from the account in one
 * expression.
 */
function owner(player: Player, userId: string) {
  if (player.userId !== userId) throw forbidden('This is another player’s account')
  return player
}

/**
 * Narrows a path part to one of the listed platforms; any other name ends the request as not
 * found, before it can become a key in `integrations`.
 */
function known(name: string) {
  const result = platform.safeParse(name)
  if (!result.success) throw notFound('platform')
  return result.data
}

/** The creator programme, sign-up codes and linked accounts. */
export function creatorRoutes({ url, store, tokens, notifier, achievements, now }: Service): Route[] {
  const timestamp = () => new Date(now()).toISOString()

  return [
    route('GET /api/creators/me', { access: 'player' }, ({ player }) => {
      const application = store.applications.get(player.userId)
      // Tested before the application, so a verified player is active with or without one.
      if (player.verified)
        return { state: 'ACTIVE', termNumber: 1, termEndsAt: new Date(now() + 60 * 86_400_000).toISOString() }
      return application ? { state: 'PENDING', appliedAt: application.createdAt } : { state: 'NOT_APPLIED' }
    }),
    route(
      'POST /api/creators/applications',
      { access: 'player', body: z.record(z.string(), z.unknown()) },
      ({ player, body }) => {
        // Applications are looked up by player, so there is one each; a second attempt is refused
        // and the first stays as it was.
        if (store.applications.get(player.userId)) throw new Refusal(409, 'HAS_APPLIED', 'You have applied already')
        // `userId` and `createdAt` come after the spread, so fields of the same name in the body
        // can't replace them.
        return reply(201, store.applications.put({ ...body, userId: player.userId, createdAt: timestamp() }))
      },
    ),
    route('POST /api/creators/join', { access: 'player' }, ({ player }) => {
      if (!player.verified) throw forbidden('Only invited creators can join')
      return { state: 'ACTIVE', termNumber: 1 }
    }),
    route('GET /api/creators/me/dashboard', { access: 'player' }, ({ player }) => {
      if (!player.verified) throw notFound('dashboard')
      const day = 24 * 3_600_000
      // The three dates and day counts must agree: 30 days gone plus 60 left make the 90 of the
      // term. As both ends move with `now()`, the player is on day 30 at every request.
      return {
        termNumber: 1,
        termStartsAt: new Date(now() - 30 * day).toISOString(),
        termEndsAt: new Date(now() + 60 * day).toISOString(),
        termDay: 30,
        termLengthDays: 90,
        daysLeft: 60,
        profileViewsThisTerm: 4120,
        profileViewsThisWeek: 388,
        signupsThisTerm: 61,
        signupsThisWeek: 7,
        code: signupCodeOf(player),
        brandingKitUrl: null,
      }
    }),

    route('GET /api/signup-codes/mine', { access: 'player' }, ({ player }) => ({
      code: signupCodeOf(player),
      signupCount: 0,
    })),
    route('GET /api/signup-codes/lookup', { access: 'visitor' }, ({ query }) => {
      // Codes are in capitals, so the input is trimmed and raised to match: ` kthe ` finds `KTHE`.
      const code = query.get('code')?.trim().toUpperCase()
      const profile = query.get('profile')?.toLowerCase()
      // The profile name counts only when no code was given or the code was blank. A wrong code
      // therefore finds nobody, even beside a right profile name.
      const holder = store.players.find(
        (player) => signupCodeOf(player) === code || (!code && player.displayName.toLowerCase() === profile),
      )
      return holder && { code: signupCodeOf(holder), holderDisplayName: holder.displayName }
    }),
    route(
      'POST /api/signup-codes/attribute',
      {
        access: 'player',
        body: z.object({ code: z.string().optional(), referredByDisplayName: z.string().optional() }),
      },
      () => undefined,
    ),

    route('GET /api/users/:userId/integrations/twitch/status', { access: 'player' }, ({ player, params }) => {
      // All the flags below follow from whether this entry exists; no scopes are stored apart from
      // it.
      const link = owner(player, params.userId).integrations['twitch']
      return {
        linked: link !== undefined,
        markersScopeGranted: link !== undefined,
        twitchUsername: link?.username ?? null,
        pastBroadcastsAvailable: link !== undefined,
        vodImportEnabled: link !== undefined,
      }
    }),
    route(
      'GET /api/users/:userId/integrations/:platform/connect',
      { access: 'player' },
      ({ player, params, query }) => {
        // Platform and way back travel as two words, such as `twitch desktop`, which `/link`
        // splits at the space.
        const scope = `${known(params.platform)} ${query.get('desktop') === 'true' ? 'desktop' : 'web'}`
        const ticket = tokens.sign({ aud: 'link', sub: owner(player, params.userId).accountId, scope }, LINK_SECONDS)
        return { redirectUrl: `${url}/link?ticket=${ticket}` }
      },
    ),
    // Stands for the other platform's own consent page, which would send the browser back like this.
    route('GET /link', { access: 'anyone' }, ({ query, response }) => {
      // The route is open to anyone, so the ticket alone says whose account is linked. The `link`
      // audience must match the one it was signed with.
      const { sub, scope } = tokens.check(query.get('ticket') ?? '', 'link')
      const [linked = '', returnTo] = scope.split(' ')
      const player = store.players.find(({ accountId }) => accountId === sub)
      if (!player) throw notFound('player')
      const username = `${player.displayName}_${linked}`
      // Copies the other links and sets this one, so linking again replaces the name and date for
      // that platform only.
      const integrations = { ...player.integrations, [linked]: { username, linkedAt: timestamp() } }
      store.players.change(player.userId, { integrations })
      notifier.signal(player.userId, 'USER_UPDATED')
      achievements.review(player.userId)
      // `URLSearchParams` escapes the display name, which may hold characters that can't stand in
      // a header or URL as they are.
      const result = new URLSearchParams({ [`${linked}_connected`]: 'true', linkedUsername: username })
      const target = returnTo === 'desktop' ? 'kestova-desktop://integrations' : `${url}/integrations/returned`
      response.writeHead(303, { Location: `${target}?${result}` }).end()
      return HANDLED
    }),
    route('DELETE /api/users/:userId/integrations/:platform', { access: 'player' }, ({ player, params }) => {
      // Takes the named platform out and keeps the rest. If it was not linked, the same links are
      // stored again and the answer doesn't change.
      const { [known(params.platform)]: _gone, ...integrations } = owner(player, params.userId).integrations
      store.players.change(player.userId, { integrations })
      notifier.signal(player.userId, 'USER_UPDATED')
      return { disconnected: true }
    }),
  ]
}
