import {
  clipScore,
  clutchSizeOf,
  momentKinds,
  momentScore,
  type MomentCategory,
  type MomentContext,
  type ScoringMoment,
} from './moments.ts'

/** What one automatic clip holds, and how it is announced. A round's kills belong together, however far apart. */

/** A moment as the game reports it. */
export interface PlayMoment {
  category: MomentCategory
  /** Wall clock, epoch milliseconds. */
  atMs: number
  round?: number
  countsByRound?: boolean
  aceEligible?: boolean
  context?: MomentContext
}

/** What is known of the kills of a game's latest round. */
export interface RoundLedger {
  round: number
  /** The latest ones; `total` counts them all. */
  kills: readonly PlayMoment[]
  total: number
  /** The clips that were cut in this round. */
  cuts: readonly RoundCut[]
  over: boolean
}

export interface RoundCut {
  kills: readonly PlayMoment[]
  ace: boolean
}

export const DEFAULT_MULTIKILL = 3
export const ACE_KILLS = 5
export const MAX_LEDGER_KILLS = 16
/** How long a multi-kill may wait for the next kill. */
export const MAX_HOLD_MS = 20_000

const isKill = ({ category }: PlayMoment) => category === 'kill'

/** The most moments that fall into one round. */
function mostInOneRound(moments: readonly PlayMoment[]): number {
  const counts = new Map<number | undefined, number>()
  for (const { round } of moments) counts.set(round, (counts.get(round) ?? 0) + 1)
  return Math.max(0, ...counts.values())
}

export const roundKillCount = (moments: readonly PlayMoment[]) => mostInOneRound(moments.filter(isKill))

const makesAce = (moments: readonly PlayMoment[]) =>
  mostInOneRound(moments.filter((moment) => isKill(moment) && moment.aceEligible === true)) >= ACE_KILLS

/** The kinds of moment that a clip shows, among them those that only several moments make. */
export function cutCategories(moments: readonly PlayMoment[], multikill = DEFAULT_MULTIKILL): Set<MomentCategory> {
  const categories = new Set(moments.map(({ category }) => category))
  if (roundKillCount(moments) >= multikill) categories.add('multikill')
  if (makesAce(moments)) categories.add('ace')
  if (moments.some(({ context }) => clutchSizeOf(context) !== undefined)) categories.add('clutch')
  return categories
}

export const hasAceCut = ({ cuts }: Pick<RoundLedger, 'cuts'>) => cuts.some(({ ace }) => ace)
export const mostKillsShown = ({ cuts }: Pick<RoundLedger, 'cuts'>) =>
  Math.max(0, ...cuts.map(({ kills }) => kills.length))

const inOrder = (moments: readonly PlayMoment[]) => moments.toSorted((a, b) => a.atMs - b.atMs)

/** Adds the kills from earlier in the round that make a clip an ace or a longer multi-kill. */
export function withEarlierKills(
  moments: readonly PlayMoment[],
  ledger: RoundLedger | undefined,
  isWithinReach: (moment: PlayMoment) => boolean,
  armed: ReadonlySet<MomentCategory>,
): readonly PlayMoment[] {
  const belongs = ledger && moments.some((moment) => isKill(moment) && moment.round === ledger.round)
  if (!belongs || makesAce(moments)) return moments
  const earlier = ledger.kills.filter((kill) => !moments.includes(kill) && isWithinReach(kill))
  if (armed.has('ace') && !hasAceCut(ledger)) {
    const whole = inOrder([...earlier, ...moments])
    if (makesAce(whole)) return whole
  }
  if (!armed.has('multikill')) return moments
  const shown = new Set(ledger.cuts.flatMap(({ kills }) => kills))
  return inOrder([...earlier.filter((kill) => !shown.has(kill)), ...moments])
}

const toScoring = ({ category, context }: PlayMoment): ScoringMoment => ({
  category,
  atSec: 0,
  ...(context && { context }),
})

export const cutScore = (moments: readonly PlayMoment[]) => clipScore(moments.map(toScoring))

/** The best moment; of equal ones the later. */
export const leadMoment = (moments: readonly PlayMoment[]): PlayMoment | undefined =>
  moments.toSorted((a, b) => momentScore(b) - momentScore(a) || b.atMs - a.atMs)[0]

export interface Headline {
  category: MomentCategory
  kills: number
  lead: PlayMoment | undefined
}

export function headlineOf(moments: readonly PlayMoment[], categories: ReadonlySet<MomentCategory>): Headline {
  const lead = leadMoment(moments)
  const several = (['ace', 'multikill'] as const).find((category) => categories.has(category))
  return { category: several ?? lead?.category ?? 'custom', kills: roundKillCount(moments), lead }
}

const MULTIKILL_BANNERS = new Map([
  [2, 'DOUBLE KILL'],
  [3, 'TRIPLE KILL'],
  [4, 'QUAD KILL'],
])

/** For the banner in the game: "1v3 CLUTCH — ACE". */
export function bannerLabel({ category, kills, lead }: Headline): string {
  const clutch = clutchSizeOf(lead?.context)
  const { banner } = momentKinds[category]
  const parts = [
    clutch && `1v${clutch} CLUTCH`,
    category === 'multikill' ? (MULTIKILL_BANNERS.get(kills) ?? banner) : banner,
    lead?.context?.['matchPoint'] === true && momentKinds.match_point.banner,
  ]
  return [...new Set(parts.filter(Boolean))].join(' — ')
}

/** For the clip's title: "Multi-kill x4 (1v2 clutch)". */
export function eventText({ category, kills, lead }: Headline): string {
  const clutch = clutchSizeOf(lead?.context)
  const counts = (category === 'multikill' || category === 'kill') && kills > 1
  return momentKinds[category].label + (counts ? ` x${kills}` : '') + (clutch ? ` (1v${clutch} clutch)` : '')
}
