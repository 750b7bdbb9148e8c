/*
 * Manages players' profiles and settings, name checks, blocks, the game being played and the
 * deletion of a player with what belongs to them. Request bodies are checked by schemas first,
 * then handlers change the shared store and answer with a view that fits the asker. Changing or
 * deleting a profile goes through a check that the record is the player's own, and reading one
 * goes through a check of blocks and privacy. A new profile needs an account without one, and its
 * name must be free.
 */
import { z } from 'zod'
import type { Player } from '../data/records.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../service.ts'

/**
 * Trimmed before it is measured, so " Mia " passes with three characters. Letters and digits of
 * any script are allowed, but no spaces inside: "Mia 7" fails and "Mia_7" passes.
 */
const displayName = z
  .string()
  .trim()
  .min(3)
  .max(16)
  .regex(/^[\p{L}\p{Nd}_-]+$/u, 'Letters, digits, "_" and "-" only')
/**
 * A plain date is parsed as midnight UTC, so today's date still passes. This compares with the
 * machine's clock, not with the one that the service is given.
 */
const birthDate = z.iso.date().refine((date) => Date.parse(date) < Date.now(), 'Lies in the future')
const bio = z.string().trim().max(500)
const pronouns = z.string().trim().max(40)
const locale = z.string().regex(/^[a-z]{2}(-[A-Za-z]{2,4})?$/)

const newPlayer = z.object({
  displayName,
  birthDate,
  locale: locale.default('en-US'),
  bio: bio.default(''),
  pronouns: pronouns.optional(),
})

/**
 * Pronouns may be null here, unlike in a new profile: null clears them, while leaving them out
 * keeps the old ones.
 */
const profileChange = z.object({
  displayName: displayName.optional(),
  birthDate: birthDate.optional(),
  bio: bio.optional(),
  pronouns: pronouns.nullish(),
  locale: locale.optional(),
})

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
  })
  .partial()

/**
 * Strict, so a single unknown key refuses the whole request. The handler later parses the body
 * with each half again, and those schemas drop the keys of the other half.
 */
const playerChange = z.strictObject({ ...profileChange.shape, ...settingsChange.shape })

export function userRoutes(service: Service): Route[] {
  const { store, views } = service

  // Capitals don't make a name different. The exception is compared by identity, so it has to be
  // the stored record itself and not a copy; otherwise players couldn't change only the capitals
  // of their own name.
  const isTaken = (name: string, except?: Player) =>
    store.players.find((each) => each !== except && each.displayName.toLowerCase() === name.toLowerCase()) !== undefined

  function refuseTaken(name: string, except?: Player) {
    if (isTaken(name, except)) throw new Refusal(409, 'NAME_TAKEN', 'Somebody else has this name')
  }

  /** Players change their own record only. */
  function own(player: Player, userId: string) {
    // There is no exception for staff: they too can change or delete only their own profile here.
    if (player.userId !== userId) throw forbidden('This is another player’s profile')
    const owner = store.players.get(userId)
    if (!owner) throw notFound('player')
    return owner
  }

  function visible(player: Player | undefined, viewer: Player | undefined) {
    // A blocked viewer gets the same answer as for a player who doesn't exist.
    if (!player || (viewer && views.isBlocked(viewer.userId, player.userId))) throw notFound('player')
    // Privacy never restricts what players see of themselves. Others who don't follow a private
    // player get the restricted profile instead of a refusal.
    const isPrivate = player.settings.privateAccount && viewer?.userId !== player.userId
    const mayRead = !isPrivate || (viewer && views.followState(viewer.userId, player.userId).following)
    return mayRead ? views.publicProfile(player) : views.restrictedProfile(player)
  }

  return [
    route('GET /api/users/authenticated', { access: 'account' }, () => ({ authenticated: true })),
    route('GET /api/users/authorized', { access: 'account' }, ({ player }) => {
      if (!player) throw new Refusal(404, 'NO_PROFILE', 'This account has no profile yet')
      return views.me(player)
    }),
    route('GET /api/users/exists/:name', { access: 'anyone', perMinute: 120 }, ({ params }) => isTaken(params.name)),
    route('POST /api/users', { access: 'account', body: newPlayer }, ({ account, player, body }) => {
      if (player) throw new Refusal(409, 'HAS_PROFILE', 'This account has a profile already')
      refuseTaken(body.displayName)
      // A token can outlive its account, so the account is looked up again before a profile is
      // made for it.
      const known = store.accounts.get(account.sub)
      if (!known) throw new Refusal(401, 'NO_ACCOUNT', 'This account is gone')
      return reply(201, views.me(service.createPlayer(known, body)))
    }),
    route('PATCH /api/users/me/locale', { access: 'player', body: z.object({ locale }) }, ({ player, body }) => {
      store.players.change(player.userId, body)
      return body
    }),
    route('POST /api/users/me/desktop-download-email', { access: 'player', perMinute: 3 }, () => reply(202)),
    route('GET /api/users/me/email', { access: 'player' }, ({ player }) => ({ email: player.email, confirmed: true })),
    route(
      'POST /api/users/email/confirm',
      { access: 'anyone', body: z.object({ token: z.string().min(1) }) },
      ({ body }) => {
        // Links from a mail: no mail is ever sent here, so two fixed ones stand for them.
        if (body.token === 'confirm-expired') throw new Refusal(410, 'EXPIRED', 'This link has expired')
        if (body.token !== 'confirm-me') throw notFound('link')
      },
    ),

    route('GET /api/users/by-displayname/:name/profile', { access: 'visitor' }, ({ params, player }) =>
      visible(
        store.players.find((each) => each.displayName.toLowerCase() === params.name.toLowerCase()),
        player,
      ),
    ),
    route('GET /api/users/:userId/profile', { access: 'visitor' }, ({ params, player }) =>
      visible(store.players.get(params.userId), player),
    ),
    route('PATCH /api/users/:userId', { access: 'player', body: playerChange }, ({ params, player, body }) => {
      const owner = own(player, params.userId)
      if (body.displayName) refuseTaken(body.displayName, owner)
      // Later spreads win: the stored record comes first, then the changed fields. Settings are
      // merged on their own, because a plain spread would replace the whole object and lose the
      // switches that weren't sent.
      const changed = store.players.put({
        ...owner,
        ...withoutGaps(profileChange.parse(body)),
        settings: { ...owner.settings, ...withoutGaps(settingsChange.parse(body)) },
      })
      // Sent after the change is stored, so whoever reads the player again on this signal gets the
      // new values.
      service.notifier.signal(owner.userId, 'USER_UPDATED')
      return views.me(changed)
    }),
    route('DELETE /api/users/:userId', { access: 'player' }, async ({ params, player }) => {
      const { userId, accountId } = own(player, params.userId)
      // Clips and posts are collected before their records go, because their files are discarded
      // only afterwards and couldn't be found any more.
      const clips = store.clips.filter(({ ownerId }) => ownerId === userId)
      const posts = store.posts.filter(({ authorId }) => authorId === userId)
      store.clips.remove(({ ownerId }) => ownerId === userId)
      store.posts.remove(({ authorId }) => authorId === userId)
      await service.uploads.discard(...clips, ...posts.flatMap(({ media }) => media))
      store.follows.remove(({ followerId, followedId }) => followerId === userId || followedId === userId)
      // Removes what the player received and also what others received because of the player.
      store.notifications.remove((each) => each.userId === userId || each.actorId === userId)
      store.players.remove((each) => each.userId === userId)
      store.accounts.remove((each) => each.accountId === accountId)
      service.grants.revoke(accountId)
    }),

    route(
      'POST /api/users/me/now-playing',
      { access: 'player', body: z.object({ externalGameId: z.string(), startedAt: z.iso.datetime() }) },
      ({ player, body }) => {
        // The client says when the game started, while seenAt comes from the service's clock.
        store.nowPlaying.put({ userId: player.userId, ...body, seenAt: new Date(service.now()).toISOString() })
      },
    ),
    route('DELETE /api/users/me/now-playing', { access: 'player' }, ({ player }) => {
      store.nowPlaying.remove(({ userId }) => userId === player.userId)
    }),

    route('GET /api/users/me/blocked', { access: 'player' }, ({ player }) =>
      store.blocks
        .filter(({ blockerId }) => blockerId === player.userId)
        .map(({ blockedId, since }) => ({ ...views.personById(blockedId), blockedAt: since })),
    ),
    route('POST /api/users/:userId/block', { access: 'player' }, ({ params: { userId }, player }) => {
      if (!store.players.get(userId) || userId === player.userId) throw notFound('player')
      // A follow is removed if both of its ends are in this pair. If A blocks B, then A to B and B
      // to A both go, while A to C stays. Lifting the block later doesn't bring them back.
      const between = new Set([player.userId, userId])
      store.follows.remove(({ followerId, followedId }) => between.has(followerId) && between.has(followedId))
      store.blocks.put({ blockerId: player.userId, blockedId: userId, since: new Date(service.now()).toISOString() })
    }),
    route('DELETE /api/users/:userId/block', { access: 'player' }, ({ params: { userId }, player }) => {
      store.blocks.remove(({ blockerId, blockedId }) => blockerId === player.userId && blockedId === userId)
    }),

    route(
      'POST /api/dev/login',
      { access: 'anyone', body: z.object({ admin: z.boolean().default(false) }) },
      ({ body }) => {
        const player = store.players.find(({ staff }) => staff === body.admin)
        if (!player) throw notFound('player')
        const { accountId, email } = player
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

/** Leaves out the fields that were not given. */
function withoutGaps<Fields extends object>(fields: Fields) {
  // In a spread, a key that holds undefined would overwrite the stored value. Null is let through,
  // which is how pronouns get cleared.
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as {
    [Key in keyof Fields]: Exclude<Fields[Key], undefined>
  }
}
