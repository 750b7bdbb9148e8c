/*
 * Publishes, lists, changes and deletes posts, and builds the paged feed. Publishing from a form,
 * from a staged upload or from the clip library ends in one shared step that stores the record,
 * may link a clip to it and tells followers. Handlers that work on a single post go through one
 * reading check first, so a post that the viewer may not see is answered like a missing one. A
 * change puts a copy of the record back under the same postId, and answers are built by the shared
 * views for the player who asks.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { findExperience, findGame, games } from '../data/games.ts'
import type { CloudClip, Player, Post, PostMedia } from '../data/records.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { reply, route, type Route } from '../http/router.ts'
import type { Service } from '../service.ts'
import { STORAGE_BYTES } from '../uploads.ts'
import { pageOf } from '../views.ts'

/**
 * Compared with the size of the uploaded file, and a file of exactly this size still passes: 99 *
 * 1024 * 1024 is 103,809,024 bytes.
 */
const MAX_DIRECT_BYTES = 99 * 1024 * 1024
const MAX_MEDIA = 5
const REACTIONS = ['LIKE', 'FUNNY', 'SHOCKED', 'SAD'] as const

/**
 * Trimming comes before the length check, so spaces around a text don't count against its limit. A
 * text of spaces alone becomes an empty string, not undefined.
 */
const text = (max: number) => z.string().trim().max(max).optional()

/** What a player says about a post; forms carry it as texts. */
const postFields = z.object({
  caption: text(2000),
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

/**
 * What a client declares before it sends a staged video. The filename must be there, but the
 * handler drops it before the upload is announced.
 */
const announcement = z.object({
  filename: z.string().min(1).max(300),
  contentType: z.string().startsWith('video/'),
  sizeBytes: z.number().int().positive(),
})

export function postRoutes(service: Service): Route[] {
  const { store, views, uploads, notifier, achievements, clipMedia, now } = service

  // Times written by toISOString sort as text in the order of time, so no dates need parsing. The
  // sorting makes a new array and leaves the store's own order alone.
  const newest = () => store.posts.all().toSorted((a, b) => b.createdAt.localeCompare(a.createdAt))

  /** Posts of private players are for those whom they let follow. */
  function mayRead(post: Post, viewer: Player | undefined) {
    // The order of the checks matters: authors see their own posts before blocks or privacy are
    // looked at, and a block hides even the posts of a public author. A post whose author is gone
    // is readable by nobody. Without a viewer, only posts of public authors remain.
    const author = store.players.get(post.authorId)
    if (!author) return false
    if (viewer?.userId === author.userId) return true
    if (viewer && views.isBlocked(viewer.userId, author.userId)) return false
    return (
      !author.settings.privateAccount ||
      (viewer !== undefined && views.followState(viewer.userId, author.userId).following)
    )
  }

  function read(post: Post | undefined, viewer: Player | undefined) {
    // Missing and unreadable posts raise the same refusal, so the answer doesn't reveal that a
    // private post exists.
    if (!post || !mayRead(post, viewer)) throw notFound('post')
    return post
  }

  function ownPost(player: Player, postId: string) {
    // Reading is checked before ownership: a stranger gets "not found" for a post hidden from him
    // and "forbidden" for one that he can see. Staff pass the ownership check but not the reading
    // check, so a private author's post stays out of their reach unless they follow him.
    const post = read(store.posts.get(postId), player)
    if (post.authorId !== player.userId && !player.staff) throw forbidden('This post is not yours')
    return post
  }

  function publish(player: Player, fields: PostFields, media: readonly PostMedia[]) {
    const postId = randomUUID()
    // A known game id wins over the name. If neither leads to a game, the post keeps the given
    // name and has no gameId.
    const game =
      games.find(({ externalGameId }) => externalGameId === fields.externalGameId) ?? findGame(fields.gameName)
    // The slug joins the title, with each run of other characters turned into one hyphen, to the
    // first eight characters of the id, which keep equal titles apart: "Two! Goals" with an id
    // that begins 1a2b3c4d gives "two-goals-1a2b3c4d". Empty titles and captions are stored as
    // undefined. With noGame set, neither gameId nor gameName is written, even if the client sent
    // them.
    const post = store.posts.put({
      postId,
      slug: `${(fields.title ?? 'post').toLowerCase().replaceAll(/[^a-z0-9]+/g, '-')}-${postId.slice(0, 8)}`,
      authorId: player.userId,
      createdAt: new Date(now()).toISOString(),
      title: fields.title || undefined,
      caption: fields.caption || undefined,
      media,
      ...(!fields.noGame && { gameId: game?.externalGameId, gameName: fields.gameName }),
      ...(fields.robloxUniverseId && { ugc: findExperience(fields.robloxUniverseId) }),
      eventCategory: fields.eventCategory,
      gameEventMeta: fields.gameEventMeta,
      viewCount: 0,
      commentCount: 0,
      reactions: {},
      reposterIds: [],
      crowd: { likes: 0, reposts: 0 },
    })
    // Only the player's own clip gets linked. An unknown id yields undefined, which equals no
    // userId, so a foreign or unknown clip is passed over and the post is published all the same.
    if (fields.cloudClipId && store.clips.get(fields.cloudClipId)?.ownerId === player.userId) {
      store.clips.change(fields.cloudClipId, { postId })
    }
    announce(player, post)
    return views.post(post, player.userId)
  }

  function announce(player: Player, post: Post) {
    const metadata = { postId: post.postId, summary: 'posted a clip' }
    const title = `${player.displayName} posted`
    // Follows that still carry a requestId are left out, and of the remaining followers only those
    // who count as friends are told.
    for (const { followerId } of store.follows.filter((each) => each.followedId === player.userId && !each.requestId)) {
      if (!views.isFriend(player.userId, followerId)) continue
      notifier.notify(followerId, {
        type: 'NEW_CONNECTION_POST',
        title,
        body: post.title ?? '',
        actorId: player.userId,
        metadata,
      })
    }
  }

  async function postFromForm(player: Player, form: FormData, kind: 'image/' | 'video/') {
    // Whatever isn't the file is treated as a text field. If a name occurs twice in the form, the
    // last value counts.
    const { file: upload, ...texts } = Object.fromEntries(form)
    if (!(upload instanceof File)) throw new Refusal(400, 'INVALID', 'There is no file')
    // Form values arrive as texts, which is why posterSeconds is coerced: "12.5" becomes 12.5,
    // while "-1" is refused. Only the first problem found is reported.
    const fields = postFields.safeParse(texts)
    if (!fields.success) throw new Refusal(400, 'INVALID', fields.error.issues[0]?.message ?? 'Not valid')
    if (!upload.type.startsWith(kind)) throw new Refusal(415, 'UNSUPPORTED', `This takes ${kind}* files`)
    if (upload.size > MAX_DIRECT_BYTES) throw new Refusal(413, 'TOO_LARGE', 'The file is too large')
    // The file is kept only after all checks have passed, so a refused form leaves nothing in the
    // storage.
    const file = await uploads.keep(player, upload)
    return reply(201, publish(player, fields.data, [await mediaOf(file, kind, fields.data.posterSeconds)]))
  }

  async function mediaOf(file: string, kind: 'image/' | 'video/', posterSeconds = 0): Promise<PostMedia> {
    if (kind === 'image/') return { mediaType: 'IMAGE', file }
    // A poster is a nicety: if none can be made from the video, the error is swallowed and the
    // post goes out without one. With no posterSeconds given, the picture is asked for at second
    // 0.
    const poster = await clipMedia.poster(file, posterSeconds).catch(() => undefined)
    return { mediaType: 'VIDEO', file, poster, posterSeconds }
  }

  function fromLibrary(player: Player, ids: readonly string[]): CloudClip[] {
    // Throws at the first clip that can't be posted, before anything has been changed, so a list
    // is published whole or not at all. A clip that came through SHARE_CONNECT is refused even to
    // the player who holds it.
    return ids.map((id) => {
      const clip = store.clips.get(id)
      if (!clip) throw notFound('clip')
      if (clip.ownerId !== player.userId || clip.origin === 'SHARE_CONNECT') throw forbidden('This clip is not yours')
      if (clip.postId) throw new Refusal(409, 'ALREADY_POSTED', 'This clip has been posted')
      return clip
    })
  }

  function publishFromLibrary(player: Player, ids: readonly string[], fields: PostFields) {
    // From this check to the marking of the clips below there is no await, so no other request can
    // run in between and post the same clip.
    const clips = fromLibrary(player, ids)
    // The media keep the order of the ids, and that of the first clip decides the game name if the
    // player gave none.
    const media = clips.map(({ cloudClipId, mediaKind, file, poster, durationSec }) => ({
      mediaType: mediaKind,
      file,
      poster,
      durationSec,
      cloudClipId,
    }))
    const gameName = fields.gameName ?? clips[0]?.gameName
    const post = publish(player, { ...fields, gameName }, media)
    // The postId makes the check in fromLibrary answer 409 from now on, until the post is deleted
    // and the clips are freed again.
    for (const { cloudClipId } of clips) store.clips.change(cloudClipId, { postId: post.postId })
    return reply(201, post)
  }

  // Sets, changes or, with an undefined type, takes back a player's reaction. Each player has at
  // most one per post, because reactions are keyed by userId.
  function react(player: Player, postId: string, type: string | undefined) {
    const post = read(store.posts.get(postId), player)
    // The player's earlier reaction is split off, so the new one replaces it: with { a: 'LIKE', b:
    // 'SAD' }, a FUNNY from b gives { a: 'LIKE', b: 'FUNNY' }, and undefined leaves { a: 'LIKE' }.
    const { [player.userId]: before, ...others } = post.reactions
    const changed = store.posts.put({ ...post, reactions: type ? { ...others, [player.userId]: type } : others })
    // Changing a LIKE into a SAD notifies nobody, since there was a reaction before. Taking a
    // reaction back and giving one again does notify again.
    if (type && !before) {
      const summary = 'liked your post'
      const title = `${player.displayName} ${summary}`
      const metadata = { postId, summary }
      notifier.notify(post.authorId, {
        type: 'POST_LIKED',
        title,
        body: post.title ?? '',
        actorId: player.userId,
        metadata,
      })
      achievements.review(player.userId)
    }
    const { liked, likeCount, viewerReaction, reactionCounts } = views.post(changed, player.userId)
    return { liked, likeCount, reactionType: viewerReaction, reactionCounts }
  }

  function repost(player: Player, postId: string, isOn: boolean) {
    const post = read(store.posts.get(postId), player)
    // The player is removed before being added, so a repeated repost still counts once, and an
    // unrepost without a repost changes nothing.
    const others = post.reposterIds.filter((id) => id !== player.userId)
    const changed = store.posts.put({ ...post, reposterIds: isOn ? [...others, player.userId] : others })
    const { reposted, repostCount } = views.post(changed, player.userId)
    return { reposted, repostCount }
  }

  function feedPage(viewer: Player | undefined, query: URLSearchParams) {
    // A missing limit, a zero or a text that is no number gives 24, and anything above 50 is cut
    // to 50.
    const limit = Math.min(Number(query.get('limit')) || 24, 50)
    const isFollowing = query.get('tab') === 'FOLLOWING'
    const posts = newest().filter((post) => {
      if (!mayRead(post, viewer) || (viewer && post.hiddenBy?.includes(viewer.userId))) return false
      // The FOLLOWING tab is empty for a visitor who isn't signed in.
      return !isFollowing || (viewer !== undefined && views.followState(viewer.userId, post.authorId).following)
    })
    // The cursor is the postId of the last post shown. With 24 to a page, the first page covers
    // indexes 0 to 23, and the next one finds index 23 and starts at 24, even if newer posts have
    // moved everything down meanwhile. A cursor that is no longer in the list gives -1 + 1 = 0, so
    // the feed starts again from the top.
    const start = query.has('cursor') ? posts.findIndex(({ postId }) => postId === query.get('cursor')) + 1 : 0
    const shown = posts.slice(start, start + limit)
    return {
      items: shown.map((post, index) => {
        // Decides whether the post is labelled as coming from a connection or as popular. The
        // score beside it only mirrors the position: the post at index 24 gets 1 - 24 / 1000 =
        // 0.976.
        const isNetwork = viewer !== undefined && views.followState(viewer.userId, post.authorId).following
        return {
          itemType: 'CONNECTION_POST',
          itemId: post.postId,
          authorId: post.authorId,
          score: 1 - (start + index) / 1000,
          reasonCode: isNetwork ? null : 'POPULAR_POST',
          sources: [isNetwork ? 'CONNECTION' : 'POPULAR'],
          gameType: null,
          post: views.post(post, viewer?.userId),
        }
      }),
      nextCursor: start + limit < posts.length ? shown.at(-1)?.postId : null,
      railState: null,
      restarted: false,
    }
  }

  // Routes with this access get a player for certain. Those for visitors may get undefined, hence
  // the optional userId in their handlers.
  const access = 'player'
  return [
    route('GET /api/feed', { access }, ({ player, query }) => feedPage(player, query)),
    route('GET /api/guest/feed', { access: 'visitor' }, ({ player, query }) => feedPage(player, query)),
    route('GET /api/feed/starter', { access: 'visitor' }, ({ player }) => ({
      starter: player !== undefined && !store.follows.find(({ followerId }) => followerId === player.userId),
      creators: store.players.filter(({ verified }) => verified).map((creator) => ({ user: views.person(creator) })),
    })),
    route(
      'POST /api/feed/impressions',
      { access, body: z.object({ impressions: z.array(z.unknown()).max(100) }) },
      () => undefined,
    ),

    route('POST /api/posts', { access, perMinute: 60 }, async ({ player, form }) =>
      postFromForm(player, await form(), 'image/'),
    ),
    route('POST /api/posts/clip', { access, perMinute: 60 }, async ({ player, form }) =>
      postFromForm(player, await form(), 'video/'),
    ),
    route('POST /api/posts/clip/staged/presign', { access, body: announcement, perMinute: 60 }, ({ player, body }) => {
      const { filename, ...announced } = body
      // The purpose has to match the one that the publish route names when it completes this
      // upload.
      return uploads.announce(player, { ...announced, purpose: 'post' })
    }),
    route(
      'POST /api/posts/clip/staged/:uploadId/publish',
      { access, body: postFields },
      async ({ player, params, body }) => {
        // The upload must be complete before a poster can be taken from its file and the post be
        // stored.
        const { file } = await uploads.complete(player, params.uploadId, 'post')
        return reply(201, publish(player, body, [await mediaOf(file, 'video/', body.posterSeconds)]))
      },
    ),
    route('DELETE /api/posts/clip/staged/:uploadId', { access }, ({ player, params }) =>
      uploads.cancel(player, params.uploadId),
    ),
    route(
      'POST /api/posts/clip/library',
      { access, body: postFields.extend({ cloudClipIds: z.array(z.string()).min(1).max(MAX_MEDIA) }) },
      ({ player, body: { cloudClipIds, ...fields } }) => publishFromLibrary(player, cloudClipIds, fields),
    ),
    route('POST /api/posts/clip/library/:clipId', { access, body: postFields }, ({ player, params, body }) =>
      publishFromLibrary(player, [params.clipId], body),
    ),

    route('GET /api/posts/me/stats', { access }, ({ player }) => {
      // The totals are summed over views rather than records, because likeCount is worked out by
      // the view. A player without posts gets zeros.
      const own = store.posts.filter(({ authorId }) => authorId === player.userId).map((post) => views.post(post))
      const sum = (pick: (post: (typeof own)[number]) => number) => own.reduce((total, post) => total + pick(post), 0)
      return {
        postCount: own.length,
        viewCount: sum((post) => post.viewCount),
        likeCount: sum((post) => post.likeCount),
      }
    }),
    route('GET /api/posts/me/storage', { access }, ({ player }) => ({
      usedBytes: uploads.usedBytes(player.userId),
      limitBytes: STORAGE_BYTES,
    })),
    route('GET /api/posts/slug/:slug', { access: 'visitor' }, ({ player, params }) =>
      views.post(
        read(
          store.posts.find(({ slug }) => slug === params.slug),
          player,
        ),
        player?.userId,
      ),
    ),
    route('GET /api/posts/by-user/:userId', { access: 'visitor' }, ({ player, params, query }) => {
      const posts = newest().filter((post) => post.authorId === params.userId && mayRead(post, player))
      return pageOf(posts, query, (post) => views.post(post, player?.userId))
    }),
    route(
      'GET /api/posts/by-user/:userId/count',
      { access: 'visitor' },
      ({ player, params }) =>
        newest().filter((post) => post.authorId === params.userId && mayRead(post, player)).length,
    ),
    route('GET /api/posts/:postId', { access: 'visitor' }, ({ player, params }) =>
      views.post(read(store.posts.get(params.postId), player), player?.userId),
    ),
    route(
      'PATCH /api/posts/:postId',
      { access, body: z.object({ caption: z.string().trim().max(2000) }) },
      ({ player, params, body }) =>
        views.post(store.posts.put({ ...ownPost(player, params.postId), ...body }), player.userId),
    ),
    route('DELETE /api/posts/:postId', { access }, async ({ player, params }) => {
      // Both values are taken out before the record is removed, since the clips and files are
      // found by them afterwards.
      const { postId, media } = ownPost(player, params.postId)
      store.posts.remove((each) => each.postId === postId)
      for (const { cloudClipId } of store.clips.filter((clip) => clip.postId === postId)) {
        // Clears the mark that fromLibrary looks for, so a clip can be posted again once its post
        // is gone.
        store.clips.change(cloudClipId, { postId: undefined })
      }
      await uploads.discard(...media)
    }),
    route('PATCH /api/posts/:postId/like', { access }, ({ player, params }) => react(player, params.postId, 'LIKE')),
    route('PATCH /api/posts/:postId/unlike', { access }, ({ player, params }) =>
      react(player, params.postId, undefined),
    ),
    route(
      'PATCH /api/posts/:postId/react',
      { access, body: z.object({ type: z.enum(REACTIONS) }) },
      ({ player, params, body }) => react(player, params.postId, body.type),
    ),
    route('PATCH /api/posts/:postId/repost', { access }, ({ player, params }) => repost(player, params.postId, true)),
    route('PATCH /api/posts/:postId/unrepost', { access }, ({ player, params }) =>
      repost(player, params.postId, false),
    ),
    route('GET /api/posts/:postId/reactions', { access: 'visitor' }, ({ player, params, query }) => {
      const { reactions } = read(store.posts.get(params.postId), player)
      // Without a type, or with an empty one, the rows of all reactions are returned.
      const rows = Object.entries(reactions).filter(([, type]) => !query.get('type') || type === query.get('type'))
      return pageOf(rows, query, ([userId, reactionType]) => ({ user: views.personById(userId), reactionType }))
    }),
    route('POST /api/posts/:postId/views', { access }, ({ player, params }) => {
      const post = read(store.posts.get(params.postId), player)
      // Authors don't raise their own count. Any other player's call adds one, also when the same
      // player calls again.
      if (post.authorId !== player.userId) store.posts.put({ ...post, viewCount: post.viewCount + 1 })
    }),
    route('POST /api/posts/:postId/hide', { access }, ({ player, params }) => {
      const post = read(store.posts.get(params.postId), player)
      // The set keeps a player from being listed twice. Hiding affects the feed only: the post can
      // still be opened by its id or slug, as mayRead doesn't look at hiddenBy.
      store.posts.put({ ...post, hiddenBy: [...new Set([...(post.hiddenBy ?? []), player.userId])] })
    }),
    route('DELETE /api/posts/:postId/hide', { access }, ({ player, params }) => {
      const post = read(store.posts.get(params.postId), player)
      store.posts.put({ ...post, hiddenBy: (post.hiddenBy ?? []).filter((id) => id !== player.userId) })
    }),
  ]
}
