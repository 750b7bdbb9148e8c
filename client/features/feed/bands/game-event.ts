/*
 * Turns the JSON facts of a game event into the few texts that a win card shows. `toWinCard`
 * parses them once with `readFacts`, whose typed getters return undefined for a missing or
 * unsuitable value, and hands them to the function for the event's category. Each of these returns
 * undefined if a necessary fact is absent, and `toWinCard` then falls back to the plain highlight.
 * Undefined also travels through `words` and `figure` to `firstSlots`, which drops it.
 */
import { isRecord } from '../../../../shared/is-record.ts'
import { parseJson } from '../../../../shared/parse-json.ts'
import type { GameEvent } from '../../../domain/posts/post.ts'

/** What the card for a game event shows. */
export interface WinCard {
  /** The result, shown before the game's name. */
  readonly chip?: { readonly icon: string; readonly labelKey?: string; readonly text?: string }
  readonly characterName?: string | undefined
  readonly rank?: string | undefined
  readonly rankChange?: { readonly from: string; readonly to: string } | undefined
  readonly slots: readonly StatSlot[]
}

interface StatSlot {
  /** A key in the section `wins.card.slots`. */
  readonly labelKey: string
  readonly value: string
  /**
   * True for whatever `figure` makes, also for joined texts such as `13-9` and `20 / 10 / 5`.
   */
  readonly numeric: boolean
}

const MAX_SLOTS = 3
/**
 * One object shared by all events that end up without a result, so it must not be changed.
 */
const HIGHLIGHT: WinCard = { slots: [] }

/** The facts from games have no fixed form. Those of an unexpected type are ignored. */
function readFacts(meta: string | null | undefined) {
  const values = parseJson(meta ?? '')
  if (!isRecord(values)) return undefined

  const text = (name: string) => {
    const value = values[name]
    // Blank text counts as missing, but other text is returned with its outer spaces.
    return typeof value === 'string' && value.trim() ? value : undefined
  }
  const number = (name: string) => {
    const value = values[name]
    return typeof value === 'number' && Number.isFinite(value) ? value : undefined
  }
  const count = (name: string) => {
    const value = number(name)
    // Zero is kept: no deaths is a fact, not a missing one.
    return value !== undefined && value >= 0 ? value : undefined
  }
  return { values, text, number, count }
}
type Facts = NonNullable<ReturnType<typeof readFacts>>

type Slot = StatSlot | undefined
const words = (labelKey: string, value: string | undefined): Slot =>
  value === undefined ? undefined : { labelKey, value, numeric: false }
const figure = (labelKey: string, value: string | number | undefined): Slot =>
  value === undefined ? undefined : { labelKey, value: String(value), numeric: true }
/**
 * Filters before it cuts, so a missing fact lets a later one move up. The order of the arguments
 * is therefore the order of importance.
 */
const firstSlots = (...slots: readonly Slot[]) => slots.filter((slot) => slot !== undefined).slice(0, MAX_SLOTS)

function matchResult({ values, text, number, count }: Facts): WinCard | undefined {
  if (values['result'] !== 'VICTORY') return undefined
  const [own, theirs] = [count('teamScore'), count('opponentScore')]
  const fight = [count('kills'), count('deaths'), count('assists')]
  // A change needs both ranks; otherwise only `rank` is used.
  const [from, to] = [text('rankBefore'), text('rankAfter')]

  const score = figure('playerScore', number('score'))
  const place = [words('map', text('mapName')), words('mode', text('gameMode'))]
  // If one figure is missing, only the kills are shown, if known: 20, 10 and 5 give `20 / 10 / 5`,
  // but 20 without deaths gives `20`.
  const kills = fight.includes(undefined) ? figure('kills', fight[0]) : figure('kda', fight.join(' / '))
  // Compares with undefined, because a team score of 0 is valid. A scored match puts the player's
  // score first, otherwise it comes last.
  const isScored = own !== undefined && theirs !== undefined
  return {
    chip: { icon: 'tabler-trophy', labelKey: 'victory' },
    characterName: text('characterName'),
    ...(from && to ? { rankChange: { from, to } } : { rank: text('rank') }),
    slots: isScored
      ? firstSlots(score, figure('matchScore', `${own}-${theirs}`), ...place, kills)
      : firstSlots(...place, kills, score),
  }
}

function placement({ text, number, count }: Facts): WinCard | undefined {
  // 1 gives the crown and `#1`, 7 the medal and `#7`; 0 gives no result.
  const place = number('placement')
  if (place === undefined || place < 1) return undefined
  return {
    chip: { icon: place === 1 ? 'tabler-crown' : 'tabler-medal', text: `#${place}` },
    characterName: text('characterName'),
    slots: firstSlots(words('mode', text('gameMode')), figure('kills', count('kills'))),
  }
}

function rankUp({ text }: Facts): WinCard | undefined {
  if (!text('rankAfter')) return undefined
  return {
    chip: { icon: 'tabler-trending-up', labelKey: 'rankReached' },
    slots: firstSlots(words('previousRank', text('rankBefore'))),
  }
}

function boss({ values, text, count }: Facts): WinCard | undefined {
  if (values['result'] !== 'VICTORY') return undefined
  return {
    chip: { icon: 'tabler-skull', labelKey: 'defeated' },
    characterName: text('characterName'),
    slots: firstSlots(
      words('boss', text('bossName') ?? text('questName')),
      words('difficulty', text('difficulty')),
      figure('attempts', count('attempts')),
    ),
  }
}

function extraction({ values, text, count }: Facts): WinCard | undefined {
  // Only the boolean counts; the string `'true'` doesn't.
  if (values['survived'] !== true) return undefined
  return {
    chip: { icon: 'tabler-door-exit', labelKey: 'extracted' },
    slots: firstSlots(words('mode', text('gameMode')), figure('kills', count('kills'))),
  }
}

function multikill({ text, number }: Facts): WinCard | undefined {
  const label = text('multikillLabel')
  if (!label) return undefined
  return {
    chip: { icon: 'tabler-flame', text: label },
    characterName: text('characterName'),
    slots: firstSlots(figure('count', number('multikillCount'))),
  }
}

function progression({ text, number }: Facts): WinCard | undefined {
  const milestone = text('milestoneName')
  if (!milestone) return undefined
  return {
    chip: { icon: 'tabler-star', text: milestone },
    characterName: text('characterName'),
    slots: firstSlots(figure('level', number('level'))),
  }
}

function goal({ text, number }: Facts): WinCard | undefined {
  // Read with `number`, not `count`, so a score below zero, as in `-1 – 0`, is still shown.
  const [own, theirs] = [number('teamScore'), number('opponentScore')]
  if (own === undefined || theirs === undefined) return undefined
  return {
    chip: { icon: 'tabler-ball-football', text: `${own} – ${theirs}` },
    slots: firstSlots(words('scorer', text('scorer'))),
  }
}

/**
 * A new category needs an entry here, under the exact name in `eventCategory`.
 */
const kinds: Readonly<Record<string, (facts: Facts) => WinCard | undefined>> = {
  MATCH_RESULT: matchResult,
  BR_PLACEMENT: placement,
  RANK_UP: rankUp,
  BOSS_KILL: boss,
  EXTRACTION_SURVIVAL: extraction,
  MULTIKILL: multikill,
  PROGRESSION: progression,
  GOAL: goal,
}

/** An event without its necessary facts becomes a plain highlight, without result and figures. */
export function toWinCard(event: Pick<GameEvent, 'eventCategory' | 'meta'> | null | undefined): WinCard {
  const facts = readFacts(event?.meta)
  return (facts && event && kinds[event.eventCategory]?.(facts)) || HIGHLIGHT
}
