/*
 * Chooses the moment of a clip that its post will present and turns it into a category and a JSON
 * text for the service. The moments are ranked first, and the best one with an entry in the
 * category table wins. Its context is then reduced to the facts that suit its category, with
 * values of the wrong type left undefined.
 */
import { defined } from '../../../shared/defined.ts'
import { rankMoments, type MomentCategory } from '../../../shared/moments.ts'
import type { ClipManifest, ManifestMoment } from '../../../shared/records/clip-manifest.ts'

/** What a post says about the moment that its clip shows. */
export interface GameEvent {
  eventCategory: string
  /** JSON. */
  gameEventMeta: string
}

const MAX_TEXT = 120

type Stat = string | number | boolean | undefined

/**
 * Null characters and outer spaces are removed, so ' Ascent\0 ' becomes 'Ascent'. A text with
 * nothing left, or a number, gives undefined.
 */
const textOf = (value: Stat) =>
  typeof value === 'string' ? value.replaceAll('\0', '').trim().slice(0, MAX_TEXT) || undefined : undefined
const numberOf = (value: Stat) => (typeof value === 'number' ? value : undefined)
/**
 * Looks for undefined only, so a score of 13 to 0 is whole.
 */
const isWhole = (stats: Record<string, Stat>) => !Object.values(stats).includes(undefined)

/** The facts that the post's card can show, as far as the game told them. */
export function readMatchStats({ category, context = {} }: Pick<ManifestMoment, 'category' | 'context'>): object {
  // Makes a reader for one type of value; the reader takes keys of the context and returns them
  // with their checked values.
  const pick =
    <T extends Stat>(read: (value: Stat) => T) =>
    (...keys: string[]): Record<string, T> =>
      Object.fromEntries(keys.map((key) => [key, read(context[key])]))
  const [texts, numbers] = [pick(textOf), pick(numberOf)]

  switch (category) {
    case 'match_win': {
      // A win shows both scores or neither: 13 without the opponent's score is left out. In the
      // same way, the plain rank steps in unless both ends of the climb are known.
      const score = numbers('teamScore', 'opponentScore')
      const climb = texts('rankBefore', 'rankAfter')
      return defined({
        result: 'VICTORY',
        ...numbers('kills', 'deaths', 'assists', 'score'),
        ...(isWhole(score) && score),
        ...texts('characterName', 'mapName', 'gameMode'),
        ...(isWhole(climb) ? climb : texts('rank')),
      })
    }
    case 'boss':
      return defined({ result: 'VICTORY', ...texts('bossName', 'questName', 'difficulty', 'characterName') })
    case 'extraction':
      return defined({ survived: true, ...numbers('kills'), ...texts('gameMode') })
    case 'multikill':
    case 'ace': {
      // The default also applies to a label that is blank or not a text, since both are read as
      // undefined.
      const { multikillLabel = category === 'ace' ? 'Ace' : 'Multikill' } = texts('multikillLabel')
      return defined({ multikillLabel, ...numbers('multikillCount'), ...texts('characterName') })
    }
    case 'goal':
      // Unlike for a win, one side's score is kept without the other.
      return defined({ ...numbers('teamScore', 'opponentScore'), ...texts('scorer') })
    default:
      return {}
  }
}

/**
 * Also decides which moments can be posted at all: a category without an entry, such as clutch, is
 * passed over.
 */
const eventCategories: Readonly<Partial<Record<MomentCategory, string>>> = {
  match_win: 'MATCH_RESULT',
  boss: 'BOSS_KILL',
  extraction: 'EXTRACTION_SURVIVAL',
  multikill: 'MULTIKILL',
  ace: 'MULTIKILL',
  goal: 'GOAL',
}

/** The best of the clip's moments that a post can show. */
export function gameEventOf(manifest: ClipManifest | undefined): GameEvent | undefined {
  const moment = rankMoments(manifest?.moments ?? []).find(({ category }) => eventCategories[category])
  const eventCategory = moment && eventCategories[moment.category]
  if (!eventCategory) return undefined
  return { eventCategory, gameEventMeta: JSON.stringify(readMatchStats(moment)) }
}
