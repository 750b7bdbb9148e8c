/*
 * Builds what a client gets to see of a post. postView gathers author, media, game, talk and
 * reactions for one viewer, while reactionView also serves alone, as in the staff's clip list.
 * Nothing is stored here.
 */
import type { ReactionKind } from '../../../shared/service/posts.ts'
import { talkView } from '../comments/views.ts'
import { findGameById } from '../games/catalogue.ts'
import { experienceView, namedGameView, postGameView } from '../games/views.ts'
import type { Files } from '../media/files.ts'
import { mentionsIn } from '../people/named.ts'
import type { Viewer } from '../people/records.ts'
import type { Service } from '../topics.ts'
import type { Post, PostMedia } from './records.ts'
import { wordsOf } from './words.ts'

const LIKERS_SHOWN = 3

/** The reactions to a post and its reposts, as this viewer sees them. */
export function reactionView({ reactions, reposts, crowd }: Post, viewer: Viewer) {
  // Each user has one entry in reactions, so nobody counts twice. The crowd's likes join both the
  // total and LIKE: two LIKE, one FUNNY and 10 crowd likes give a likeCount of 13, with 12 for
  // LIKE and 1 for FUNNY.
  const kinds = Object.values(reactions)
  const countOf = (kind: ReactionKind) => kinds.filter((each) => each === kind).length
  // Null without a viewer, and for one who hasn't reacted. A reaction of any kind makes liked
  // true.
  const viewerReaction = (viewer && reactions[viewer.userId]) ?? null
  return {
    liked: viewerReaction !== null,
    viewerReaction,
    likeCount: kinds.length + crowd.likes,
    reactionCounts: {
      LIKE: countOf('LIKE') + crowd.likes,
      FUNNY: countOf('FUNNY'),
      SHOCKED: countOf('SHOCKED'),
      SAD: countOf('SAD'),
    },
    reposted: viewer !== undefined && viewer.userId in reposts,
    repostCount: Object.keys(reposts).length + crowd.reposts,
  }
}

function mediaView(files: Files, { mediaType, file, poster, durationSec, width, height, isWinCard }: PostMedia) {
  return {
    mediaType,
    source: isWinCard ? 'GENERATED_WIN_CARD' : mediaType === 'VIDEO' ? 'KESTOVA_CLIP' : 'UPLOAD',
    mediaLink: files.address(file),
    posterUrl: poster && files.address(poster),
    thumbHash: undefined,
    durationSec,
    width,
    height,
  }
}

/** Whether the service has made the post from a game event, without a clip. */
const isWinCard = ({ media }: Post) => media.length > 0 && media.every((each) => each.isWinCard)

type Topics = Pick<Service, 'files' | 'people' | 'posts' | 'comments' | 'url'>

export function postView(topics: Topics, post: Post, viewer: Viewer) {
  const { files, people, posts } = topics
  const game = findGameById(post.gameId)
  // A game from the catalogue wins over a mere name, and a post with neither has no game. A game
  // event still gets a view then, from namedGameView() without a name.
  const gameView = game ? postGameView(files, game) : post.gameName ? namedGameView(post.gameName) : undefined
  // HELD outranks any state of processing. Likers whom the viewer may not see drop out before the
  // cut to LIKERS_SHOWN, so they take up no place. The spreads come last and win over equal names
  // above.
  return {
    postId: post.postId,
    slug: post.slug,
    postType: isWinCard(post) ? 'GAME_EVENT' : 'MEDIA',
    author: people.ownerCard(post.authorId),
    createdAt: post.createdAt,
    title: post.title,
    caption: post.caption,
    mentions: mentionsIn(people, wordsOf(post), post.named),
    media: post.media.map((each) => mediaView(files, each)),
    game: gameView,
    gameEvent: post.eventCategory
      ? { ...(gameView ?? namedGameView()), eventCategory: post.eventCategory, meta: post.gameEventMeta }
      : undefined,
    ugc: post.ugc && experienceView(files, post.ugc),
    status: posts.isHeld(post) ? 'HELD' : (posts.processingOf(post) ?? 'READY'),
    viewCount: post.viewCount,
    likerSample: Object.keys(post.reactions)
      .filter((userId) => people.maySee(viewer, userId))
      .slice(0, LIKERS_SHOWN)
      .map(people.ownerCard),
    ...talkView(topics, { type: 'POST', id: post.postId }, viewer),
    ...reactionView(post, viewer),
  }
}
