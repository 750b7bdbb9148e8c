/*
 * Answers requests that read posts, and applies what players do to them, such as reacting,
 * reposting, editing, hiding and deleting. A handler with a post id first looks the post up on
 * behalf of the player, so that lookup decides about access. Changes go through `posts.change`
 * with newly built values, and answers about a changed post are made from its result, not from the
 * post found before.
 */
import { z } from 'zod'
import type { ReactionKind } from '../../../shared/service/posts.ts'
import { games } from '../games/catalogue.ts'
import { gameView, postGameView } from '../games/views.ts'
import { pageOf } from '../http/paging.ts'
import { route, type Route } from '../http/router.ts'
import { whomNamedIn } from '../people/named.ts'
import type { Player } from '../people/records.ts'
import type { Service } from '../topics.ts'
import { hashtagsOf } from './hashtags.ts'
import { MAX_CAPTION, type Post } from './records.ts'
import { scanEdit } from './scan.ts'
import { tellNamedInPost } from './tell-named.ts'
import { postView, reactionView } from './views.ts'
import { wordsOf } from './words.ts'

/**
 * `as const` lets `z.enum` keep the literal kinds, so the compiler checks them against the
 * `ReactionKind` that `react` takes.
 */
const REACTIONS = ['LIKE', 'FUNNY', 'SHOCKED', 'SAD'] as const

/** Reading posts, and reactions, reposts and the like. */
export function postRoutes(service: Service): Route[] {
  const { posts, comments, clips, creators, people, files, uploads, notifications, achievements, now } = service

  // Keeps at most one reaction per player; undefined removes it. Going from LIKE to SAD, `before`
  // is LIKE, so the entry is replaced without a notification. After an unlike, `before` is
  // undefined again, and a new like gets to `notify` once more, with `oncePerDay` set to the post.
  function react(player: Player, postId: string, type: ReactionKind | undefined) {
    const post = posts.findFor(player, postId)
    const { [player.userId]: before, ...others } = post.reactions
    const changed = posts.change(post, { reactions: type ? { ...others, [player.userId]: type } : others })
    if (type && !before) {
      notifications.notify(post.authorId, {
        type: 'POST_LIKED',
        notice: 'postLiked',
        body: post.title ?? '',
        actorId: player.userId,
        metadata: { postId },
        quoted: { type: 'POST', id: postId },
        oncePerDay: postId,
      })
      achievements.review(player)
    }
    const { liked, likeCount, viewerReaction, reactionCounts } = reactionView(changed, player)
    return { liked, likeCount, reactionType: viewerReaction, reactionCounts }
  }

  function edit(post: Post, words: Pick<Post, 'title' | 'caption'>) {
    // The names and the scan depend on the words, so they are renewed in the same change. The
    // earlier text and names go along to `whomNamedIn`.
    const changed = posts.change(post, {
      ...words,
      named: whomNamedIn(people, wordsOf({ ...post, ...words }), { text: wordsOf(post), named: post.named }),
      scan: scanEdit(post, words, new Date(now()).toISOString()),
    })
    // The author comes from the post, not from the player who sent the edit. The post before the
    // change is passed too, so that both versions are at hand.
    tellNamedInPost(service, people.find(post.authorId), changed, post)
    return changed
  }

  function repost(player: Player, postId: string, isOn: boolean) {
    const post = posts.findFor(player, postId)
    const { [player.userId]: before, ...others } = post.reposts
    // A repeated repost keeps its first time: one from 10:00 stays at 10:00 when sent again at
    // 12:00. After it has been taken back, the next one gets a new time.
    const repostedAt = before ?? new Date(now()).toISOString()
    const changed = posts.change(post, { reposts: isOn ? { ...others, [player.userId]: repostedAt } : others })
    const { reposted, repostCount } = reactionView(changed, player)
    return { reposted, repostCount }
  }

  const access = 'player'
  const nothing = z.object({})
  const reacting = { access, perMinute: 120, act: 'react to a post' } as const
  return [
    route('GET /api/posts/me/stats', { access }, ({ player }) => {
      const own = posts.visibleBy(player.userId, player)
      const sum = (pick: (post: Post) => number) => own.reduce((total, post) => total + pick(post), 0)
      return {
        postCount: own.length,
        viewCount: sum((post) => post.viewCount),
        likeCount: sum((post) => reactionView(post, player).likeCount),
      }
    }),
    route('GET /api/posts/me/storage', { access }, ({ player }) => ({
      usedBytes: clips.usedBytes(player),
      limitBytes: creators.storageBytes(player),
    })),
    route('GET /api/posts/slug/:slug', { access: 'visitor' }, ({ player, params }) =>
      postView(service, posts.findBySlugFor(player, params.slug), player),
    ),
    route('GET /api/posts/by-user/:userId', { access: 'visitor' }, ({ player, params, query }) =>
      pageOf(posts.visibleBy(params.userId, player), query, (post) => postView(service, post, player)),
    ),
    route(
      'GET /api/posts/by-user/:userId/count',
      { access: 'visitor' },
      ({ player, params }) => posts.visibleBy(params.userId, player).length,
    ),
    route('GET /api/posts/by-hashtag/:hashtag', { access: 'visitor' }, ({ player, params, query }) => {
      const [hashtag, experience] = [params.hashtag.toLowerCase(), query.get('ugc')]
      const found = posts.offeredTo(player).filter((post) => hashtagsOf(post).includes(hashtag))
      // A number, so that the sort can subtract: 0 for the wanted experience, 1 for others. The
      // sort is stable, so both groups keep their order; A (other), B (wanted) and C (other)
      // become B, A, C.
      const isOther = ({ ugc }: Post) => Number(ugc?.ugcExperienceId !== experience)
      const sorted = experience ? found.toSorted((a, b) => isOther(a) - isOther(b)) : found
      return pageOf(sorted, query, (post) => postView(service, post, player))
    }),
    route('GET /api/posts/by-hashtag/:hashtag/game', { access: 'visitor' }, ({ params }) => {
      const game = games.find(({ hashtag }) => hashtag === params.hashtag.toLowerCase())
      return game && { ...gameView(files, game), ...postGameView(files, game) }
    }),
    route('GET /api/posts/:postId', { access: 'visitor' }, ({ player, params }) =>
      postView(service, posts.findFor(player, params.postId), player),
    ),
    route(
      'PATCH /api/posts/:postId',
      {
        access: 'author',
        body: z.object({ caption: z.string().trim().max(MAX_CAPTION), title: z.string().trim().max(200).optional() }),
      },
      ({ player, params, body }) => postView(service, edit(posts.findToEdit(player, params.postId), body), player),
    ),
    route('DELETE /api/posts/:postId', { access }, ({ player, params }) => {
      const post = posts.findToEdit(player, params.postId)
      // `post` still holds its id and media after the removal, and the steps below need them. A
      // clip that kept its `postId` would be refused as already posted when its owner publishes it
      // again.
      posts.remove(post)
      comments.removeFrom({ type: 'POST', id: post.postId })
      clips.releaseFrom(post.postId)
      uploads.discardSoon(...post.media)
    }),
    route('PATCH /api/posts/:postId/like', { ...reacting, body: nothing }, ({ player, params }) =>
      react(player, params.postId, 'LIKE'),
    ),
    route('PATCH /api/posts/:postId/unlike', { ...reacting, body: nothing }, ({ player, params }) =>
      react(player, params.postId, undefined),
    ),
    route(
      'PATCH /api/posts/:postId/react',
      { ...reacting, body: z.object({ type: z.enum(REACTIONS) }) },
      ({ player, params, body }) => react(player, params.postId, body.type),
    ),
    route('PATCH /api/posts/:postId/repost', { access, body: nothing }, ({ player, params }) =>
      repost(player, params.postId, true),
    ),
    route('PATCH /api/posts/:postId/unrepost', { access, body: nothing }, ({ player, params }) =>
      repost(player, params.postId, false),
    ),
    route('GET /api/posts/:postId/reactions', { access: 'visitor' }, ({ player, params, query }) => {
      const { reactions } = posts.findFor(player, params.postId)
      const wanted = query.get('type')
      // Players whom the viewer may not see are left out before paging, so they take no place on a
      // page. Without `type` all kinds pass, and an unknown kind gives an empty list.
      const rows = Object.entries(reactions).filter(
        ([userId, type]) => (!wanted || type === wanted) && people.maySee(player, userId),
      )
      return pageOf(rows, query, ([userId, reactionType]) => ({ user: people.ownerCard(userId), reactionType }))
    }),
    route('POST /api/posts/:postId/views', { access }, ({ player, params }) => {
      const post = posts.findFor(player, params.postId)
      // A function, so that the daily count is not asked when authors open their own posts. The
      // key joins player and post with a limit of 1: three requests by one player on a day turn 7
      // views into 8.
      const isFirstToday = () => service.dailyCounts.allows({ [`${player.userId} watched ${post.postId}`]: 1 })
      if (post.authorId !== player.userId && isFirstToday()) posts.change(post, { viewCount: post.viewCount + 1 })
    }),
    route('POST /api/posts/:postId/hide', { access }, ({ player, params }) => {
      const post = posts.findFor(player, params.postId)
      // The set keeps one entry per player when a post is hidden twice.
      posts.change(post, { hiddenBy: [...new Set([...(post.hiddenBy ?? []), player.userId])] })
    }),
    route('DELETE /api/posts/:postId/hide', { access }, ({ player, params }) => {
      // Relies on `findFor` still finding posts that the player has hidden; otherwise hiding could
      // not be undone.
      const post = posts.findFor(player, params.postId)
      posts.change(post, { hiddenBy: (post.hiddenBy ?? []).filter((id) => id !== player.userId) })
    }),
  ]
}
