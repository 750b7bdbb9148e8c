/*
 * Answers the requests that change a player's picture, banner, favourite game and tag, and those
 * that read what is playing or record visits. The changes go through one helper, which refuses
 * other players' ids, stores the fields, signals the update and answers with the player's own new
 * view. Uploads do more around it, because files have to be stored before and deleted after the
 * record changes.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { findGameById } from '../games/catalogue.ts'
import { notFound, Refusal } from '../http/refusal.ts'
import { route, type Route } from '../http/router.ts'
import { isTagReserved } from '../people/look-alikes.ts'
import { refuseForeign } from '../people/own.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { takePicture } from '../media/take-picture.ts'
import { iconName, isFont } from './theme.ts'

const TAG_COLORS = [
  'AMBER',
  'ORANGE',
  'RED',
  'ROSE',
  'PINK',
  'FUCHSIA',
  'YELLOW',
  'PURPLE',
  'VIOLET',
  'INDIGO',
  'BLUE',
  'SKY',
  'CYAN',
  'TEAL',
  'EMERALD',
  'GREEN',
  'LIME',
  'SLATE',
] as const

/**
 * Trimming comes before the limits, so "  Me " is stored as "Me" and a label of spaces is refused
 * as empty. The other fields may be left out: the colour then becomes TEAL, and icon and font
 * null. This replaces the whole tag, so fields left out don't keep their old values.
 */
const tag = z.object({
  label: z
    .string()
    .trim()
    .min(1)
    .max(8)
    .refine((label) => !/\p{Bidi_Control}/u.test(label), 'It would turn the words around it'),
  colorKey: z.enum(TAG_COLORS).nullable().default('TEAL'),
  iconKey: iconName.nullable().default(null),
  fontKey: z.string().refine(isFont, 'Not one of the fonts').nullable().default(null),
})
const visits = z.object({ visits: z.array(z.object({ targetUserId: z.string() })).max(200) })

/** The banner, picture and texts at the top of profiles, and their visitors. */
export function profileRoutes(service: Service): Route[] {
  const { files, uploads, people, profiles, notifications } = service

  // The check comes first, so nothing is stored or signalled for a foreign id. The view is built
  // from the record that `people.change` returns, not from the older `player`.
  function change(player: Player, userId: string, fields: Parameters<typeof people.change>[1]) {
    refuseForeign(player, userId)
    const changed = people.change(player, fields)
    notifications.signal(userId, 'USER_UPDATED')
    return profiles.me(changed)
  }

  // Makes the upload and the removal for one kind of picture. `path` is the name in the address
  // and `field` the one in the record, which differ for the profile picture.
  const pictureRoutes = (path: 'profile-picture' | 'banner', field: 'picture' | 'banner', mostPixels: number) => [
    route(`PATCH /api/users/:userId/${path}`, { access: 'author' }, async ({ params: { userId }, player, form }) => {
      // Checked here as well as in `change`, so that a foreign upload is refused before its form
      // is read and its file is stored.
      refuseForeign(player, userId)
      const picture = await takePicture(uploads, player, await form(), { mostPixels })
      const view = change(player, userId, { [field]: picture })
      // `player` is still the record from before the change, so this deletes the old file. It
      // comes after the change, so that the stored record never names a file that is already gone.
      await files.remove(player[field])
      return view
    }),
    route(`DELETE /api/users/:userId/${path}`, { access: 'player' }, async ({ params: { userId }, player }) => {
      const view = change(player, userId, { [field]: undefined })
      await files.remove(player[field])
      return view
    }),
  ]

  return [
    ...pictureRoutes('profile-picture', 'picture', 1024 * 1024),
    ...pictureRoutes('banner', 'banner', 1920 * 1080),
    route(
      'PATCH /api/users/:userId/favorite-game',
      { access: 'player', body: z.object({ externalGameId: z.string() }) },
      ({ params, player, body: { externalGameId } }) => {
        // Unknown ids are refused, so the stored favourite is one that the catalogue could find at
        // this time.
        if (!findGameById(externalGameId)) throw notFound('game')
        return change(player, params.userId, { favoriteGame: externalGameId })
      },
    ),
    route('DELETE /api/users/:userId/favorite-game', { access: 'player' }, ({ params, player }) =>
      change(player, params.userId, { favoriteGame: undefined }),
    ),
    route('PATCH /api/users/:userId/tag', { access: 'author', body: tag }, ({ params, player, body }) => {
      // Players may keep a reserved label that they already wear, for example to change its
      // colour. Otherwise it takes a staff member.
      if (!player.staff && body.label !== player.userTag?.label && isTagReserved(body.label))
        throw new Refusal(400, 'RESERVED', 'Only staff wear this tag')
      // The id stays the same when a tag is changed. A new one is made for a first tag, or after
      // the old one was deleted.
      const userTagId = player.userTag?.userTagId ?? randomUUID()
      return change(player, params.userId, { userTag: { userTagId, ...body } })
    }),
    route('DELETE /api/users/:userId/tag', { access: 'player' }, ({ params, player }) =>
      change(player, params.userId, { userTag: null }),
    ),

    route('GET /api/users/:userId/now-playing', { access: 'visitor' }, ({ params: { userId }, player }) =>
      people.mayRead(player, userId) ? profiles.nowPlaying.of(userId) : undefined,
    ),
    route('POST /api/profile-visits', { access: 'player', body: visits, perMinute: 120 }, ({ player, body }) => {
      for (const { targetUserId } of body.visits) {
        // Skips visits to oneself and to players whom the visitor may not see, without an error,
        // so that the others in the same request still count.
        if (targetUserId !== player.userId && people.maySee(player, targetUserId))
          profiles.noteVisit(player, targetUserId)
      }
    }),
  ]
}
