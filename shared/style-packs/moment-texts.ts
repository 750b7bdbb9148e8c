/*
 * Works out the words that a text shows on one clip. A moment and the clip's names go into
 * `textTokenValues`, which looks up a value for every token; `fillTextTemplate` then puts those
 * values in place of the tokens. What is not known stays undefined on the way and makes the whole
 * text undefined.
 */
import { type MomentCategory, type MomentContext } from '../moments.ts'
import { hasStrayBrace, isTextToken, replaceTokens, type TextToken } from './pack.ts'

/** What a template writes on a clip when a moment fires it. */

export interface PackMoment {
  atSec: number
  category: MomentCategory
  label?: string
  context?: MomentContext
}

/** What texts may say about a clip. */
export interface ClipNames {
  handle?: string
  gameName?: string
  ugcName?: string
}

const MULTIKILL_WORDS = ['DOUBLE', 'TRIPLE', 'QUAD', 'PENTA']
const LABELS: Readonly<Partial<Record<MomentCategory, string>>> = {
  kill: 'ELIMINATED',
  ace: 'ACE',
  goal: 'GOAL',
  save: 'BIG SAVE',
  boss: 'BOSS DOWN',
  extraction: 'EXTRACTED',
  revive: 'REVIVED',
  round_win: 'ROUND WON',
  match_win: 'VICTORY',
  match_point: 'MATCH POINT',
  audio_peak: 'BIG MOMENT',
}

const KILL_COUNTS = ['killCount', 'multikillCount', 'count']

/**
 * The order of `names` decides, so `killCount` wins over `count`. Strings, NaN and infinities are
 * passed over as if they were not there.
 */
const firstNumber = (context: MomentContext | undefined, names: readonly string[]) =>
  names.map((name) => context?.[name]).find((value) => typeof value === 'number' && Number.isFinite(value)) as
    | number
    | undefined

export function momentLabel({ category, label, context }: PackMoment): string | undefined {
  if (label?.trim()) return label.trim()
  if (category === 'multikill') {
    // The words begin at two kills: 3 gives index 1 and "TRIPLE KILL". With 6 kills, or without a
    // count (index -2), no word is found and the general label remains.
    const word = MULTIKILL_WORDS[Math.round(firstNumber(context, KILL_COUNTS) ?? 0) - 2]
    return word ? `${word} KILL` : 'MULTIKILL'
  }
  if (category === 'clutch') {
    const opponents = firstNumber(context, ['clutchSize', 'opponents']) ?? 0
    return opponents >= 1 ? `1v${Math.round(opponents)}` : 'CLUTCH'
  }
  return LABELS[category]
}

export type TokenValues = { readonly [Token in TextToken]?: string | number | undefined }

export function textTokenValues({ handle, gameName, ugcName }: ClipNames, moment?: PackMoment): TokenValues {
  const game = moment?.context?.['game']
  return {
    label: moment && momentLabel(moment),
    count: firstNumber(moment?.context, [...KILL_COUNTS, 'score']),
    handle,
    game: gameName ?? (typeof game === 'string' ? game.trim() : undefined),
    ugc: ugcName,
  }
}

/** Nothing when a token has no value: half a sentence is worse than none. */
export function fillTextTemplate(template: string, values: TokenValues): string | undefined {
  if (hasStrayBrace(template)) return undefined
  let isWhole = true
  const text = replaceTokens(template, (name) => {
    const value = isTextToken(name) ? values[name] : undefined
    // Zero is a value and is drawn as "0"; only undefined and the empty text spoil the whole.
    if (value === undefined || value === '') isWhole = false
    return typeof value === 'number' ? String(Math.round(value)) : (value ?? '')
  })
  return isWhole ? text : undefined
}
