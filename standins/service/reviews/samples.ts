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
const reviewedGames = ['Hollow Reach', 'Dust Quorum', 'Emberwake', 'Saltmere', 'Gloamwood', 'Orbital Debt']

/** More reviews by other players, so that every game has some. */
const others = samplePlayerIds.slice(-30).map((userId, index) => ({
  userId,
  game: reviewedGames[index % reviewedGames.length] ?? '',
  rating: 2 + ((index * 7) % 4),
  comment: pick(shortOpinions, userId),
}))

const written = (list: typeof samples) =>
  list.map(([author, game, rating, comment, playedOn]) => ({
    userId: idOf(author),
    game,
    rating,
    comment,
    playedOn,
  }))

export const sampleReviews = (now: number): Review[] =>
  [...written(samples), ...others, ...written(olderSamples)].map(({ game: name, ...review }, index) => {
    const game = findGame(name)
    return {
      ...review,
      ratingId: `review-${index + 1}`,
      slug: `${game?.hashtag}-${index + 1}`,
      externalGameId: game?.externalGameId ?? '',
      createdAt: new Date(now - (0.4 + index * 1.3) * DAY_MS).toISOString(),
    }
  })
