/*
 * Makes the sample clips of one player and the sample posts of several. Both start from short
 * tables whose film names do most of the work: a name leads to the video, the poster picture, the
 * length and the game. Ages are given in hours and become dates relative to the `now` that is
 * passed in. Ids come from the position in a table, so the order of entries matters as well as
 * their content.
 */
import type { CloudClip, Post } from './records.ts'
import { idOf } from './players.ts'
import { findGame } from './games.ts'

const HOUR_MS = 3_600_000

/** The films that are made from pictures at the first start: file name, length in seconds. */
export const films: Readonly<Record<string, number>> = {
  'reach-1': 8,
  'reach-2': 7,
  'quorum-1': 6,
  'quorum-2': 5,
  'saltmere-1': 7,
  'saltmere-2': 8,
  'driftline-1': 6,
  'driftline-2': 5,
  'emberwake-1': 7,
  'emberwake-2': 8,
  'longnight-1': 6,
  'debt-1': 5,
  'debt-2': 6,
  'derby-1': 5,
  'gloamwood-1': 8,
}

/**
 * Keyed by the part of a film's name before the dash. A film with a new prefix needs an entry
 * here, or its clips get an empty game name.
 */
const gameOfFilm: Readonly<Record<string, string>> = {
  reach: 'Hollow Reach',
  quorum: 'Dust Quorum',
  saltmere: 'Saltmere',
  driftline: 'Driftline 88',
  emberwake: 'Emberwake',
  longnight: 'Longnight',
  debt: 'Orbital Debt',
  derby: 'Pocket Derby',
  gloamwood: 'Gloamwood',
}

/**
 * 'reach-2' is cut to 'reach', which gives 'Hollow Reach'. An unknown prefix gives an empty string
 * rather than an error.
 */
const gameNameOf = (film: string) => gameOfFilm[film.split('-')[0] ?? ''] ?? ''

/**
 * `more` holds the fields in which a clip departs from the defaults that `sampleClips` sets.
 */
type ClipSample = [film: string, title: string, hoursAgo: number, more?: Partial<CloudClip>]

/**
 * The position gives the id: the first entry is clip-1. An entry put anywhere but at the end
 * renumbers those after it.
 */
const ownClips: readonly ClipSample[] = [
  ['reach-2', 'Eight rounds left and a prayer', 0.5],
  ['quorum-1', 'Double through the market', 2],
  ['driftline-1', 'Third to first in one corner', 49, { pinned: true }],
  ['saltmere-1', 'Found the watcher’s isle', 73],
  ['debt-2', 'Threading the ring at full burn', 96],
  ['emberwake-1', 'First try, no flask', 122],
  ['longnight-1', 'Night 19, wood for one more hour', 240],
  ['gloamwood-1', 'Who let the fire go out', 400, { render: true }],
  ['derby-1', 'Photo finish against Tamsin', 700, { origin: 'STREAM_VOD' }],
]

/**
 * These name films too, but only the still picture of each is used, so 'longnight-1' can serve
 * here and as a clip above.
 */
const screenshots: readonly ClipSample[] = [
  ['saltmere-2', 'The bell at sunset', 4],
  ['reach-1', 'Corridor nine', 30],
  ['longnight-1', 'Northern lights, minus 31', 241],
]

/**
 * The last item is the player who shared the clip. The owner is still the one who received it.
 */
const received: readonly [film: string, title: string, hoursAgo: number, from: string][] = [
  ['quorum-2', 'Last one standing on B', 5, 'Tamsin'],
  ['emberwake-2', 'Orrun at one hit. Me too.', 51, 'okto_9'],
]

export function sampleClips(now: number): CloudClip[] {
  const owner = idOf('mirelle')
  const ago = (hours: number) => new Date(now - hours * HOUR_MS).toISOString()
  // Fills in what the samples share. `capturedAt` lies 0.1 hours, or six minutes, before
  // `createdAt`. `more` is spread last, since it has to override defaults such as `pinned` and
  // `origin`; placed earlier, it would lose to them. A film that isn't in `films` would get no
  // duration.
  const clip = (id: string, [film, title, hours, more]: ClipSample): CloudClip => ({
    cloudClipId: id,
    ownerId: owner,
    file: `films/${film}.mp4`,
    poster: `pictures/${film}.webp`,
    title,
    gameName: gameNameOf(film),
    durationSec: films[film],
    capturedAt: ago(hours + 0.1),
    createdAt: ago(hours),
    sizeBytes: 0, // known once the film is made
    origin: 'DESKTOP_UPLOAD',
    status: 'READY',
    mediaKind: 'VIDEO',
    safetyStatus: 'APPROVED',
    render: false,
    pinned: false,
    companions: [],
    ...more,
  })
  // Each group has its own id prefix, so that clip-1, shot-1 and shared-1 don't collide though
  // each group counts from 1. Screenshots are built as clips first and then lose what only a video
  // has: the file becomes the picture, and the duration is undefined.
  return [
    ...ownClips.map((sample, index) => clip(`clip-${index + 1}`, sample)),
    ...screenshots.map((sample, index) => ({
      ...clip(`shot-${index + 1}`, sample),
      file: `pictures/${sample[0]}.webp`,
      durationSec: undefined,
      mediaKind: 'IMAGE' as const,
    })),
    ...received.map(([film, title, hours, from], index) =>
      clip(`shared-${index + 1}`, [film, title, hours, { origin: 'SHARE_CONNECT', sharedBy: idOf(from) }]),
    ),
  ]
}

interface PostSample {
  author: string
  /**
   * Must be a key of `films`, as the file, the poster, the duration and the game all follow from
   * it.
   */
  film: string
  hours: number
  title: string
  caption?: string
  /**
   * Goes into `crowd` together with `reposts`, apart from the reactions of named players. The
   * first post has 1797 here and three names in `likedBy`; neither is worked out from the other.
   */
  likes: number
  reposts: number
  views: number
  comments: number
  /**
   * Becomes the post's top comment. It isn't added to `comments`, which is stored as written.
   */
  reply?: [author: string, body: string]
  /**
   * Names of sample players, which become the keys of `reactions`. A name given twice would
   * therefore count once.
   */
  likedBy?: readonly string[]
  /**
   * Posts the film's still picture in place of the video, without a poster or a duration.
   */
  picture?: boolean
}

/**
 * Newest first, by `hours`. Ids and slugs end in the position, so a post added at the top changes
 * those of all the others.
 */
const posts: readonly PostSample[] = [
  {
    author: 'okto_9',
    film: 'emberwake-2',
    hours: 2,
    title: 'Orrun at one hit. Me too.',
    caption: 'Forty tries, no flask left, and then he stopped to roar. #emberwake',
    likes: 1797,
    reposts: 96,
    views: 12_412,
    comments: 214,
    reply: ['Tamsin', 'I stopped breathing at 0:51'],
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
    comments: 31,
    likedBy: ['pipsqueak', 'juno_exe'],
  },
  {
    author: 'Tamsin',
    film: 'quorum-1',
    hours: 5,
    title: 'They pushed the market. I was the market.',
    likes: 820,
    reposts: 41,
    views: 6904,
    comments: 58,
    reply: ['Brandt', 'Closed for renovation'],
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
    comments: 102,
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
    comments: 12,
    reply: ['halvard', 'It was you'],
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
    comments: 9,
    picture: true,
  },
  {
    author: 'mirelle',
    film: 'debt-2',
    hours: 30,
    title: 'Threading the ring at full burn',
    likes: 92,
    reposts: 4,
    views: 1204,
    comments: 7,
    reply: ['IlseVanDoorn', 'You are hired'],
    likedBy: ['IlseVanDoorn', 'Brandt', 'Tamsin'],
  },
  {
    author: 'pipsqueak',
    film: 'derby-1',
    hours: 40,
    title: 'BEEP BEEP',
    caption: 'second place is a mindset #pocketderby',
    likes: 155,
    reposts: 9,
    views: 1422,
    comments: 20,
    likedBy: ['Brandt'],
  },
  {
    author: 'Kestrel',
    film: 'reach-1',
    hours: 52,
    title: 'Three drones, one magazine',
    caption: 'Recorded on the new build. #hollowreach',
    likes: 2230,
    reposts: 140,
    views: 20_555,
    comments: 88,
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
    comments: 540,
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
    comments: 25,
    likedBy: ['juno_exe', 'halvard'],
  },
  {
    author: 'rook-and-rye',
    film: 'reach-2',
    hours: 130,
    title: 'She aims, I panic',
    likes: 18,
    reposts: 1,
    views: 260,
    comments: 2,
  },
]

/**
 * The slug turns each run of other characters into one dash and drops a dash at either end: 'Orrun
 * at one hit. Me too.' becomes 'orrun-at-one-hit-me-too', and the position makes it
 * 'orrun-at-one-hit-me-too-1'. That number keeps slugs apart when two titles are alike.
 * `topComment` is left out altogether for a post without a reply, and `gameId` is undefined if no
 * game is found.
 */
export const samplePosts = (now: number): Post[] =>
  posts.map((post, index) => ({
    postId: `post-${index + 1}`,
    slug: `${post.title
      .toLowerCase()
      .replaceAll(/[^a-z0-9]+/g, '-')
      .replaceAll(/^-|-$/g, '')}-${index + 1}`,
    authorId: idOf(post.author),
    createdAt: new Date(now - post.hours * HOUR_MS).toISOString(),
    title: post.title,
    caption: post.caption,
    media: [
      post.picture
        ? { mediaType: 'IMAGE', file: `pictures/${post.film}.webp` }
        : {
            mediaType: 'VIDEO',
            file: `films/${post.film}.mp4`,
            poster: `pictures/${post.film}.webp`,
            durationSec: films[post.film],
          },
    ],
    gameId: findGame(gameNameOf(post.film))?.externalGameId,
    viewCount: post.views,
    commentCount: post.comments,
    ...(post.reply && { topComment: { authorId: idOf(post.reply[0]), body: post.reply[1] } }),
    reactions: Object.fromEntries((post.likedBy ?? []).map((name) => [idOf(name), 'LIKE'])),
    reposterIds: [],
    crowd: { likes: post.likes, reposts: post.reposts },
  }))
