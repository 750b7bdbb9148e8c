/*
 * Builds the earned achievements that sample players start with, from a compact text for each
 * player. Dates are counted back from the given time, so the samples keep the same age whenever
 * they are made. One player is written out separately, with dates in hours.
 */
import { idOf } from '../people/samples.ts'
import type { EarnedAchievement } from './records.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS

/**
 * The achievements that players show on their profiles, in this order. After a "|" follow those that they have but
 * don't show.
 */
const samples: Readonly<Record<string, string>> = {
  okto_9: 'CLIPS_500 SOCIAL_100 ASSIMILATION PRO_DESIGNER RENDER_50 | CERTIFIED_CLIPPER CLIPS_100 FIRST_STYLED_RENDER',
  Brandt: 'CLIPS_100 PRO_DESIGNER CERTIFIED_CLIPPER | TAKE_A_TOUR',
  Tamsin: 'SOCIAL_100 FIVE_FRIENDS FIRST_STYLED_RENDER PRO_DESIGNER | SNIPPY',
  juno_exe: 'PRO_DESIGNER SNIPS_100 FIND_YOUR_STYLE | SNIPPY TAKE_A_TOUR',
  halvard: 'SNIPS_500 PRO_DESIGNER FIVE_FRIENDS | SNIPS_100 SNIPPY',
  pipsqueak: '| PRO_DESIGNER TAKE_A_TOUR',
  IlseVanDoorn: 'RENDER_50 VOD_EXPORT CLIPS_100 PRO_DESIGNER | FIRST_STYLED_RENDER CERTIFIED_CLIPPER',
  Käthe: '| PRO_DESIGNER SNIPPY',
  'rook-and-rye': '| PRO_DESIGNER',
  Kestrel: '| PRO_DESIGNER',
  Yukimi_雪見: 'CLIPS_500 ASSIMILATION PRO_DESIGNER | CLIPS_100 CERTIFIED_CLIPPER',
}

/**
 * Takes the time first, so that the result can be handed to `flatMap` as it is.
 */
const ofPlayer = (now: number) =>
  function ([name, list]: [string, string]): EarnedAchievement[] {
    // A text that starts with "|" gives an empty first part, so nothing is shown.
    const [shown = '', others = ''] = list.split('|').map((codes) => codes.trim())
    // Splitting an empty text gives one empty code, which the filter drops.
    const places = shown.split(' ').filter(Boolean)
    // The index runs on across shown and other codes, so each is 23 days older than the one
    // before: 9, 32, 55 days. Codes after the "|" get no place at all.
    return [...places, ...others.split(' ').filter(Boolean)].map((code, index) => ({
      userId: idOf(name),
      code,
      earnedAt: new Date(now - (9 + index * 23) * DAY_MS).toISOString(),
      ...(places.includes(code) && { place: places.indexOf(code) }),
    }))
  }

/**
 * These four are 28, 328, 628 and 928 hours old, and all have a place.
 */
export const sampleAchievements = (now: number): EarnedAchievement[] => [
  ...['FRIEND_OF_A_FRIEND', 'FIVE_FRIENDS', 'SOCIAL_100', 'VOD_EXPORT'].map((code, place) => ({
    userId: idOf('mirelle'),
    code,
    earnedAt: new Date(now - (28 + place * 300) * HOUR_MS).toISOString(),
    place,
  })),
  ...Object.entries(samples).flatMap(ofPlayer(now)),
]
