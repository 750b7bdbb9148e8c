/*
 * Turns requests to publish into stored posts. The media come from a file in a form, from a staged
 * upload that was announced first, or from clips in the player's library, and they are prepared
 * before `publish` is called. That step is synchronous: it adds the post, ties a clip that the
 * fields name to it, and sends the notifications. The posting routes run inside `once`, which
 * writes the request's key on the finished post and answers 201 with its view.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { PLAIN_BYTES } from '../../../shared/content-types.ts'
import { clipForOthers } from '../clips/for-others.ts'
import type { CloudClip } from '../clips/records.ts'
import { findExperience, findGame, games } from '../games/catalogue.ts'
import { createOnce } from '../http/once.ts'
import { Refusal, forbidden } from '../http/refusal.ts'
import { reply, route, type Call, type Route } from '../http/router.ts'
import { whomNamedIn } from '../people/named.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { MAX_CAPTION, type Post, type PostMedia } from './records.ts'
import { scanPost } from './scan.ts'
import { tellNamedInPost } from './tell-named.ts'
import { postView } from './views.ts'
import { wordsOf } from './words.ts'

/**
 * The limit for a file sent in a form, 103,809,024 bytes. A file of exactly this size still
 * passes, because the check is `>`.
 */
const MAX_DIRECT_BYTES = 99 * 1024 * 1024
const MAX_MEDIA = 5
/** Long enough that clients must ask for the progress. */
const PROCESSING_MS = 7000

/** Forms contain two characters for each line break, which count as one here. */
const text = (max: number) =>
  z
    .string()
    .overwrite((given) => given.replaceAll('\r\n', '\n'))
    .trim()
    .max(max)
    .optional()

/** The texts and choices of a post. In forms, all of them are texts. */
const postFields = z.object({
  caption: text(MAX_CAPTION),
  title: text(200),
  posterSeconds: z.coerce.number().min(0).max(36_000).optional(),
  eventCategory: text(100),
  gameEventMeta: text(10_000),
  externalGameId: text(100),
  gameName: text(200),
  noGame: z.boolean().optional(),
  robloxUniverseId: z.coerce.string().optional(),
  cloudClipId: z.string().optional(),
})
type PostFields = z.infer<typeof postFields>

/** Unusual kinds of videos are sent without a type. */
const isOfKind = (type: string, kind: 'image/' | 'video/') =>
  type.startsWith(kind) || (kind === 'video/' && type === PLAIN_BYTES)

const announcement = z.object({
  filename: z.string().min(1).max(300),
  contentType: z.string().refine((type) => isOfKind(type, 'video/'), 'Not a video'),
  sizeBytes: z.number().int().positive(),
})

/** Creates posts from a file in the form, from an upload, or from clips in the library. */
export function publishingRoutes(service: Service): Route[] {
  const { posts, people, clips, files, follows, uploads, notifications, clipMedia, shownMedia, settings, now } = service

  const madeOnce = createOnce(posts.madeBy)

  // `make` does the slow work with files. The key is written only after `make` has succeeded, so a
  // failed attempt leaves no post with that key.
  async function once(call: Call<string, 'player'>, make: () => Promise<Post>) {
    const post = await madeOnce(call, async (requestKey) => posts.change(await make(), { requestKey }))
    return reply(201, postView(service, post, call.player))
  }

  // Expects media that are already kept. Because there is no `await` in here, no other request can
  // come between adding the post and tying a clip to it.
  function publish(player: Player, fields: PostFields & Pick<Post, 'uploadId'>, media: readonly PostMedia[]) {
    const postId = randomUUID()
    // The id decides before the name. If neither finds a game, the post has no `gameId` but keeps
    // the given name as plain text; with `noGame` it gets neither.
    const game =
      games.find(({ externalGameId }) => externalGameId === fields.externalGameId) ?? findGame(fields.gameName)
    const createdAt = new Date(now()).toISOString()
    // A title `BEEP BEEP` and an id that starts with 1a2b3c4d give the slug `beep-beep-1a2b3c4d`;
    // without a title it begins with `post`. Empty titles and captions are stored as undefined. A
    // post with a video gets a `readyAt` 7000 ms from now, one with pictures alone gets none.
    const post = posts.add({
      postId,
      slug: `${(fields.title ?? 'post').toLowerCase().replaceAll(/[^a-z0-9]+/g, '-')}-${postId.slice(0, 8)}`,
      authorId: player.userId,
      uploadId: fields.uploadId,
      createdAt,
      title: fields.title || undefined,
      caption: fields.caption || undefined,
      named: whomNamedIn(people, wordsOf(fields)),
      media,
      isMediaChecked: true,
      ...(!fields.noGame && { gameId: game?.externalGameId, gameName: fields.gameName }),
      ...(fields.robloxUniverseId && { ugc: findExperience(fields.robloxUniverseId) }),
      eventCategory: fields.eventCategory,
      gameEventMeta: fields.gameEventMeta,
      status: settings.newPostStatus,
      scan: scanPost(fields, createdAt),
      ...(media.some(({ mediaType }) => mediaType === 'VIDEO') && { readyAt: now() + PROCESSING_MS }),
      viewCount: 0,
      reactions: {},
      reposts: {},
      crowd: { likes: 0, reposts: 0 },
    })
    // A film may be sent as a file although the library has the clip too. The search covers the
    // player's own clips, so an unknown or foreign id changes nothing. Once tied, the clip can no
    // longer be posted through `fromLibrary`.
    const clip = clips.ownedBy(player).find(({ cloudClipId }) => cloudClipId === fields.cloudClipId)
    if (clip) clips.change(clip, { postId })
    announce(player, post)
    return post
  }

  /** Notifies the players whom the post names, and the author's other friends. */
  function announce(player: Player, post: Post) {
    // Comes first because the result tells whom to skip below: a friend who is also named does not
    // get a second notification.
    const named = tellNamedInPost(service, player, post)
    const { postId } = post
    for (const { followedId: friendId } of follows.friendsFor(player, player.userId)) {
      if (named.has(friendId)) continue
      notifications.notify(friendId, {
        type: 'NEW_CONNECTION_POST',
        notice: 'clipPosted',
        body: post.title ?? '',
        actorId: player.userId,
        metadata: { postId },
        quoted: { type: 'POST', id: postId },
      })
    }
  }

  // Checks the file and the texts before anything is kept, so a refused form leaves no file
  // behind.
  async function postFromForm(call: Call<string, 'player'>, kind: 'image/' | 'video/') {
    const { player } = call
    const { file: upload, ...texts } = Object.fromEntries(await call.form())
    if (!(upload instanceof File)) throw new Refusal(400, 'INVALID', 'There is no file')
    const fields = postFields.safeParse(texts)
    if (!fields.success) throw new Refusal(400, 'INVALID', fields.error.issues[0]?.message ?? 'Not valid')
    if (!isOfKind(upload.type, kind)) throw new Refusal(415, 'UNSUPPORTED', `This takes ${kind}* files`)
    if (upload.size > MAX_DIRECT_BYTES) throw new Refusal(413, 'TOO_LARGE', 'The file is too large')
    return once(call, async () => {
      const media: PostMedia =
        kind === 'image/'
          ? { mediaType: 'IMAGE', file: await uploads.keepPicture(player, upload) }
          : await filmOf(player, await uploads.keepFilm(player, upload), fields.data.posterSeconds)
      return publish(player, fields.data, [media])
    })
  }

  // Turns a kept film into media for a post and takes over the file: it stays only if it is itself
  // what will be shown, and it is removed if making the copy fails.
  async function filmOf(player: Player, file: string, posterSeconds = 0): Promise<PostMedia> {
    // Must be taken from the film as it was sent. The copy may have other bytes, and the file may
    // be gone after the next steps.
    const contentHash = await files.hashOf(file)
    const shown = await shownMedia.copyOf(player.userId, file).catch(async (error: unknown) => {
      await files.remove(file)
      throw error
    })
    // `copyOf` may give back the same file; removing it then would take the film from the post.
    if (shown !== file) await files.remove(file)
    const poster = await clipMedia.poster(player.userId, shown, posterSeconds).catch(() => undefined)
    return { mediaType: 'VIDEO', file: shown, contentHash, poster, posterSeconds }
  }

  function fromLibrary(player: Player, id: string) {
    const clip = clips.findFinished(player, id)
    if (clip.origin === 'SHARE_CONNECT') throw forbidden('This clip is not yours')
    if (clip.postId) throw new Refusal(409, 'ALREADY_POSTED', 'This clip has been posted')
    return clip
  }

  // Looks at the clips twice. The first pass may wait for each clip in turn, and a refusal there
  // stops before a post exists. From the second pass to the end nothing waits, so a clip cannot be
  // posted elsewhere between its check and its link.
  async function publishFromLibrary(player: Player, ids: readonly string[], fields: PostFields) {
    const shown: CloudClip[] = []
    for (const id of ids) shown.push(await clipForOthers(service, fromLibrary(player, id)))
    // Found again, because the clips may have been posted or deleted meanwhile.
    const chosen = ids.map((id) => fromLibrary(player, id))
    const media = shown.map(({ cloudClipId, mediaKind, file, poster, durationSec }) => ({
      mediaType: mediaKind,
      file,
      poster,
      durationSec,
      cloudClipId,
    }))
    // A given name wins; otherwise the first clip decides, even if the others are from different
    // games.
    const gameName = fields.gameName ?? chosen[0]?.gameName
    const post = publish(player, { ...fields, gameName }, media)
    for (const clip of chosen) clips.change(clip, { postId: post.postId })
    return post
  }

  const access = 'author'
  const posting = { access, perMinute: 60, act: 'post' } as const
  return [
    route('POST /api/posts', posting, (call) => postFromForm(call, 'image/')),
    route('POST /api/posts/clip', posting, (call) => postFromForm(call, 'video/')),
    route('POST /api/posts/clip/staged/presign', { access, body: announcement, perMinute: 60 }, ({ player, body }) => {
      return uploads.announce(player, { ...body, purpose: 'post' })
    }),
    route('POST /api/posts/clip/staged/:uploadId/publish', { ...posting, body: postFields }, (call) =>
      once(call, async () => {
        const { player, params, body } = call
        const { uploadId } = params
        return uploads.complete(player, uploadId, {
          purpose: 'post',
          // Finds the post by the upload id, which `make` hands to `publish` to be stored with the
          // post.
          made: () => posts.madeFrom(player, uploadId),
          make: async ({ file }) =>
            publish(player, { ...body, uploadId }, [await filmOf(player, file, body.posterSeconds)]),
        })
      }),
    ),
    route('DELETE /api/posts/clip/staged/:uploadId', { access: 'player' }, ({ player, params }) =>
      uploads.cancel(player, params.uploadId),
    ),
    route(
      'POST /api/posts/clip/library',
      { ...posting, body: postFields.extend({ cloudClipIds: z.array(z.string()).min(1).max(MAX_MEDIA) }) },
      (call) => {
        const { cloudClipIds, ...fields } = call.body
        return once(call, () => publishFromLibrary(call.player, cloudClipIds, fields))
      },
    ),
    route('POST /api/posts/clip/library/:cloudClipId', { ...posting, body: postFields }, (call) =>
      once(call, () => publishFromLibrary(call.player, [call.params.cloudClipId], call.body)),
    ),
  ]
}
