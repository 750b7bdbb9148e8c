/*
 * Expands the clips of a session into stretches to cut, ranks them all together and names their
 * files. Each source becomes one plan per window around its moments, or a single plan for the
 * whole clip. Ranks and file stems come last, because they depend on the sorted order and on how
 * many plans there are.
 */
import { clampText, clipScore, rankMoments } from '../../../shared/moments.ts'
import type { PlannedMoment, SubclipPlan, SubclipSource } from './cut-subclips.ts'
import { exportMomentLabel, plainLetters } from './marker-names.ts'
import { momentWindows, type WindowMoment } from './moment-windows.ts'

export interface SessionSource extends SubclipSource {
  moments: readonly (PlannedMoment & WindowMoment)[]
}

/** Stretches that are hardly apart would show the same scene twice. */
const JOIN_GAP_SEC = 2
const MAX_SLUG_LENGTH = 40

/** Lower-case words for file names, in any script; long ones end at a whole word. */
function fileSlug(text: string): string {
  const slug = plainLetters(text)
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, '-')
    .replace(/^-|-$/g, '')
  if (slug.length <= MAX_SLUG_LENGTH) return slug
  // The search includes index 40, so a dash right after 40 characters still lets all of them stay.
  // A single longer word has no dash to end at and is clamped.
  const lastBreak = slug.lastIndexOf('-', MAX_SLUG_LENGTH)
  return lastBreak > 0 ? slug.slice(0, lastBreak) : clampText(slug, MAX_SLUG_LENGTH)
}

function subclipFileStem(rank: number, total: number, { headline, source }: Unranked) {
  // At least two digits, so that names sort by rank: 7 of 12 gives 07, and 7 of 120 gives 007.
  const number = String(rank).padStart(Math.max(2, String(total).length), '0')
  const kind = fileSlug(headline?.category ?? 'clip')
  const label = fileSlug((headline ? exportMomentLabel(headline) : source.title) ?? '')
  // A label that only repeats the kind is dropped, and so are empty slugs, which would leave
  // doubled underscores.
  return [number, kind, label === kind ? '' : label].filter(Boolean).join('_')
}

type Unranked = Omit<SubclipPlan, 'rank' | 'fileStem'> & { score: number }

function plansOf({ moments, ...source }: SessionSource): Unranked[] {
  const { durationSec } = source
  const windows = momentWindows(moments, { durationSec, joinGapSec: JOIN_GAP_SEC })
  if (windows.length === 0) return [{ source, startSec: 0, endSec: durationSec, whole: true, moments: [], score: 0 }]
  return windows.map(({ startSec, endSec, moments: inside }) => {
    const ranked = rankMoments(inside)
    const inOrder = ranked.toSorted((a, b) => a.atSec - b.atSec)
    return { source, startSec, endSec, moments: inOrder, headline: ranked[0], score: clipScore(inside) }
  })
}

const compareTexts = (a: string, b: string) => Number(a > b) - Number(a < b)

/** What to cut from the clips of a session, best first: the stretches around their moments, and clips without any. */
export function planSessionSubclips(sources: readonly SessionSource[]): SubclipPlan[] {
  // Equal scores go to the later capture, then to the later stretch, then by clip id.
  const plans = sources
    .flatMap(plansOf)
    .toSorted(
      (a, b) =>
        b.score - a.score ||
        compareTexts(b.source.capturedAt, a.source.capturedAt) ||
        b.startSec - a.startSec ||
        compareTexts(a.source.clipId, b.source.clipId),
    )
  return plans.map((plan, index) => {
    const rank = index + 1
    return { ...plan, rank, fileStem: subclipFileStem(rank, plans.length, plan) }
  })
}
