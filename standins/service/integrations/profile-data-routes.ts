/*
 * Lets players read and change what they show of their linked accounts, and lets visitors fetch
 * the parts that are loaded apart from the profile. The owner's routes go through `findAccount`,
 * which refuses other players and fills in default settings. The visitors' routes first ask
 * whether they may read the player, then use only what `showProfile` lets through. A change is
 * checked completely before it is stored, and only then are the accounts matched and the player's
 * clients told.
 */
import { z } from 'zod'
import type { IntegrationPlatform } from '../../../shared/integrations.ts'
import { isServerAddress } from '../../../shared/invites-and-servers.ts'
import type { AccountSettings } from '../../../shared/service/integrations.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { checkBody, route, type Route, type Sent } from '../http/router.ts'
import { refuseForeign } from '../people/own.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { settingsOf, shownSettings } from './integrations.ts'
import { twitchClips } from './made-up-content.ts'
import { askServer } from './minecraft-servers.ts'
import { platforms } from './platforms.ts'
import { knownPlatform } from './known-platform.ts'

/** How long a player must wait between two checks, as they cost both this service and the game server time. */
const SERVER_PAUSE_MS = 5000

const serverCheck = z.object({ address: z.string().trim().refine(isServerAddress, 'Not shaped like a server address') })

type Settings = Sent<AccountSettings[keyof AccountSettings]> & Readonly<Record<string, unknown>>

/**
 * Refuses foreign players first, so that they learn nothing about which accounts are linked. An
 * account that isn't linked gets the same answer as Steam, which is turned away here.
 */
function findAccount(player: Player, { userId, platform: name }: { userId: string; platform: string }) {
  refuseForeign(player, userId)
  const platform = knownPlatform(name)
  const account = player.integrations[platform]
  if (!account || platform === 'steam') throw notFound('account')
  return { platform, account, settings: settingsOf(account, platform) as Settings }
}

/**
 * The settings that contain texts, such as addresses and videos. Others can read these, unlike those that are on or
 * off.
 */
const contentOf = (settings: Settings) =>
  JSON.stringify(Object.entries(settings).filter(([, value]) => typeof value !== 'boolean'))

/** What players show of their accounts on other platforms. Steam has its own routes. */
export function profileDataRoutes(service: Service): Route[] {
  const { files, people, profiles, integrations, notifications, sanctions, now } = service
  // When each player last changed their server, in milliseconds. It is kept in memory, so it
  // starts empty with the service.
  const serverChangedAt = new Map<string, number>()

  // Checks and records in one step, so it may only be called when a change is really about to
  // happen. After a change at 10,000 ms, one at 14,999 is refused and one at 15,000 passes. A
  // refused attempt doesn't make the wait longer.
  function refuseHastyServer(player: Player) {
    if (now() - (serverChangedAt.get(player.userId) ?? 0) < SERVER_PAUSE_MS) {
      throw new Refusal(429, 'TOO_MANY_REQUESTS', 'You changed your server a moment ago', { 'Retry-After': '5' })
    }
    serverChangedAt.set(player.userId, now())
  }

  return [
    route(
      'GET /api/users/:userId/integrations/:platform/profile-data',
      { access: 'player' },
      ({ params, player }) => findAccount(player, params).settings,
    ),
    route(
      'PATCH /api/users/:userId/integrations/:platform/profile-data',
      { access: 'player', body: z.record(z.string(), z.unknown()) },
      ({ params, player, body }) => {
        const { platform, account, settings: old } = findAccount(player, params)
        // The body may hold just the settings that change, as the old ones fill the gaps. The
        // merge is shallow: a list that is sent replaces the old list entirely. The schema then
        // checks the result as a whole.
        const settings = checkBody(platforms[platform].settings, { ...old, ...body }) as typeof old
        // Silenced players can still flip switches, as `contentOf` leaves out booleans; only a
        // change to something that others can read is refused.
        if (contentOf(settings) !== contentOf(old)) sanctions.refuseSilenced(player)
        // Comes after the refusals above, because it records the time: a change that was refused
        // there must not start the pause.
        if (settings['favoriteServerAddress'] !== old['favoriteServerAddress']) refuseHastyServer(player)
        // Replaces only this platform's entry and keeps the account's other fields, such as the
        // username. The spread in the next step keeps the other platforms' accounts.
        const linked: Partial<Record<IntegrationPlatform, typeof account>> = { [platform]: { ...account, settings } }
        profiles.matchAccounts(people.change(player, { integrations: { ...player.integrations, ...linked } }))
        notifications.signal(player.userId, 'USER_UPDATED')
        return settings
      },
    ),
    route(
      'GET /api/users/:userId/integrations/:platform/profile-data/live',
      { access: 'player' },
      ({ params, player }) => {
        const { platform, account, settings } = findAccount(player, params)
        // Undefined for platforms that offer nothing to choose from, such as Xbox; the settings
        // are sent all the same.
        return { ...settings, liveData: platforms[platform].choices?.(integrations.know(player, account)) }
      },
    ),

    // Everybody who may see the profile may know whether the channel is live.
    route(
      'GET /api/users/:userId/integrations/twitch/profile-data/live',
      { access: 'visitor' },
      ({ params: { userId }, player }) => {
        if (!people.mayRead(player, userId)) throw notFound('player')
        const owner = people.findFor(player, userId)
        // Uses the visitors' view for everybody, the owner included. A hidden or missing channel
        // gives null instead of an error.
        return { liveData: integrations.viewsOf(owner, { isOwner: false }).integrationData['twitch'] ?? null }
      },
    ),

    route('GET /api/users/:userId/integrations/twitch/clips', { access: 'visitor' }, ({ params, player }) => {
      if (!people.mayRead(player, params.userId)) throw notFound('player')
      const owner = people.findFor(player, params.userId)
      // Needs both: the settings tell that the account is shown, the record holds the account
      // itself. If either is missing, the answer is an empty list.
      const account = shownSettings(owner, 'twitch') && owner.integrations['twitch']
      return account ? twitchClips(integrations.know(owner, account)) : []
    }),

    route(
      'GET /api/users/:userId/integrations/minecraft/server-status',
      { access: 'visitor' },
      ({ params: { userId }, player }) => {
        // A player who can't be read, a hidden account and a missing address all end in the same
        // refusal, so a visitor can't tell which it was.
        const settings = people.mayRead(player, userId) && shownSettings(people.findFor(player, userId), 'minecraft')
        const address = settings && settings['favoriteServerAddress']
        if (typeof address !== 'string' || !address) throw notFound('server')
        // The reason stays out of the visitors' answer; the owner gets it from the check below.
        const { reason: _reason, icon, ...status } = askServer(address, now())
        return { ...status, icon: icon && files.address(`pictures/${icon}.webp`) }
      },
    ),
    route(
      'POST /api/users/:userId/integrations/minecraft/profile-data/server-check',
      { access: 'player', body: serverCheck, perMinute: 60 },
      ({ params, player, body }) => {
        refuseForeign(player, params.userId)
        // Stores nothing and doesn't count as a change of server, so an owner can try an address
        // before saving it.
        const { online, reason, playersOnline, playersMax } = askServer(body.address, now())
        return { online, reason, playersOnline, playersMax }
      },
    ),
  ]
}
