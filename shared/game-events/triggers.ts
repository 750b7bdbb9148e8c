import { defined } from '../defined.ts'
import { isMomentCategory, type MomentCategory } from '../moments.ts'
import { catalogueTitle, isIgnoredGame, outcomeTitle } from './catalogue.ts'
import { coverageTitles } from './coverage.ts'
import { hasAceModes } from './modes.ts'

/** Which moments cut clips, by game id; a game without an entry has all that it offers armed. */
export type TriggerSettings = Readonly<Record<string, readonly string[]>>
/** How many kills make a multi-kill, by game id. */
export type KillCounts = Readonly<Record<string, number>>

export const KILL_COUNTS = [1, 2, 3, 4] as const
const DEFAULT_KILL_COUNT = 3
/** Ace-eligible kills in one round. */
export const ACE_KILLS = 5

/** Recognised from any game's events, so no event of the title needs to stand for them. */
const recognisedKinds: ReadonlySet<MomentCategory> = new Set([
  'kill',
  'multikill',
  'ace',
  'clutch',
  'goal',
  'boss',
  'extraction',
])

/** Why a game's events do not come at the moment. */
export interface EventsPause {
  reasons: readonly PauseReason[]
  /** With "gep-too-old". */
  minGepVersion?: string
}

export type PauseReason = 'red' | 'disabled' | 'gep-too-old' | 'not-supported'

/** One game's row in the settings. */
export interface TriggerOption {
  owGameId: string
  name: string
  offered: readonly MomentCategory[]
  armed: readonly MomentCategory[]
  paused?: EventsPause
  /** With an offered "multikill". */
  killCount?: number
}

function titleTriggers(owGameId: string): readonly MomentCategory[] {
  const triggers = catalogueTitle(owGameId)?.triggers ?? []
  return hasAceModes(owGameId) ? triggers : triggers.filter((kind) => kind !== 'ace')
}

export function offeredTriggersFor(owGameId: string): readonly MomentCategory[] {
  const title = catalogueTitle(owGameId)
  if (!title || isIgnoredGame(owGameId)) return []
  const mapped = new Set(Object.values(title.events))
  return titleTriggers(owGameId).filter((kind) =>
    kind === 'match_win' ? outcomeTitle(owGameId) !== undefined : mapped.has(kind) || recognisedKinds.has(kind),
  )
}

const isKillCount = (count: unknown) => KILL_COUNTS.some((each) => each === count)

function multikillKillCount(owGameId: string, killCounts: KillCounts = {}): number {
  const count = Object.hasOwn(killCounts, owGameId) ? killCounts[owGameId] : undefined
  return count !== undefined && isKillCount(count) ? count : DEFAULT_KILL_COUNT
}

/** A single kill is no multi-kill, whatever the player chose. */
export const multikillLeastKills = (owGameId: string, killCounts?: KillCounts) =>
  Math.max(2, multikillKillCount(owGameId, killCounts))

export function armedTriggersFor(
  owGameId: string,
  settings: TriggerSettings = {},
  killCounts: KillCounts = {},
): ReadonlySet<MomentCategory> {
  const chosen = Object.hasOwn(settings, owGameId) ? settings[owGameId] : undefined
  const armed = new Set(titleTriggers(owGameId).filter((kind) => !chosen || chosen.includes(kind)))
  if (armed.has('multikill') && multikillKillCount(owGameId, killCounts) === 1) armed.add('kill')
  return armed
}

const without = <Value>(record: Readonly<Record<string, Value>>, key: string): Record<string, Value> =>
  Object.fromEntries(Object.entries(record).filter(([each]) => each !== key))

/** The settings with a game's new choice; undefined when the choice is not valid. */
export function setArmedTriggers(
  settings: Readonly<Record<string, string[]>>,
  owGameId: unknown,
  kinds: unknown,
): Record<string, string[]> | undefined {
  if (typeof owGameId !== 'string' || !Array.isArray(kinds)) return undefined
  const offered = offeredTriggersFor(owGameId)
  if (offered.length === 0) return undefined
  const wanted = new Set(kinds.filter(isMomentCategory))
  const armed = offered.filter((kind) => wanted.has(kind))
  const others = without(settings, owGameId)
  // Everything armed is the default, which also covers what the game may offer later.
  return armed.length === offered.length ? others : { ...others, [owGameId]: armed }
}

export function setMultikillKillCount(
  killCounts: KillCounts,
  owGameId: unknown,
  count: unknown,
): Record<string, number> | undefined {
  if (typeof owGameId !== 'string' || typeof count !== 'number' || !isKillCount(count)) return undefined
  if (!offeredTriggersFor(owGameId).includes('multikill')) return undefined
  const others = without(killCounts, owGameId)
  return count === DEFAULT_KILL_COUNT ? others : { ...others, [owGameId]: count }
}

const titlesWithTriggers = () =>
  Object.keys(coverageTitles).filter((owGameId) => coverageTitles[owGameId]?.triggers.length)

export interface TriggerOptionFacts {
  triggers?: TriggerSettings | undefined
  killCounts?: KillCounts | undefined
  /** The games that the platform knows on this machine. */
  supported?: ReadonlySet<string> | undefined
  pausedFor?: ((owGameId: string) => EventsPause | undefined) | undefined
}

/** The games that can be clipped by their events, by name. */
export function triggerOptionsFor({ triggers, killCounts, supported, pausedFor }: TriggerOptionFacts = {}) {
  return titlesWithTriggers()
    .flatMap((owGameId): TriggerOption[] => {
      const title = catalogueTitle(owGameId)
      const offered = offeredTriggersFor(owGameId)
      if (!title || offered.length === 0 || (title.runtimeGated && !supported?.has(owGameId))) return []
      const armed = armedTriggersFor(owGameId, triggers, killCounts)
      return [
        defined({
          owGameId,
          name: title.name,
          offered,
          armed: offered.filter((kind) => armed.has(kind)),
          paused: pausedFor?.(owGameId),
          killCount: offered.includes('multikill') ? multikillKillCount(owGameId, killCounts) : undefined,
        }),
      ]
    })
    .toSorted((a, b) => a.name.localeCompare(b.name))
}

/** The games whose moments are marked without any set-up, each with the moments that it reports. */
export const supportedGames = () =>
  triggerOptionsFor().map(({ owGameId, name, offered }) => ({ owGameId, name, markers: offered }))
