import { findGame } from '../games/catalogue.ts'
import { gameNameOf, sampleFilms } from '../media/sample-films.ts'
import { idOf } from '../people/samples.ts'
import type { Post } from './records.ts'

const HOUR_MS = 3_600_000

interface PostSample {
  author: string
  film: string
  hours: number
  title: string
  caption?: string
  likes: number
  reposts: number
  views: number
  comments: number
  reply?: [author: string, body: string]
  likedBy?: readonly string[]
  picture?: boolean
}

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
            durationSec: sampleFilms[post.film],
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
