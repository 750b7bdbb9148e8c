/*
 * Answers requests about players: their own profile and settings, other people's profiles, blocks
 * and the game being played. Zod schemas check the bodies; the handlers then check what needs
 * stored data, such as whether a name is free, and leave the storing to the services. A profile
 * change is answered from the record that `people.change` returns, because the `player` of the
 * request still has the old values. In these handlers the refusals come before the first write, so
 * a refused request leaves nothing half done.
 */
import { z } from 'zod'
import { defined } from '../../../shared/defined.ts'
import { passesDisplayNameRules } from '../../../shared/display-name.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../topics.ts'
import { acceptRequest } from './accept-request.ts'
import { ageOn, MINIMUM_AGE_YEARS } from './age.ts'
import { deletePlayer } from './delete-player.ts'
import { whomNamedIn } from './named.ts'
import { refuseForeign } from './own.ts'
import type { Player } from './records.ts'
import { isStaff } from './staff.ts'

const MAXIMUM_AGE_YEARS = 120

/**
 * Trimmed and normalized before the rules run, so that they judge the same text that is stored.
 */
const displayName = z.string().trim().normalize().refine(passesDisplayNameRules, 'Not a name that players may have')
const birthDate = z.iso
  .date()
  .refine((date) => ageOn(Date.now(), date) >= MINIMUM_AGE_YEARS, 'Players are 13 or older')
  .refine((date) => ageOn(Date.now(), date) <= MAXIMUM_AGE_YEARS, 'Nobody is that old')
/**
 * The 300 count after trimming, so spaces around the text don't use them up.
 */
const bio = z.string().trim().max(300)
const pronouns = z.enum(['HE_HIM', 'SHE_HER', 'THEY_THEM', 'HE_THEY', 'SHE_THEY', 'ANY_PRONOUNS', 'PREFER_NOT_TO_SAY'])
/**
 * Takes "de", "en-US" and "zh-Hant", but not "EN" or "zh-Hant-TW".
 */
const locale = z.string().regex(/^[a-z]{2}(-[A-Za-z]{2,4})?$/)

/**
 * Keys that aren't listed are dropped. That matters because `people.create` spreads these fields
 * over its defaults, so a key such as `staff` would replace the false there.
 */
const newPlayer = z.object({
  displayName,
  birthDate,
  locale: locale.default('en-US'),
  bio: bio.default(''),
  pronouns: pronouns.optional(),
})

/**
 * Every field may be missing, which means that it stays as it is. Only the pronouns may be null as
 * well.
 */
const profileChange = z.object({
  displayName: displayName.optional(),
  birthDate: birthDate.optional(),
  bio: bio.optional(),
  pronouns: pronouns.nullish(),
  locale: locale.optional(),
})

/**
 * Partial, so that one switch can be sent alone; `people.change` lays it over the stored settings.
 * A new setting has to be added here, too, or `playerChange` refuses it.
 */
const settingsChange = z
  .object({
    privateAccount: z.boolean(),
    sharedProfilePublic: z.boolean(),
    hideFollowerCount: z.boolean(),
    connectionPrivacy: z.enum(['VISIBLE_TO_ALL', 'CONNECTIONS_ONLY', 'HIDDEN']),
    shareConnectPrivacy: z.enum(['CONNECTIONS_ONLY', 'NO_ONE']),
    autoDownloadSharedMobile: z.boolean(),
    autoDownloadSharedDesktop: z.boolean(),
    showCreatorPosts: z.boolean(),
    showPronounsOnShared: z.boolean(),
    showBadgesOnShared: z.boolean(),
    showLiveStream: z.boolean(),
  })
  .partial()

/**
 * Profile fields and settings come side by side in one flat body. Being strict, it refuses an
 * unknown key instead of dropping it.
 */
const playerChange = z.strictObject({ ...profileChange.shape, ...settingsChange.shape })

const SNOOZE_MS = 7 * 86_400_000

/**
 * Handlers with access "account" may run without a player, since the account may have no profile
 * yet. Those with "visitor" pass `player` on as a viewer, who may be undefined, and those with
 * "player" use it unchecked.
 */
export function userRoutes(service: Service): Route[] {
  const { people, profiles, follows, notifications, accounts, sanctions } = service

  // With `by`, the player's own present name doesn't count as taken, so "Sefa" may become "sefa".
  // Reserved names are refused either way.
  function refuseTaken(name: string, by?: Player) {
    if (people.isNameTaken(name, by)) throw new Refusal(409, 'NAME_TAKEN', 'Somebody else has this name')
  }

  return [
    route('GET /api/users/authenticated', { access: 'account' }, () => ({ authenticated: true })),
    route('GET /api/users/authorized', { access: 'account' }, ({ player }) => {
      if (!player) throw new Refusal(404, 'NO_PROFILE', 'This account has no profile yet')
      return profiles.me(player)
    }),
    route('GET /api/users/exists/:displayName', { access: 'anyone', perMinute: 120 }, ({ params }) =>
      people.isNameTaken(params.displayName),
    ),
    route('POST /api/users', { access: 'account', body: newPlayer }, ({ account, player, body }) => {
      if (player) throw new Refusal(409, 'HAS_PROFILE', 'This account has a profile already')
      refuseTaken(body.displayName)
      // The stored account is needed, not just the id from the sign-in, because the new player
      // takes over its email.
      const known = accounts.get(account.sub)
      if (!known) throw new Refusal(401, 'NO_ACCOUNT', 'This account is gone')
      return reply(201, profiles.me(people.create(known, body)))
    }),
    route('PATCH /api/users/me/locale', { access: 'player', body: z.object({ locale }) }, ({ player, body }) => {
      people.change(player, body)
      return body
    }),
    route('GET /api/users/by-displayname/:name/profile', { access: 'visitor' }, ({ params, player }) =>
      profiles.viewFor(player, people.findNamedFor(player, params.name)),
    ),
    route('GET /api/users/:userId/profile', { access: 'visitor' }, ({ params, player }) =>
      profiles.viewFor(player, people.findFor(player, params.userId)),
    ),
    route('PATCH /api/users/:userId', { access: 'player', body: playerChange }, ({ params, player, body }) => {
      refuseForeign(player, params.userId)
      // What the body leaves out falls back to the present value and so counts as unchanged below.
      // An emptied bio is no reason to refuse a silenced player, as it gives others nothing to
      // read.
      const { displayName: name = player.displayName, bio: words = player.bio } = body
      // A player who may not post can't change name and bio, which others read, but may still change settings.
      if (name !== player.displayName || (words && words !== player.bio)) sanctions.refuseSilenced(player)
      // Asked only for a new name. Otherwise somebody whose present name counts as reserved
      // couldn't even change a setting.
      if (name !== player.displayName) refuseTaken(name, player)
      // Read before the change, to tell a profile that turns public from one that was public
      // already.
      const { privateAccount: wasPrivate } = player.settings
      // Each schema drops the keys of the other, which splits the flat body: { bio: 'Hi',
      // privateAccount: true } gives the field `bio` and the setting `privateAccount`. Without a
      // new bio, `words` is the old one, so the names in it keep their players.
      const changed = people.change(player, {
        ...defined(profileChange.parse(body)),
        named: whomNamedIn(people, words, { text: player.bio, named: player.named }),
        settings: defined(settingsChange.parse(body)),
      })
      // The profile is public now, so all open follow requests are accepted.
      if (wasPrivate && !changed.settings.privateAccount) {
        for (const request of follows.requestsTo(player)) acceptRequest(service, player, request)
      }
      notifications.signal(player.userId, 'USER_UPDATED')
      return profiles.me(changed)
    }),
    route(
      'PATCH /api/users/:userId/streamer-prompt',
      { access: 'player', body: z.object({ answer: z.enum(['ACCEPTED', 'SNOOZED', 'DECLINED']) }) },
      ({ params, player, body: { answer } }) => {
        refuseForeign(player, params.userId)
        const isSnoozed = answer === 'SNOOZED'
        // Only snoozing raises the count, and the other answers keep it: after two snoozes,
        // SNOOZED gives 3 and a time seven days ahead, while DECLINED leaves 2 and clears the
        // time.
        const streamerPrompt = {
          streamerPromptState: answer,
          streamerPromptSnoozeCount: (player.streamerPrompt?.streamerPromptSnoozeCount ?? 0) + (isSnoozed ? 1 : 0),
          streamerPromptSnoozedUntil: isSnoozed ? new Date(service.now() + SNOOZE_MS).toISOString() : null,
        }
        return profiles.me(people.change(player, { streamerPrompt }))
      },
    ),
    route('DELETE /api/users/:userId', { access: 'player' }, async ({ params, player }) => {
      refuseForeign(player, params.userId)
      await deletePlayer(service, player)
    }),

    route(
      'POST /api/users/me/now-playing',
      { access: 'player', body: z.object({ externalGameId: z.string(), startedAt: z.iso.datetime() }) },
      ({ player, body }) => profiles.nowPlaying.start(player, body),
    ),
    route('DELETE /api/users/me/now-playing', { access: 'player' }, ({ player }) => profiles.nowPlaying.stop(player)),

    route('GET /api/users/me/blocked', { access: 'player' }, ({ player }) =>
      follows.blockedBy(player).map(({ blockedId, since }) => ({ ...people.ownerCard(blockedId), blockedAt: since })),
    ),
    route('POST /api/users/:userId/block', { access: 'player' }, ({ params: { userId }, player }) => {
      // Players can't block themselves; that gets the same answer as an id that nobody has.
      if (!people.card(userId) || userId === player.userId) throw notFound('player')
      // A request may be open in either direction, so both are looked up and withdrawn before the
      // block is stored.
      const { incomingRequestId, outgoingRequestId } = follows.state(player.userId, userId)
      for (const id of [incomingRequestId, outgoingRequestId]) if (id) notifications.withdrawRequest(id)
      follows.block(player, userId)
      // Removes the other player's news from the lists on all devices.
      notifications.signal(player.userId, 'CONNECTION_REMOVED', { otherUserId: userId })
    }),
    route('DELETE /api/users/:userId/block', { access: 'player' }, ({ params, player }) =>
      follows.unblock(player, params.userId),
    ),

    route(
      'POST /api/dev/login',
      { access: 'anyone', body: z.object({ admin: z.boolean().default(false) }) },
      ({ body }) => {
        const player = people.forSignIn().find((each) => isStaff('admin', each) === body.admin)
        if (!player) throw notFound('player')
        const { accountId, email = '' } = player
        const seconds = service.settings.tokenSeconds
        return {
          token: service.tokens.signAccess({ accountId, scope: 'openid profile email' }, seconds),
          expiresIn: seconds,
          accountId,
          email,
        }
      },
    ),
  ]
}
