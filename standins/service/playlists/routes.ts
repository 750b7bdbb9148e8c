/*
 * Serves playlists over HTTP: lists and single views for visitors, and creation, edits, covers,
 * deletion and likes for players. Edits first call findToChange, which checks ownership and the
 * lock, then store through playlists.edit. Most answers are built by the views from the stored
 * record. Where a cover is replaced or dropped, the record changes first and the old file is
 * removed after it.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { findGameById, isSameGame } from '../games/catalogue.ts'
import { createOnce } from '../http/once.ts'
import { rowsOfPage, sorted } from '../http/paging.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import { tellMentioned } from '../notifications/mentions.ts'
import { whomNamedIn } from '../people/named.ts'
import type { Player, Viewer } from '../people/records.ts'
import { takePicture } from '../media/take-picture.ts'
import type { Service } from '../topics.ts'
import { MAX_ITEMS, type Playlist, type PlaylistItem } from './records.ts'
import { playlistSummary, playlistView } from './views.ts'

const MAX_COVER_MEGABYTES = 10
const LIKES_A_MINUTE = 30

/**
 * Trimming comes before the length checks, so a title of three spaces becomes empty and is
 * refused.
 */
const fields = z.object({
  title: z.string().trim().min(1).max(100),
  description: z.string().trim().max(500).optional(),
  isPrivate: z.boolean(),
})
/**
 * Only creation fills in isPrivate. In a PATCH a missing value has to stay missing, or it would
 * make a private playlist public.
 */
const newPlaylist = fields.extend({ isPrivate: z.boolean().default(false) })
/**
 * An empty title is allowed here, because newItem then takes the game's name.
 */
const item = z.object({ title: z.string().trim().max(200).default(''), externalGameId: z.string() })

/** Whether the playlist contains the game, from any shop. */
const holds = ({ items }: Pick<Playlist, 'items'>, gameId: string) =>
  items.some(({ externalGameId }) => isSameGame(externalGameId, gameId))

/** The text that others can read. Players who are mentioned in a private playlist aren't notified yet. */
const readable = (playlist?: Playlist) => (playlist?.isPrivate ? undefined : playlist?.description)

/**
 * Exactly MAX_ITEMS games still fit: 300 pass and 301 are refused.
 */
function refuseTooMany(items: readonly unknown[]) {
  if (items.length > MAX_ITEMS) throw new Refusal(409, 'FULL', `A playlist holds ${MAX_ITEMS} games`)
}

export function playlistRoutes(service: Service): Route[] {
  const { playlists, people, comments, uploads, notifications, now } = service

  const summaries = (rows: readonly Playlist[], viewer: Viewer) =>
    rows.map((playlist) => playlistSummary(service, playlist, viewer))

  function filtered(viewer: Viewer, query: URLSearchParams) {
    // Each filter counts only if it is given and not empty; with both, a playlist must match both.
    // Titles are compared exactly, including their case.
    const [title, userId] = [query.get('titleFilter.equals'), query.get('userFilter.equals')]
    return playlists
      .visibleTo(viewer)
      .filter((playlist) => (!title || playlist.title === title) && (!userId || playlist.ownerId === userId))
  }

  // Refuses a game that the catalogue doesn't know. Each call gives the item a new random id, so
  // callers that want to keep an id must put it back themselves.
  function newItem({ title, externalGameId }: z.infer<typeof item>): PlaylistItem {
    const game = findGameById(externalGameId)
    if (!game) throw notFound('game')
    return { playlistItemId: randomUUID(), externalGameId, title: title || game.name }
  }

  /** Finds the player's own playlist. Throws if it is closed to changes. */
  function findToChange(player: Player, playlistId: string) {
    const playlist = playlists.findOwn(player, playlistId)
    if (playlist.locked) throw forbidden('This playlist is locked')
    return playlist
  }

  function like(player: Player, playlistId: string, isLiked: boolean) {
    // findFor checks that the player may see the playlist, also when a like is taken back. The
    // lock isn't checked, so a locked playlist can still be liked.
    const { likerIds, ownerId, title } = playlists.setLiked(playlists.findFor(player, playlistId), player, isLiked)
    // Only the exact number counts: the tenth like gets here, the eleventh doesn't. A like that is
    // repeated at ten, or taken back and given again, gets here once more, which is why playlistId
    // goes along as oncePerDay.
    if (isLiked && likerIds.length === 10) {
      notifications.notify(ownerId, {
        type: 'PLAYLIST_LIKE_MILESTONE',
        notice: 'playlistLiked',
        values: { count: '10' },
        body: title,
        metadata: { playlistId },
        quoted: { type: 'PLAYLIST', id: playlistId },
        oncePerDay: playlistId,
      })
    }
  }

  const once = createOnce(playlists.madeBy)

  // Compares the texts as others could read them. When a private playlist becomes public, before
  // is undefined even if the description stayed the same, so its mentions are no longer held back.
  function announce(player: Player, playlist: Playlist, before?: Playlist) {
    tellMentioned(service, player, {
      text: readable(playlist),
      before: readable(before),
      type: 'MENTIONED_IN_CONTENT',
      notice: 'mentionedInPlaylist',
      quoted: { type: 'PLAYLIST', id: playlist.playlistId },
      metadata: { targetType: 'PLAYLIST', targetId: playlist.playlistId },
    })
  }

  const access = 'player'
  return [
    route('GET /api/playlists', { access: 'visitor' }, ({ player, query }) =>
      summaries(rowsOfPage(sorted(filtered(player, query), query), query, 10), player),
    ),
    route('GET /api/playlists/count', { access: 'visitor' }, ({ player, query }) => filtered(player, query).length),
    route('GET /api/playlists/my', { access }, ({ player, query }) =>
      playlists.ownedBy(player).map((playlist) => ({
        ...playlistSummary(service, playlist, player),
        containsGame: holds(playlist, query.get('externalGameId') ?? ''),
      })),
    ),
    route('GET /api/playlists/liked', { access }, ({ player, query }) => {
      // Starts from what the player may see now, so somebody else's playlist that has since become
      // private drops out.
      const liked = playlists.visibleTo(player).filter(({ likerIds }) => likerIds.includes(player.userId))
      return summaries(rowsOfPage(liked, query), player)
    }),
    route(
      'GET /api/playlists/containing-external-game/:externalGameId',
      { access: 'visitor' },
      ({ player, params }) => {
        const holding = playlists.visibleTo(player).filter((playlist) => holds(playlist, params.externalGameId))
        return summaries(holding, player)
      },
    ),
    route('GET /api/playlists/:playlistId', { access: 'visitor' }, ({ player, params }) =>
      playlistView(service, playlists.findFor(player, params.playlistId), player),
    ),
    route('POST /api/playlists', { access: 'author', body: newPlaylist, perMinute: 30 }, async (call) => {
      const { player, body } = call
      const playlist = await once(call, async (requestKey) => {
        const time = new Date(now()).toISOString()
        const added = playlists.add({
          ...body,
          named: whomNamedIn(people, body.description),
          playlistId: randomUUID(),
          ownerId: player.userId,
          requestKey,
          locked: false,
          items: [],
          likerIds: [],
          createdAt: time,
          updatedAt: time,
        })
        // Belongs to the creation: after once it would also run for a repeated request.
        announce(player, added)
        return added
      })
      return reply(201, playlistView(service, playlist, player))
    }),
    route(
      'PATCH /api/playlists/:playlistId',
      { access: 'author', body: fields.partial() },
      ({ player, params, body }) => {
        // Drops fields that are undefined, because spreading them in edit would wipe the stored
        // values.
        const given = Object.fromEntries(Object.entries(body).filter(([, value]) => value !== undefined))
        const before = findToChange(player, params.playlistId)
        // Without a new description the stored one is used, so named is worked out from the text
        // that the playlist will have.
        const { description = before.description } = body
        const named = whomNamedIn(people, description, { text: before.description, named: before.named })
        const playlist = playlists.edit(before, { ...given, named })
        announce(player, playlist, before)
        return playlistView(service, playlist, player)
      },
    ),
    route(
      'PATCH /api/playlists/:playlistId/items',
      { access: 'author', body: z.array(item).max(1000) },
      ({ player, params, body }) => {
        // A body of 301 to 1000 entries passes the schema and gets the FULL refusal here.
        refuseTooMany(body)
        const playlist = findToChange(player, params.playlistId)
        const before = new Map(playlist.items.map((each) => [each.externalGameId, each]))
        // The list is replaced whole, in the order given. Games that were there already keep their
        // playlistItemId and title, because the old item is spread last. newItem still runs for
        // them, so one that has left the catalogue makes the whole request fail.
        const items = body.map((each) => ({ ...newItem(each), ...before.get(each.externalGameId) }))
        return playlistView(service, playlists.edit(playlist, { items }), player)
      },
    ),
    route('POST /api/playlists/:playlistId/items/add', { access: 'author', body: item }, ({ player, params, body }) => {
      const playlist = findToChange(player, params.playlistId)
      // The same game from another shop counts as a duplicate too.
      if (holds(playlist, body.externalGameId)) throw new Refusal(409, 'HAS_GAME', 'The playlist has this game')
      const items = [...playlist.items, newItem(body)]
      refuseTooMany(items)
      return reply(201, playlistView(service, playlists.edit(playlist, { items }), player))
    }),
    route('DELETE /api/playlists/:playlistId/items/remove', { access }, ({ player, params, query }) => {
      const playlist = findToChange(player, params.playlistId)
      const gameId = query.get('externalGameId') ?? ''
      const items = playlist.items.filter(({ externalGameId }) => !isSameGame(externalGameId, gameId))
      // Equal lengths mean that the filter took nothing out.
      if (items.length === playlist.items.length) throw notFound('game in this playlist')
      playlists.edit(playlist, { items })
    }),
    route('PATCH /api/playlists/:playlistId/cover-image', { access: 'author' }, async ({ player, params, form }) => {
      // Refuses before the form is read and a picture is taken from it.
      findToChange(player, params.playlistId)
      const cover = await takePicture(uploads, player, await form(), { maxMegabytes: MAX_COVER_MEGABYTES })
      // Found again, because the playlist may have been changed or deleted while the picture was being uploaded.
      const playlist = findToChange(player, params.playlistId)
      const changed = playlists.edit(playlist, { cover })
      // The record already names the new cover, so the old file can go. playlist is still the
      // record from before the edit and holds the old name.
      await service.files.remove(playlist.cover)
      return playlistView(service, changed, player)
    }),
    route('DELETE /api/playlists/:playlistId/cover-image', { access }, async ({ player, params }) => {
      const playlist = findToChange(player, params.playlistId)
      // The key has to be given with undefined to overwrite the stored cover in edit; leaving it
      // out would keep the cover.
      playlists.edit(playlist, { cover: undefined })
      await service.files.remove(playlist.cover)
    }),
    route('DELETE /api/playlists/:playlistId', { access }, async ({ player, params }) => {
      // Uses findOwn rather than findToChange, so the owner can delete a locked playlist too.
      const playlist = playlists.findOwn(player, params.playlistId)
      playlists.remove(playlist)
      comments.removeFrom({ type: 'PLAYLIST', id: playlist.playlistId })
      await service.files.remove(playlist.cover)
    }),
    route(
      'POST /api/playlists/:playlistId/like',
      { access, body: z.object({}), perMinute: LIKES_A_MINUTE },
      ({ player, params }) => like(player, params.playlistId, true),
    ),
    route('DELETE /api/playlists/:playlistId/like', { access, perMinute: LIKES_A_MINUTE }, ({ player, params }) =>
      like(player, params.playlistId, false),
    ),
  ]
}
