/*
 * Fills the sample posts, reviews and unlocked playlists with comments. `sampleComments` goes
 * through the content, and `thread` makes a given number of comments for each, spread over a
 * period of time. Posts take a detour through `underPost`, which sets that number and period and
 * may rewrite the first comment. The random choices are keyed by ids, so a comment's id must be
 * known before its author, text and likers are picked.
 */
import { chance, pick, pickSome } from '../data/sample-random.ts'
import { idOf, samplePlayerIds } from '../people/samples.ts'
import { samplePlaylists } from '../playlists/samples.ts'
import { samplePostId } from '../posts/sample-ids.ts'
import { samplePosts } from '../posts/samples.ts'
import { sampleReviews } from '../reviews/samples.ts'
import type { Comment, CommentTarget } from './records.ts'

const MINUTE_MS = 60_000

/** The first comment on the best-known posts. */
const firstWords: Readonly<Record<string, [author: string, body: string]>> = {
  [samplePostId(1)]: ['Tamsin', 'I stopped breathing at 0:05'],
  [samplePostId(3)]: ['Brandt', 'Closed for renovation'],
  [samplePostId(5)]: ['halvard', 'It was you'],
  [samplePostId(7)]: ['IlseVanDoorn', 'You are hired'],
}

/** How many comments these posts have. All others have few, or none. */
const longThreads: Readonly<Record<string, number>> = {
  [samplePostId(1)]: 45,
  [samplePostId(3)]: 31,
  [samplePostId(4)]: 22,
  [samplePostId(5)]: 12,
  [samplePostId(7)]: 7,
  [samplePostId(10)]: 38,
}

/** The first of these posts has no replies. On the second, all comments are replies to the first one. */
const [LOOSE_TALK, ONE_TALK] = [samplePostId(1), samplePostId(10)]

/**
 * Texts for comments at the top. Those that answer another comment draw from `replies` instead.
 */
const bodies = [
  'no way',
  'The sound at the end 😂',
  'Again, please, but slower',
  'I watched this four times',
  'gg',
  'How did you even see that?',
  'This is why I don’t play at night anymore',
  'Wie bitte?!',
  'すごい',
  'I was there. It was worse.',
  'okay that was clean',
  'My cat jumped off the desk',
  'Please tell me your friend is fine',
  'Der Hund im Hintergrund hat recht',
  'You make it look easy. It is not easy. I tried for two evenings and broke a mug.',
  'ナイス!',
  'The way nobody says a word for three seconds and then everybody at once',
  'Saved.',
  'I need this as a ringtone',
  'We do not talk about the first attempt',
  'Which difficulty?',
  'Invite me next time @okto_9',
  'That jump though',
  'I have been doing it wrong for a year. A whole year. I went up the stairs every single time, and there was a rope. I would like a word with whoever put the rope behind the crates.',
  'Teach me',
  'lol',
  '🔥🔥🔥',
  'Das Timing!',
  'You had one bullet left and you still stopped to wave',
  'Mods, this person is having too much fun',
]

const replies = [
  'same',
  'It took me all night',
  'Normal difficulty, abnormal luck',
  'Next Friday, bring snacks',
  'He is fine. His pride is not.',
  'haha ja',
  'ありがとう!',
  'I will deny everything',
  'Look behind the second crate',
  'That was the plan all along',
]

/**
 * File names without their ending, completed to a path under `/gifs/files/` in `thread`.
 */
const gifs = ['heart-bounce', 'skull-shake', 'trophy-bounce', 'flame-flicker', 'ghost-float', 'star-spin']

/** Most comments have one like or none; a few have many. */
const likersOf = (commentId: string) =>
  pickSome(samplePlayerIds, Math.floor(chance('loved', commentId) ** 6 * 24), commentId)

/**
 * Times are spaced evenly and leave both ends free: three comments within 40 hours come after 10,
 * 20 and 30 hours. The list is therefore already oldest first.
 */
function thread(target: CommentTarget, count: number, startedAt: number, now: number): Comment[] {
  const comments: Comment[] = []
  const seed = `${target.type}-${target.id}`

  function answeredBy(index: number, commentId: string) {
    // Every third comment stands at the top and the rest answer the first one: of 38 comments, 13
    // are at the top and 25 are replies.
    if (target.id === ONE_TALK) return index % 3 === 0 ? undefined : comments[0]
    // The first three comments are never replies. Later ones answer a comment from the first third
    // of those so far, which already exists: index 7 answers index 2.
    const isReply = target.id !== LOOSE_TALK && index > 2 && chance('answers', commentId) < 0.35
    return isReply ? comments[Math.floor(index / 3)] : undefined
  }

  for (let index = 0; index < count; index++) {
    const commentId = `comment-${seed.toLowerCase()}-${index + 1}`
    const answered = answeredBy(index, commentId)
    // If the chosen comment is itself a reply, its parent is used, so the samples keep to the one
    // level that the routes allow.
    const parentCommentId = answered && (answered.parentCommentId ?? answered.commentId)
    // Only a comment with a GIF can go without text, so none is ever without both.
    const hasGif = chance('gif', commentId) < 0.06
    comments.push({
      commentId,
      target,
      parentCommentId,
      authorId: pick(samplePlayerIds, 'writes', commentId),
      createdAt: new Date(startedAt + ((now - startedAt) * (index + 1)) / (count + 1)).toISOString(),
      body: hasGif && chance('silent', commentId) < 0.5 ? undefined : pick(answered ? replies : bodies, commentId),
      gif: hasGif ? `/gifs/files/${pick(gifs, commentId)}.gif` : undefined,
      likerIds: likersOf(commentId),
    })
  }
  return comments
}

function underPost(postId: string, createdAt: string, now: number) {
  const startedAt = Date.parse(createdAt)
  // The fourth power keeps most threads short: a chance of 0.5 gives 0.875 and so no comment,
  // while 0.9 gives 9.
  const few = Math.floor(chance('comments', postId) ** 4 * 14)
  // People comment on a post for a day or two.
  const endedAt = Math.min(now, startedAt + 40 * 60 * MINUTE_MS)
  // A number from `longThreads` replaces the random one. `thread` takes the end of the period as
  // its `now`, which keeps comments on a young post from lying in the future.
  const comments = thread({ type: 'POST', id: postId }, longThreads[postId] ?? few, startedAt, endedAt)
  const [author, body] = firstWords[postId] ?? []
  const [first, ...others] = comments
  // A post without prepared words, or without any comment to put them in, keeps its thread as it
  // is.
  if (!author || !first) return comments
  // Replaces what `thread` picked but keeps id and time. Up to 30 likers, where `likersOf`
  // multiplies a chance by 24, let this comment come out on top in `talkView`.
  const isBest = { authorId: idOf(author), body, gif: undefined, likerIds: samplePlayerIds.slice(0, 30) }
  return [{ ...first, ...isBest }, ...others]
}

/**
 * The remainders vary the lengths without chance: reviews get 0, 5, 3, 1 and so on, playlists 0,
 * 7, 2, 9. Locked playlists are left out, as nobody may comment there.
 */
export const sampleComments = (now: number): Comment[] => [
  ...samplePosts(now).flatMap(({ postId, createdAt }) => underPost(postId, createdAt, now)),
  ...sampleReviews(now).flatMap(({ ratingId: id, createdAt }, index) =>
    thread({ type: 'RATING', id }, (index * 5) % 7, Date.parse(createdAt), now),
  ),
  ...samplePlaylists(now)
    .filter(({ locked }) => !locked)
    .flatMap(({ playlistId: id, createdAt }, index) =>
      thread({ type: 'PLAYLIST', id }, (index * 7) % 12, Date.parse(createdAt), now),
    ),
]
