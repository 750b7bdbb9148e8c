import { z } from 'zod'
import { route, type Route } from '../http/router.ts'
import type { Viewer } from '../people/records.ts'
import { postView } from '../posts/views.ts'
import type { Service } from '../topics.ts'

export function feedRoutes(service: Service): Route[] {
  const { people, follows, posts } = service

  function page(viewer: Viewer, query: URLSearchParams) {
    const limit = Math.min(Number(query.get('limit')) || 24, 50)
    const isFollowingOnly = query.get('tab') === 'FOLLOWING'
    const all = posts
      .visibleTo(viewer)
      .filter(({ hiddenBy }) => !viewer || !hiddenBy?.includes(viewer.userId))
      .filter(({ authorId }) => !isFollowingOnly || follows.isFollowing(viewer, authorId))
    const start = query.has('cursor') ? all.findIndex(({ postId }) => postId === query.get('cursor')) + 1 : 0
    const shown = all.slice(start, start + limit)
    return {
      items: shown.map((post, index) => {
        const isNetwork = follows.isFollowing(viewer, post.authorId)
        return {
          itemType: 'CONNECTION_POST',
          itemId: post.postId,
          authorId: post.authorId,
          score: 1 - (start + index) / 1000,
          reasonCode: isNetwork ? null : 'POPULAR_POST',
          sources: [isNetwork ? 'CONNECTION' : 'POPULAR'],
          gameType: null,
          post: postView(service, post, viewer),
        }
      }),
      nextCursor: start + limit < all.length ? shown.at(-1)?.postId : null,
      railState: null,
      restarted: false,
    }
  }

  return [
    route('GET /api/feed', { access: 'player' }, ({ player, query }) => page(player, query)),
    route('GET /api/guest/feed', { access: 'visitor' }, ({ player, query }) => page(player, query)),
    route('GET /api/feed/starter', { access: 'visitor' }, ({ player }) => ({
      starter: player !== undefined && !follows.hasAny(player),
      creators: people
        .cards()
        .filter(({ verified }) => verified)
        .map((user) => ({ user })),
    })),
    route(
      'POST /api/feed/impressions',
      { access: 'player', body: z.object({ impressions: z.array(z.unknown()).max(100) }) },
      () => undefined,
    ),
  ]
}
