import { fightsOf, type PlayMoment } from '../../../shared/game-events/kill-streaks.ts'
import { ACE_KILLS } from '../../../shared/game-events/triggers.ts'
import {
  clipScore,
  clutchSizeOf,
  countedLabel,
  momentKinds,
  momentScore,
  type MomentCategory,
} from '../../../shared/moments.ts'

const KILL_CATEGORIES: ReadonlySet<MomentCategory> = new Set(['kill', 'multikill', 'ace'])

export interface CutMoment extends PlayMoment {
  mode?: string
}

/** The kills of one round, and the clips that have shown some of them. */
export interface RoundLedger {
  round: number
  /** Oldest first; the oldest are dropped when there are many. */
  kills: CutMoment[]
  total: number
  cuts: RoundCut[]
  /** No more kills will come. */
  over: boolean
  /** Why the kills are in no clip, when that is known. */
  missed?: string
}

export interface RoundCut {
  kills: readonly CutMoment[]
  ace: boolean
}

export type Kinds = ReadonlySet<MomentCategory>

const byTime = (moments: Iterable<CutMoment>) => [...moments].toSorted((a, b) => a.atMs - b.atMs)
const union = (...lists: readonly (readonly CutMoment[])[]) => byTime(new Set(lists.flat()))

/** The most kills that fall into one round. */
export function roundKills(moments: readonly CutMoment[]): readonly CutMoment[] {
  const rounds = new Map<number | undefined, CutMoment[]>()
  for (const moment of moments)
    if (moment.category === 'kill') rounds.set(moment.round, [...(rounds.get(moment.round) ?? []), moment])
  let most: readonly CutMoment[] = []
  for (const kills of rounds.values()) if (kills.length > most.length) most = kills
  return most
}

const isAce = (moments: readonly CutMoment[]) =>
  roundKills(moments.filter(({ aceEligible }) => aceEligible)).length >= ACE_KILLS

export const killsOfRound = (moments: readonly CutMoment[], ledger: RoundLedger | undefined) =>
  moments.filter(({ category, round }) => ledger !== undefined && category === 'kill' && round === ledger.round)

export const hasAceCut = (ledger: RoundLedger | undefined) => ledger?.cuts.some(({ ace }) => ace) === true

/** Adds earlier kills of the round, so that a row of kills is shown whole. */
export function withEarlierKills(
  moments: readonly CutMoment[],
  ledger: RoundLedger | undefined,
  { armed, isWithinReach }: { armed: Kinds; isWithinReach: (moment: CutMoment) => boolean },
): readonly CutMoment[] {
  if (!ledger || killsOfRound(moments, ledger).length === 0 || isAce(moments)) return moments
  const earlier = ledger.kills.filter(isWithinReach)
  if (armed.has('ace') && !hasAceCut(ledger)) {
    const whole = union(earlier, moments)
    if (isAce(whole)) return whole
  }
  if (!armed.has('multikill')) return moments
  const shown = new Set(ledger.cuts.flatMap(({ kills }) => kills))
  return union(
    earlier.filter((kill) => !shown.has(kill)),
    moments,
  )
}

/** Adds earlier kills that were not enough for a clip, if together with these they are. */
export function withWholeFight(
  moments: readonly CutMoment[],
  earlier: readonly CutMoment[],
  { owGameId, multikillKills }: { owGameId: string; multikillKills: number },
): readonly CutMoment[] {
  const kills = union(
    earlier,
    moments.filter(({ category }) => category === 'kill'),
  )
  const fights = fightsOf(kills, owGameId).filter(
    (fight) => fight.kills.length >= multikillKills && fight.kills.some((kill) => moments.includes(kill)),
  )
  return union(
    fights.flatMap((fight) => fight.kills),
    moments,
  )
}

/** What a clip of these moments would show. An ace is also a multi-kill. */
export function kindsOf(moments: readonly CutMoment[]): Set<MomentCategory> {
  const kinds = new Set(moments.map(({ category }) => category))
  if (kinds.has('ace')) kinds.add('multikill')
  if (moments.some(({ context }) => clutchSizeOf(context))) kinds.add('clutch')
  return kinds
}

/** The best moment; of equal ones the later. */
export const leadOf = (moments: readonly CutMoment[]): CutMoment | undefined =>
  moments.toSorted((a, b) => momentScore(b) - momentScore(a) || b.atMs - a.atMs)[0]

export const scoreOf = (moments: readonly CutMoment[]) => clipScore(moments.map((moment) => ({ ...moment, atSec: 0 })))

const multikillBanners: Readonly<Record<number, string>> = { 2: 'DOUBLE KILL', 3: 'TRIPLE KILL', 4: 'QUAD KILL' }

/** What a clip is called: in the game's banner, and in its title. */
export function headlineOf(moments: readonly CutMoment[], kinds: Kinds, lead: CutMoment) {
  const category = (['ace', 'multikill'] as const).find((kind) => kinds.has(kind)) ?? lead.category
  const rows = category === 'kill' ? [] : moments.flatMap(({ context }) => context?.['multikillCount'] ?? [])
  const kills = rows.length > 0 ? Math.max(...rows.map(Number)) : roundKills(moments).length
  const { banner } = momentKinds[category]
  const clutch = clutchSizeOf(lead.context)

  const bannerParts = [
    clutch && `1v${clutch} CLUTCH`,
    (category === 'multikill' && multikillBanners[kills]) || banner,
    lead.context?.['matchPoint'] === true && 'MATCH POINT',
  ]
  const label = countedLabel(category, category === 'multikill' || category === 'kill' ? kills : 1)
  return {
    showsKills: KILL_CATEGORIES.has(category),
    reason: [...new Set(bannerParts.filter(Boolean))].join(' — '),
    event: `${label}${clutch ? ` (1v${clutch} clutch)` : ''}`,
  }
}
