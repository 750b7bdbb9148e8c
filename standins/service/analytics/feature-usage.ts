import type { FeatureUse } from '../../../shared/service/management/analytics.ts'
import { chance } from '../data/sample-random.ts'
import type { Sent } from '../http/router.ts'

/** Features whose use is recorded by the service. */
const RECORDED = ['CLOUD_SAVES', 'POSTS', 'COMMENTS', 'REACTIONS', 'FOLLOWS', 'STYLE_PACKS'] as const
export type RecordedFeature = (typeof RECORDED)[number]

/** Features that are used on players' machines and leave no record, with the average uses by a player on a day. */
const unrecorded = {
  CLIPS: 2.4,
  SNIPS: 0.5,
  EVENTS: 8.5,
  GAMES: 1.6,
  VODS: 0.08,
  RENDERS: 0.2,
  FEED_VISITS: 2.6,
  EXPLORE_VISITS: 0.9,
  CONTENT_VISITS: 0.7,
}

/** How often a guest is asked to sign in for the feature, on an average day. */
const prompts: Readonly<Record<RecordedFeature, number>> = {
  CLOUD_SAVES: 0.3,
  POSTS: 0.08,
  COMMENTS: 0.1,
  REACTIONS: 0.25,
  FOLLOWS: 0.07,
  STYLE_PACKS: 0.03,
}

interface Day {
  day: number
  playerCount: number
  countOf: (feature: RecordedFeature) => number
}

/** The assumed number of people who use the desktop app without an account, for this number of players. */
const guestCount = (players: number) => players * 0.6

const madeUp = (people: number, each: number, ...seed: readonly (string | number)[]) =>
  Math.floor(people * each * (0.7 + 0.6 * chance(...seed)) + chance('rest', ...seed))

/** The number of uses of each feature on each day. */
export const featureUses = (days: readonly Day[]): Sent<FeatureUse>[] => [
  ...Object.entries(unrecorded).map(([feature, each]) => ({
    feature,
    signedIn: days.map(({ day, playerCount }) => madeUp(playerCount, each, feature, day)),
    guests: days.map(({ day, playerCount }) => madeUp(guestCount(playerCount), each, feature, 'guests', day)),
    guestMeasure: null,
  })),
  ...RECORDED.map((feature) => ({
    feature,
    signedIn: days.map(({ countOf }) => countOf(feature)),
    guests: days.map(({ day, playerCount }) => madeUp(guestCount(playerCount), prompts[feature], feature, day)),
    guestMeasure: 'SIGN_IN_PROMPTS' as const,
  })),
]
