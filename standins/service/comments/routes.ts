/*
 * Serves the comments on posts, ratings and playlists with one set of routes, made once for each
 * of the three. Each request first finds the content through `targets`, which supplies its owner,
 * and then the comment through `findOn`, which ties the two together. Writing continues through
 * checks, a guard against repeated requests, storage and notifications. Answers are built by
 * `commentView` for the player who asks.
 */
import { randomUUID } from 'node:crypto'
import { z } from 'zod'
import { createOnce } from '../http/once.ts'
import { pageOf } from '../http/paging.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import { reply, route, type Call, type Route } from '../http/router.ts'
import { TEXT_PICTURES } from '../media/description-routes.ts'
import { mentionsIn, whomNamedIn } from '../people/named.ts'
import type { Player, Viewer } from '../people/records.ts'
import { isStaff } from '../people/staff.ts'
import type { NoticeName } from '../texts/notice-texts.ts'
import type { Service } from '../topics.ts'
import type { Comment, CommentTarget } from './records.ts'
import { commentView } from './views.ts'

/**
 * Text is trimmed before the check below, so a comment of nothing but spaces needs a picture.
 */
const newComment = z
  .object({
    body: z.string().trim().max(2000).optional(),
    gifUrl: z.url().max(2000).optional(),
    parentCommentId: z.string().optional(),
  })
  .refine(({ body, gifUrl }) => body || gifUrl, 'There is neither text nor picture')

/**
 * Allows one plain file name directly in a permitted folder: `/gifs/files/star-spin.gif` passes,
 * `/gifs/files/a/star-spin.gif` does not.
 */
const PICTURE_PATH = new RegExp(`^/(?:gifs/files|storage/${TEXT_PICTURES})/[\\w.-]+$`)

/**
 * The first part of the path decides the type that is stored with each comment.
 */
const BASES = { posts: 'POST', ratings: 'RATING', playlists: 'PLAYLIST' } as const

/** The same routes for everything that can have comments. */
export const commentRoutes = (service: Service): Route[] =>
  (['posts', 'ratings', 'playlists'] as const).flatMap((base) => routesUnder(base, service))

function routesUnder(base: keyof typeof BASES, service: Service): Route[] {
  const { comments, people, notifications, targets, url, now } = service
  const targetOf = (id: string): CommentTarget => ({ type: BASES[base], id })

  // The content comes first, as `comments` leaves it to its caller to check whether the viewer may
  // see it.
  function findOn(viewer: Viewer, id: string, commentId: string) {
    const owner = targets.findCommented(viewer, targetOf(id))
    const comment = comments.findFor(viewer, commentId)
    // Without this, a comment could be reached through the path of some other content, and the
    // wrong owner would then be used for permissions and notifications.
    if (comment.target.type !== BASES[base] || comment.target.id !== id) throw notFound('comment')
    return { comment, owner }
  }

  /**
   * Only accepts pictures from the folders for them. Those from other servers could show who reads a comment, and what
   * else players have sent here could be huge or have location data.
   */
  function pathOfGif(gifUrl: string) {
    // Parsing also resolves dots, so `/gifs/files/../x` is tested as `/gifs/x` and refused. Only
    // path and query are stored; `commentView` puts the service's address in front again.
    const { origin, pathname, search } = new URL(gifUrl)
    if (origin !== url || !PICTURE_PATH.test(pathname))
      throw new Refusal(400, 'FOREIGN_PICTURE', 'This picture is not on Kestova')
    return pathname + search
  }

  // Keeps threads one level deep, which `shownOn` and the reply counts rely on. The parent must
  // also be visible to the player and be on the same content.
  function findParent(viewer: Viewer, id: string, commentId: string) {
    const { comment } = findOn(viewer, id, commentId)
    if (comment.parentCommentId) throw new Refusal(400, 'TOO_DEEP', 'Replies answer the comment at the top')
    return comment
  }

  // Earlier comments are found by the request key stored with them, so no separate list of
  // requests is needed.
  const once = createOnce(comments.madeBy)

  // All checks come before `once`, so a refused comment stores nothing and notifies nobody.
  // `gifUrl` is split off because only its checked path is stored.
  async function write(call: Call<string, 'player'>, id: string, { gifUrl, ...fields }: z.infer<typeof newComment>) {
    const { player } = call
    const owner = targets.findCommented(player, targetOf(id))
    if (owner.locked) throw forbidden('Nobody may comment here')
    const parent = fields.parentCommentId ? findParent(player, id, fields.parentCommentId) : undefined
    const gif = gifUrl && pathOfGif(gifUrl)
    const comment = await once(call, async (requestKey) => {
      const added = comments.add({
        ...fields,
        commentId: randomUUID(),
        target: targetOf(id),
        authorId: player.userId,
        requestKey,
        createdAt: new Date(now()).toISOString(),
        named: whomNamedIn(people, fields.body),
        gif,
        likerIds: [],
      })
      // Belongs inside the callback: it goes with adding a comment, not with answering a repeated
      // request.
      announce(player, added, { ownerId: owner.ownerId, slug: owner.slug, parent })
      return added
    })
    return reply(201, commentView(service, comment, player))
  }

  /** Notifies each player once: the one who is answered, the owner of the content, or those who are mentioned. */
  function announce(
    player: Player,
    comment: Comment,
    { ownerId, slug, parent }: { ownerId: string | undefined; slug: string | undefined; parent: Comment | undefined },
  ) {
    const { target, body = '', named, commentId } = comment
    const onPost = target.type === 'POST'
    // Starts with the author, who is therefore never notified about their own comment.
    const told = new Set([player.userId])
    function tell(userId: string | undefined, type: string, notice: NoticeName) {
      if (!userId || told.has(userId)) return
      told.add(userId)
      notifications.notify(userId, {
        type,
        notice,
        body,
        actorId: player.userId,
        metadata: subjectOf(comment, slug),
        quoted: { type: 'COMMENT', id: commentId },
      })
    }
    // The order decides which notice a player gets. An owner whose comment is answered and who is
    // also mentioned is told only about the reply.
    tell(parent?.authorId, 'COMMENT_REPLIED', 'commentReplied')
    tell(ownerId, onPost ? 'POST_COMMENTED' : 'CONTENT_COMMENTED', COMMENTED[target.type])
    for (const { userId } of mentionsIn(people, body, named)) {
      tell(userId, 'MENTIONED_IN_COMMENT', 'mentionedInComment')
    }
  }

  function like(player: Player, id: string, commentId: string, isLiked: boolean) {
    const { comment, owner } = findOn(player, id, commentId)
    // The fallback keeps the answer working if the change returns no comment.
    const changed = comments.setLiked(comment, player, isLiked) ?? comment
    // Relies on `comment` still having the likers from before the change, so that a second like is
    // not announced. A like after an unlike passes this test again, which is where `oncePerDay`
    // matters.
    if (isLiked && !comment.likerIds.includes(player.userId)) {
      notifications.notify(comment.authorId, {
        type: 'COMMENT_LIKED',
        notice: 'commentLiked',
        body: comment.body ?? '',
        actorId: player.userId,
        metadata: subjectOf(comment, owner.slug),
        quoted: { type: 'COMMENT', id: commentId },
        oncePerDay: commentId,
      })
    }
    const { liked, likeCount } = commentView(service, changed, player)
    return { liked, likeCount }
  }

  const access = 'player'
  const liking = { access, body: z.object({}), perMinute: 120, act: 'like a comment' } as const
  return [
    route(`GET /api/${base}/:id/comments`, { access: 'visitor' }, ({ player, params, query }) => {
      // Called for its check alone; the result isn't needed.
      targets.findCommented(player, targetOf(params.id))
      const all = comments.shownOn(targetOf(params.id), player)
      // Counts in the list for this viewer, so replies hidden from them are left out of the
      // number, too.
      const replyCountOf = ({ commentId }: Comment) =>
        all.filter(({ parentCommentId }) => parentCommentId === commentId).length
      // `shownOn` gives the oldest first, so turning the list round puts the newest on top. The
      // total includes replies: three comments with two replies make 5, though the pages hold
      // three.
      const newestFirst = all.filter(({ parentCommentId }) => !parentCommentId).toReversed()
      const page = pageOf(newestFirst, query, (comment) => commentView(service, comment, player, replyCountOf(comment)))
      return { ...page, totalComments: all.length }
    }),
    route(
      `GET /api/${base}/:id/comments/:commentId/replies`,
      { access: 'visitor' },
      ({ player, params: { id, commentId }, query }) => {
        // Also makes sure that the parent is visible. The replies then stay in the order of
        // `shownOn`, oldest first, unlike the comments above them.
        findOn(player, id, commentId)
        const replies = comments
          .shownOn(targetOf(id), player)
          .filter(({ parentCommentId }) => parentCommentId === commentId)
        return pageOf(replies, query, (comment) => commentView(service, comment, player))
      },
    ),
    route(
      `POST /api/${base}/:id/comments`,
      { access: 'author', body: newComment, perMinute: 30, act: 'comment' },
      (call) => write(call, call.params.id, call.body),
    ),
    route(`PATCH /api/${base}/:id/comments/:commentId/like`, liking, ({ player, params }) =>
      like(player, params.id, params.commentId, true),
    ),
    route(`PATCH /api/${base}/:id/comments/:commentId/unlike`, liking, ({ player, params }) =>
      like(player, params.id, params.commentId, false),
    ),
    route(`DELETE /api/${base}/:id/comments/:commentId`, { access }, ({ player, params }) => {
      const { comment, owner } = findOn(player, params.id, params.commentId)
      // Admins, the comment's author and the owner of the content may delete it, and its replies
      // go with it.
      const mayDelete = isStaff('admin', player) || [comment.authorId, owner.ownerId].includes(player.userId)
      if (!mayDelete) throw forbidden('This comment is not yours')
      comments.remove(comment)
    }),
  ]
}

/**
 * The notices for the content's owner, by type of target. Ratings use the one named after reviews.
 */
const COMMENTED = { POST: 'postCommented', RATING: 'reviewCommented', PLAYLIST: 'playlistCommented' } as const

/** What a notification about the comment links to. */
const subjectOf = ({ target: { type, id } }: Comment, slug: string | undefined) => ({
  targetType: type,
  targetId: id,
  ...(type === 'POST' && { postId: id }),
  ...(slug && { targetSlug: slug }),
})
