/*
 * Builds sample playlists from short rows of owner, title, description, game names and number of
 * likes. samplePlaylists turns each row into a full record, and the row's place in the list sets
 * its id and its dates, so moving a row changes both. Fields that differ from the defaults stand
 * in a last, optional object.
 */
import { pickSome } from '../data/sample-random.ts'
import { findGame, games as allGames } from '../games/catalogue.ts'
import { idOf, samplePlayerIds } from '../people/samples.ts'
import type { Playlist } from './records.ts'

const DAY_MS = 24 * 3_600_000

type Sample = [
  owner: string,
  title: string,
  description: string,
  games: readonly string[],
  likes: number,
  more?: Partial<Playlist>,
]

/**
 * Names of the games without a price in the catalogue. A game with one gives an empty array, which
 * flatMap drops.
 */
const madeUpNames = allGames.flatMap(({ name, priceInCents }) => (priceInCents === undefined ? [] : name))

/**
 * The last row takes up to 300 names (305 - 5), as many as MAX_ITEMS allows.
 */
const samples: readonly Sample[] = [
  [
    'mirelle',
    'Boats, and what sinks them',
    'Water first, plot second. #saltmere',
    ['Saltmere', 'Orbital Debt', 'Longnight'],
    11,
  ],
  [
    'mirelle',
    'Not before midnight',
    'For me and my headphones.',
    ['Hollow Reach', 'Gloamwood'],
    0,
    { isPrivate: true },
  ],
  [
    'okto_9',
    'Games that hit back',
    'Bring patience. Thanks to @Tamsin for the last one.',
    ['Emberwake', 'Dust Quorum', 'Hollow Reach', 'Longnight'],
    42,
  ],
  ['Tamsin', 'Five people, one voice channel', '', ['Dust Quorum', 'Gloamwood', 'Pocket Derby'], 17],
  ['Käthe', 'Sonntag auf dem Sofa', 'Ruhig, schön, mit Decke.', ['Pocket Derby', 'Saltmere', 'Orbital Debt'], 23],
  ['Yukimi_雪見', '深夜ドライブ', 'Wet roads, neon signs.', ['Driftline 88', 'Pocket Derby'], 35],
  ['halvard', 'Cold hands', 'Snow, ice, regret.', ['Longnight', 'Gloamwood'], 6],
  [
    'IlseVanDoorn',
    'Work after work',
    'Jobs I do for fun.',
    ['Orbital Debt', 'Saltmere', 'Longnight', 'Driftline 88'],
    19,
  ],
  [
    'Kestrel',
    'What the office plays',
    'Closed for the season.',
    ['Hollow Reach', 'Dust Quorum', 'Emberwake'],
    50,
    { locked: true },
  ],
  [
    'mirelle',
    'One a day, if it rains',
    'A wet month of short games. @okto_9 picks first.',
    madeUpNames.slice(8, 33),
    9,
  ],
  ['mirelle', 'Everything I swore to finish', 'I have a list. The list has me.', madeUpNames.slice(5, 305), 31],
]

/**
 * Times count back from now: row 0 was created 6 days ago and changed 1 day ago, row 10 was
 * created 96 and changed 41 days ago. The owner is taken out of the likers, so there can be one
 * fewer than picked. more is spread last, so that it overrides the defaults such as isPrivate and
 * locked.
 */
export const samplePlaylists = (now: number): Playlist[] =>
  samples.map(([owner, title, description, games, likes, more], index) => {
    const playlistId = `playlist-${index + 1}`
    return {
      playlistId,
      ownerId: idOf(owner),
      title,
      description,
      isPrivate: false,
      locked: false,
      items: games.map((name, place) => ({
        playlistItemId: `${playlistId}-${place + 1}`,
        externalGameId: findGame(name)?.externalGameId ?? '',
        title: name,
      })),
      likerIds: pickSome(samplePlayerIds, likes, title).filter((id) => id !== idOf(owner)),
      createdAt: new Date(now - (6 + index * 9) * DAY_MS).toISOString(),
      updatedAt: new Date(now - (1 + index * 4) * DAY_MS).toISOString(),
      ...more,
    }
  })
