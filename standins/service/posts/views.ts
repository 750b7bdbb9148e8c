import { games } from '../games/catalogue.ts'
import { gamePicture } from '../games/views.ts'
import type { Files } from '../media/files.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Post } from './records.ts'

function postGameView(files: Files, { gameId, gameName }: Post) {
  const game = games.find(({ externalGameId }) => externalGameId === gameId)
  if (!game) return gameName ? { gameTitle: gameName } : undefined
  const picture = gamePicture(files, game)
  return {
    gameTitle: game.name,
    hashtag: game.hashtag,
    externalGameId: game.externalGameId,
    gameCoverImageLink: picture,
    gameIconLink: picture,
    pathlumeEligible: picture !== undefined,
  }
}

/** The reactions and reposts of a post, as this viewer sees them. */
export function reactionView({ reactions, reposterIds, crowd }: Post, viewer: Viewer) {
  const kinds = Object.values(reactions)
  const reactionCounts: Record<string, number> = { LIKE: crowd.likes }
  for (const kind of kinds) reactionCounts[kind] = (reactionCounts[kind] ?? 0) + 1
  const viewerReaction = (viewer && reactions[viewer.userId]) ?? null
  return {
    liked: viewerReaction !== null,
    viewerReaction,
    likeCount: kinds.length + crowd.likes,
    reactionCounts,
    reposted: viewer !== undefined && reposterIds.includes(viewer.userId),
    repostCount: reposterIds.length + crowd.reposts,
  }
}

export function postView({ files, people }: Pick<Service, 'files' | 'people'>, post: Post, viewer: Viewer) {
  return {
    postId: post.postId,
    slug: post.slug,
    postType: 'MEDIA',
    author: people.card(post.authorId),
    createdAt: post.createdAt,
    title: post.title,
    caption: post.caption,
    mentions: people.mentionedIn(post.caption),
    media: post.media.map(({ mediaType, file, poster, durationSec }) => ({
      mediaType,
      source: mediaType === 'VIDEO' ? 'KESTOVA_CLIP' : 'UPLOAD',
      mediaLink: files.address(file),
      posterUrl: poster && files.address(poster),
      durationSec,
    })),
    game: postGameView(files, post),
    ugc: post.ugc,
    status: 'READY',
    viewCount: post.viewCount,
    commentCount: post.commentCount,
    topComment: post.topComment && { author: people.card(post.topComment.authorId), body: post.topComment.body },
    likerSample: Object.keys(post.reactions).slice(0, 3).map(people.card),
    ...reactionView(post, viewer),
  }
}
