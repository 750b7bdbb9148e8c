import { clamp } from '../../../shared/clamp.ts'
import { pick } from '../data/sample-random.ts'
import { findGame } from '../games/catalogue.ts'
import { idOf, samplePlayerIds } from '../people/samples.ts'
import type { Review } from './records.ts'

const DAY_MS = 24 * 3_600_000

const samples: readonly [author: string, game: string, rating: number, comment: string, playedOn?: string][] = [
  ['Tamsin', 'Dust Quorum', 4, 'Best five-against-five in years, once your team stops voting for lunch.', 'STEAM'],
  ['okto_9', 'Emberwake', 5, 'It beat me for a month. I thanked it and started again.', 'STEAM'],
  [
    'IlseVanDoorn',
    'Orbital Debt',
    5,
    'Nobody told me that paperwork could be this tense. The docking feels right from the first minute, the jokes land, and the bank is the best villain of the year. Play it with the sound up and the phone off.',
  ],
  ['juno_exe', 'Gloamwood', 4, 'Great with three friends. Cruel with two.', 'XBOX'],
  ['Käthe', 'Saltmere', 5, 'Wie Urlaub, nur mit mehr Möwen.'],
  ['halvard', 'Longnight', 4, 'Cold. I mean that kindly.'],
  ['pipsqueak', 'Pocket Derby', 5, 'BEEP', 'NINTENDO'],
  ['Yukimi_雪見', 'Driftline 88', 4, '雨の夜が最高。The rain physics alone are worth it.', 'EPIC'],
  ['mirelle', 'Saltmere', 5, 'I cried at a bell. Ten out of five.', 'STEAM'],
  ['Brandt', 'Driftline 88', 3, 'Lovely cars, stubborn menus.', 'EPIC'],
]

const olderSamples: typeof samples = [
  ['mirelle', 'Longnight', 2, 'Beautiful, and I was cold for a week.', 'EPIC'],
  ['mirelle', 'Orbital Debt', 4, '', 'EPIC'],
  [
    'mirelle',
    'Copper Harbor',
    3,
    'Boats: yes. Everything around the boats: the usual.\n\nStill, I know all the gulls by name.',
  ],
]

const shortOpinions = [
  'Better with friends.',
  'Two more hours, then bed. Every night.',
  'Schön, schnell, manchmal unfair.',
  'Runs well, looks great, ends too early.',
  'まあまあ',
  'I want my evening back, and then I want to spend it here again.',
]

const reviewsBy = (players: readonly string[], games: readonly string[]) =>
  players.map((userId, index) => ({
    userId,
    game: games[index % games.length] ?? '',
    rating: undefined,
    comment: pick(shortOpinions, userId),
  }))

/** More reviews by other players, so that every game has some. */
const others = reviewsBy(samplePlayerIds.slice(-30), [
  'Hollow Reach',
  'Dust Quorum',
  'Emberwake',
  'Saltmere',
  'Gloamwood',
  'Orbital Debt',
])
const olderOthers = reviewsBy(samplePlayerIds.slice(-46, -30), [
  'Longnight',
  'Pocket Derby',
  'Driftline 88',
  'Copper Harbor',
])

const written = (list: typeof samples) =>
  list.map(([author, game, rating, comment, playedOn]) => ({
    userId: idOf(author),
    game,
    rating,
    comment,
    playedOn,
  }))

/** The stars with which the reviews of a game come nearest to its score, which is out of 100. */
function starsNear(score: number, earlier: readonly Review[]) {
  const given = earlier.reduce((sum, { rating }) => sum + rating, 0)
  return clamp(Math.round((score / 20) * (earlier.length + 1) - given), 1, 5)
}

export function sampleReviews(now: number): Review[] {
  const reviews: Review[] = []
  for (const { game: name, ...review } of [...written(samples), ...others, ...written(olderSamples), ...olderOthers]) {
    const { externalGameId = '', hashtag, score = 0 } = findGame(name) ?? {}
    const number = reviews.length + 1
    const earlier = reviews.filter((each) => each.externalGameId === externalGameId)
    reviews.push({
      ...review,
      rating: review.rating ?? starsNear(score, earlier),
      ratingId: `review-${number}`,
      slug: `${hashtag}-${number}`,
      externalGameId,
      createdAt: new Date(now - (0.4 + (number - 1) * 1.3) * DAY_MS).toISOString(),
    })
  }
  return reviews
}
