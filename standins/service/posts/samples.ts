/*
 * Builds the sample posts in three groups that `samplePosts` joins: those written out here, many
 * computed ones, and those with a notable rating. They are numbered without gaps, 1 to 12, 13 to
 * 522 and then from 523, and the numbers lead to ids, slugs and most of the choices. Times count
 * back from `now`. The choices depend on the keys given to `chance`, `pick` and `pickSome`, so
 * another key or a changed list gives other samples.
 */
import { CLIP_TAGS } from '../../../shared/clip-tags.ts'
import { chance, pick, pickSome } from '../data/sample-random.ts'
import { findGame } from '../games/catalogue.ts'
import { gameNameOf, pictureOfFilm, posterOfFilm, sampleFilms, sizeOfFilm } from '../media/sample-films.ts'
import { idOf, samplePlayerIds } from '../people/samples.ts'
import type { Post, PostMedia } from './records.ts'
import { scannedPosts } from './sample-scans.ts'
import { samplePostId } from './sample-ids.ts'
import { anyGameTitles, captions, titles } from './sample-titles.ts'
import { winCards } from './sample-win-cards.ts'

const HOUR_MS = 3_600_000
/**
 * The last of them has index 509 and is at least 3.3 + 509 × 2.1 = 1072.2 hours old, about 45
 * days. Another number here also renumbers the scanned samples, which follow.
 */
const MORE_POSTS = 510

interface PostSample {
  author: string
  film: string
  hours: number
  title: string
  caption?: string
  likes: number
  reposts: number
  views: number
  likedBy?: readonly string[]
  picture?: boolean
}

/**
 * The place in the list gives the number, so new entries change the numbers of the posts behind
 * them, including the computed ones.
 */
const firstPosts: readonly PostSample[] = [
  {
    author: 'okto_9',
    film: 'emberwake-2',
    hours: 2,
    title: 'Orrun at one hit. Me too.',
    caption: 'Forty tries, no flask left, and then he stopped to roar. #emberwake',
    likes: 1797,
    reposts: 96,
    views: 12_412,
    likedBy: ['mirelle', 'Tamsin', 'Sefa'],
  },
  {
    author: 'Brandt',
    film: 'driftline-1',
    hours: 3,
    title: 'Third to first in one corner',
    caption: '#driftline88',
    likes: 399,
    reposts: 12,
    views: 3120,
    likedBy: ['pipsqueak', 'juno_exe'],
  },
  {
    author: 'Tamsin',
    film: 'quorum-3',
    hours: 5,
    title: 'They pushed the market. I was the market.',
    likes: 820,
    reposts: 41,
    views: 6904,
    likedBy: ['mirelle', 'okto_9'],
  },
  {
    author: 'IlseVanDoorn',
    film: 'debt-1',
    hours: 9,
    title: 'Delivery 19 of 400',
    caption: 'The rocks were not on the invoice. #orbitaldebt',
    likes: 1311,
    reposts: 77,
    views: 9050,
    likedBy: ['Kestrel'],
  },
  {
    author: 'juno_exe',
    film: 'gloamwood-1',
    hours: 14,
    title: 'Who let the fire go out',
    caption: 'Four idiots and a tent. #gloamwood',
    likes: 64,
    reposts: 3,
    views: 710,
    likedBy: ['mirelle', 'halvard'],
  },
  {
    author: 'halvard',
    film: 'longnight-1',
    hours: 22,
    title: 'Worth the frostbite',
    likes: 240,
    reposts: 18,
    views: 1890,
    picture: true,
  },
  {
    author: 'mirelle',
    film: 'debt-3',
    hours: 30,
    title: 'Threading the ring at full burn',
    likes: 92,
    reposts: 4,
    views: 1204,
    likedBy: ['IlseVanDoorn', 'Brandt', 'Tamsin'],
  },
  {
    author: 'pipsqueak',
    film: 'derby-3',
    hours: 40,
    title: 'BEEP BEEP',
    caption: 'second place is a mindset #pocketderby',
    likes: 155,
    reposts: 9,
    views: 1422,
    likedBy: ['Brandt'],
  },
  {
    author: 'Kestrel',
    film: 'reach-1-tall',
    hours: 52,
    title: 'Three drones, one magazine',
    caption: 'Recorded on the new build. #hollowreach',
    likes: 2230,
    reposts: 140,
    views: 20_555,
    likedBy: ['okto_9', 'mirelle'],
  },
  {
    author: 'okto_9',
    film: 'emberwake-1',
    hours: 70,
    title: 'First try, no flask',
    likes: 5120,
    reposts: 402,
    views: 61_300,
    likedBy: ['mirelle'],
  },
  {
    author: 'mirelle',
    film: 'saltmere-2',
    hours: 96,
    title: 'The bell rang at sunset',
    caption: 'I had the sound off. Turn yours on. #saltmere',
    likes: 310,
    reposts: 22,
    views: 3300,
    likedBy: ['juno_exe', 'halvard'],
  },
  {
    author: 'rook-and-rye',
    film: 'reach-3',
    hours: 130,
    title: 'She aims, I panic',
    likes: 18,
    reposts: 1,
    views: 260,
  },
]

/**
 * `Orrun at one hit. Me too.` with number 1 becomes `orrun-at-one-hit-me-too-1`. A title without
 * Latin letters or digits leaves nothing but the number, so 40 becomes `-40` and then `post-40`.
 * The number keeps slugs apart when titles repeat.
 */
const slugOf = (title: string, number: number) =>
  `${title
    .toLowerCase()
    .replaceAll(/[^a-z0-9]+/g, '-')
    .replaceAll(/^-|-$/g, '')}-${number}`.replace(/^-/, 'post-')

const picture = (name: string): PostMedia => ({ mediaType: 'IMAGE', file: `pictures/${name}.webp`, ...PICTURE_SIZE })
/**
 * May stand below `picture`, which reads it only when called. A call while the module is still
 * loading, above this line, would throw.
 */
const PICTURE_SIZE = { width: 1280, height: 720 }

const film = (name: string): PostMedia => ({
  mediaType: 'VIDEO',
  file: `films/${name}.mp4`,
  poster: posterOfFilm(name),
  durationSec: sampleFilms[name],
  ...sizeOfFilm(name),
})

/**
 * Players in `likedBy` become real reactions, while `likes` and `reposts` go to `crowd` as bare
 * numbers. The first post thus has three reactions and a crowd of 1797 likes.
 */
function samplePost(post: PostSample, number: number, now: number, postId = samplePostId(number)): Post {
  const createdAt = new Date(now - post.hours * HOUR_MS).toISOString()
  return {
    postId,
    slug: slugOf(post.title, number),
    authorId: idOf(post.author),
    createdAt,
    title: post.title,
    caption: post.caption,
    media: [post.picture ? picture(post.film) : film(post.film)],
    gameId: findGame(gameNameOf(post.film))?.externalGameId,
    scan: foundFriendly(createdAt),
    clipTags: sampleTags(number),
    viewCount: post.views,
    reactions: Object.fromEntries((post.likedBy ?? []).map((name) => [idOf(name), 'LIKE' as const])),
    reposts: {},
    crowd: { likes: post.likes, reposts: post.reposts },
  }
}

const sampleTags = (number: number) => CLIP_TAGS.filter((tag) => chance(tag, number) < 0.14)

const foundFriendly = (scannedAt: string) => ({ rating: 'FRIENDLY', labels: '', scannedAt }) as const

/**
 * Matches by the beginning of the name, so no game may have a name that begins with another's. An
 * empty text would match every film.
 */
const filmsOf = (game: string) => Object.keys(sampleFilms).filter((name) => name.startsWith(game))

/** The games that players post about, in turn. Updates keep the titles of earlier posts, which only fit their games. */
const gamesInTurn = `
  reach reach quorum quorum saltmere saltmere driftline driftline emberwake emberwake longnight debt debt derby gloamwood
  reach saltmere derby driftline
`
  .trim()
  .split(/\s+/)
const friends = [
  'mirelle',
  'okto_9',
  'Tamsin',
  'juno_exe',
  'halvard',
  'Käthe',
  'Yukimi_雪見',
  'tin_lantern',
  'ねむい猫',
]
/** These players post more often than others. */
const frequentAuthors = ['okto_9', 'Brandt', 'Tamsin', 'IlseVanDoorn', 'pipsqueak', 'Käthe', 'Yukimi_雪見'].map(idOf)

/**
 * Below 0.14 the post is a single picture, from 0.24 a single film, and in between it has several
 * media. With three other films in that case, the result is two films followed by two pictures.
 */
function sampleMedia(number: number, main: string): PostMedia[] {
  const kind = chance('kind', number)
  const own = pictureOfFilm(main)
  if (kind < 0.14) return [picture(own)]
  if (kind >= 0.24) return [film(main)]
  // `reach-1-tall` gives the game `reach`. Names whose picture has another name are left out, so
  // that a picture is not shown twice.
  const others = filmsOf(main.split('-')[0] ?? '').filter((name) => name !== own && name === pictureOfFilm(name))
  return [film(main), ...others.map((name, index) => (index === 0 ? film(name) : picture(name)))]
}

/**
 * With 40 players and a chance of 0.5, 0.125 × 40 × 0.9 = 4.5 gives 4 reactions. The post id is
 * the key, so other ids bring other players.
 */
function sampleReactions(postId: string) {
  // The power makes high numbers rare.
  const count = Math.floor(chance('liked', postId) ** 3 * samplePlayerIds.length * 0.9)
  const kinds = ['LIKE', 'LIKE', 'LIKE', 'LIKE', 'FUNNY', 'FUNNY', 'SHOCKED', 'SAD'] as const
  return Object.fromEntries(pickSome(samplePlayerIds, count, postId).map((id) => [id, pick(kinds, postId, id)]))
}

/** Posts by many players over several weeks. They are all different, but the same at every start. */
function moreSamples(now: number, nameId: typeof samplePostId): Post[] {
  const postsAbout = new Map<string, number>()
  return Array.from({ length: MORE_POSTS }, (_, index) => {
    const number = firstPosts.length + 1 + index
    const postId = nameId(number)
    // Steps of 2.1 hours are longer than the random part of up to one hour, so the posts stay in
    // order from new to old.
    const createdAt = now - (3.3 + index * 2.1 + chance('time', number)) * HOUR_MS
    const at = new Date(createdAt).toISOString()
    const card = chance('card', number) < 0.1 ? winCards[index % winCards.length] : undefined
    const shown = card?.game ?? gamesInTurn[index % gamesInTurn.length] ?? ''
    // Counts the posts about this game so far, including cards. With three films the first post
    // takes the third, the next one the first.
    const earlier = postsAbout.get(shown) ?? 0
    postsAbout.set(shown, earlier + 1)
    const films = filmsOf(shown)
    // Begins with the last film, as `firstPosts` show the others.
    const main = films[(earlier + films.length - 1) % films.length] ?? ''
    const game = findGame(gameNameOf(main))
    const own = titles[game?.name ?? ''] ?? []
    const round = Math.floor(earlier / own.length) // in each, the titles come with other films
    // With four titles, posts 0 to 3 take them in order, and post 4 is in round 1 and takes (4 +
    // 1) % 4 = 1. Without the round, a game with as many films as titles would repeat the same
    // pairs. If a game has no titles, the index is NaN and the title undefined, which `slugOf`
    // gets as an empty text.
    const title = chance('general', number) < 0.3 ? pick(anyGameTitles, number) : own[(earlier + round) % own.length]
    const caption = pick(captions, 'caption', number)
      .replaceAll('{game}', game?.hashtag ?? '')
      .replaceAll('{friend}', pick(friends, 'friend', number))
    const reactions = sampleReactions(postId)
    // Reposts follow one, two and three hours after the post, but not later than `now`.
    const reposters = chance('reposted', number) < 0.12 ? pickSome(samplePlayerIds, 3, 'repost', postId) : []
    // The slug uses the title even for a card, which is stored without one. Four reactions give 4
    // × 17 = 68 views plus a random part below 90.
    return {
      postId,
      slug: slugOf(title ?? '', number),
      authorId: pick(chance('frequent', number) < 0.4 ? frequentAuthors : samplePlayerIds, 'author', number),
      createdAt: at,
      scan: foundFriendly(at),
      title: card ? undefined : title,
      caption: chance('captioned', number) < 0.7 ? caption : undefined,
      media: card ? [{ ...picture(pictureOfFilm(main)), isWinCard: true }] : sampleMedia(number, main),
      gameId: game?.externalGameId,
      ...(card && { eventCategory: card.eventCategory, gameEventMeta: JSON.stringify(card.meta) }),
      viewCount: Object.keys(reactions).length * 17 + Math.floor(chance('views', number) * 90),
      reactions,
      reposts: Object.fromEntries(
        reposters.map((id, place) => [id, new Date(Math.min(now, createdAt + (place + 1) * HOUR_MS)).toISOString()]),
      ),
      crowd: { likes: 0, reposts: 0 },
    }
  })
}

const scannedSamples = (now: number): Post[] =>
  scannedPosts.map(({ rating, labels, ...post }, index) => {
    // Continues after both other groups, 12 + 510 + 1 = 523 for the first, so that no id is used
    // twice.
    const number = firstPosts.length + MORE_POSTS + 1 + index
    const sample = samplePost({ likes: 0, reposts: 0, views: 0, ...post }, number, now)
    return { ...sample, scan: { rating, labels, scannedAt: sample.createdAt } }
  })

/** `nameId` also decides who has reacted to the posts. */
export const samplePosts = (now: number, nameId = samplePostId): Post[] => [
  ...firstPosts.map((post, index) => samplePost(post, index + 1, now, nameId(index + 1))),
  ...moreSamples(now, nameId),
  ...scannedSamples(now),
]
