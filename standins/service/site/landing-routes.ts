import { route, type Route } from '../http/router.ts'
import { reactionView } from '../posts/views.ts'
import type { Service } from '../topics.ts'

const MONTH_MS = 30 * 24 * 3600_000
/** The number of places on the page. */
const [STREAMS, CLIPS] = [1, 3]

/** What players are doing on Kestova, for visitors of the first page. Nothing here needs an account. */
export const landingRoutes = ({ liveStreams, posts, people, files, now }: Service): Route[] => [
  route('GET /api/landing/showcase', { access: 'anyone' }, () => {
    const since = new Date(now() - MONTH_MS).toISOString()
    const streams = liveStreams.openTo(undefined).slice(0, STREAMS)
    const shown = new Set(streams.map(({ userId }) => userId))
    const clips = posts
      .visibleTo(undefined)
      .filter((post) => post.createdAt >= since && !posts.processingOf(post))
      .flatMap((post) => {
        const film = post.media.find(({ mediaType }) => mediaType === 'VIDEO')
        if (!film || shown.has(post.authorId)) return [] // only one from each player
        shown.add(post.authorId)
        return [{ post, film }]
      })
    return {
      liveStreams: streams.map(liveStreams.view),
      clips: clips.slice(0, CLIPS).map(({ post, film }) => ({
        postId: post.postId,
        videoUrl: files.address(film.file),
        posterUrl: film.poster && files.address(film.poster),
        caption: post.caption,
        likeCount: reactionView(post, undefined).likeCount,
        author: people.ownerCard(post.authorId),
      })),
    }
  }),
]
