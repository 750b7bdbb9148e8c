import { findGame } from '../games/catalogue.ts'
import { idOf } from '../people/samples.ts'
import type { Activity } from './activities.ts'

const HOUR_MS = 3_600_000

type Sample = [
  host: string,
  game: string,
  title: string,
  description: string,
  hoursLeft: number,
  joined: number,
  wanted: number,
  privacy?: Activity['privacy'],
]

const samples: readonly Sample[] = [
  [
    'juno_exe',
    'Gloamwood',
    'Night shift by the fire',
    'We keep one tent alive until sunrise. Bring an axe and a joke.',
    30,
    2,
    4,
  ],
  [
    'Tamsin',
    'Dust Quorum',
    'Ranked five, no shouting',
    'Platinum or close. I call, you aim, we all get along.',
    52,
    4,
    5,
    'APPLICATION',
  ],
  [
    'pipsqueak',
    'Pocket Derby',
    'Horn tournament',
    'Eight small cars, eight big horns. Winner picks the next cup.',
    120,
    5,
    8,
  ],
  ['Käthe', 'Saltmere', 'Slow boat to the outer isles', 'No hurry, no spoilers. Just sailing and talking.', 400, 1, 3],
  [
    'halvard',
    'Longnight',
    'Thirty nights without a roof',
    'For people who find comfort suspicious.',
    900,
    2,
    4,
    'APPLICATION',
  ],
  [
    'Yukimi_雪見',
    'Driftline 88',
    'Midnight touge, Japanese and English',
    'Tuned or stock, both are welcome. We race until two.',
    700,
    6,
    10,
  ],
]

export const sampleActivities = (now: number): Activity[] =>
  samples.map(([host, game, title, description, hoursLeft, joined, wanted, privacy = 'PUBLIC'], index) => ({
    id: `activity-${index + 1}`,
    hostId: idOf(host),
    externalGameId: findGame(game)?.externalGameId ?? '',
    title,
    description,
    privacy,
    expiresAt: new Date(now + hoursLeft * HOUR_MS).toISOString(),
    joinedCount: joined,
    desiredMemberCount: wanted,
  }))
