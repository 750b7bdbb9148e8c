/*
 * Gathers the moments of a recording from its own record, the player's pins, the social scan and
 * the service, and turns them into one list ordered by seconds in the recording. `mergeMoments`
 * brings each source into the shape of `StreamMoment`, lets the recording's own entries win over
 * the service's, sorts, thins out goals, and puts the player's names on last. The other functions
 * work on that result: they pick the moments of a span, compute the clip around a time, and choose
 * colours and names. Nothing here keeps state or changes its input.
 */
import { defined } from '../../../../shared/defined.ts'
import type { VodMoment, VodRecord } from '../../../../shared/records/vod.ts'
import type { ServerMoment } from '../../../../shared/service/streams.ts'
import { wallMsToVodOffsetStrict } from '../../../../shared/vod-timeline.ts'
import type { Span } from '../timeline/span.ts'

/** The moments of a stream from all sources, with their times in the recording. */

export const LANES = ['gep', 'twitch-marker', 'hotkey', 'social'] as const
type MomentSource = (typeof LANES)[number]

export interface StreamMoment {
  id: string
  offsetSec: number
  source: MomentSource
  category: string
  label?: string
  /** Added by the player, who can remove it. */
  isPin?: true
  /** Only for moments of laughter and talk. */
  durationSec?: number
}

/**
 * With this lead and tail, a moment at 100 s gives a clip from 88 to 106 s. One at 5 s gives 0 to
 * 11 s, because the start can't go below zero.
 */
const CLIP_LEAD_SEC = 12
const CLIP_TAIL_SEC = 6
/** Games may report a goal again within this time. */
const REPEATED_GOAL_SEC = 3

const SERVER_SOURCES: Readonly<Record<string, MomentSource>> = {
  GEP: 'gep',
  TWITCH_MARKER: 'twitch-marker',
  HOTKEY: 'hotkey',
  SOCIAL: 'social',
}

const fromRecord = ({ externalId: id, offsetMs, source, category, label }: VodMoment): StreamMoment =>
  defined({ id, offsetSec: offsetMs / 1000, source, category, label })

/** The service counts from the start of the stream. A moment that wasn't recorded is left out. */
function fromServer(vod: VodRecord, { externalId: id, offsetMs, source, kind, label }: ServerMoment): StreamMoment[] {
  // An unknown stream start becomes NaN, which makes the whole sum NaN. A default of 0 would
  // instead look like a real time.
  const placeMs = wallMsToVodOffsetStrict(vod.segments, (vod.streamStartedMs ?? NaN) + offsetMs)
  if (placeMs === undefined) return []
  // A source that isn't in the table lands in the `gep` lane, so its goals also go through the
  // filter for repeated goals.
  const lane = SERVER_SOURCES[source] ?? 'gep'
  return [defined({ id, offsetSec: placeMs / 1000, source: lane, category: kind, label: label ?? undefined })]
}

const byTime = (moments: readonly StreamMoment[]) => moments.toSorted((a, b) => a.offsetSec - b.offsetSec)

/**
 * Needs moments sorted by time. Each goal is compared with the last one kept, not the last one
 * dropped: of goals at 10, 12 and 14 s, the second goes and the third stays, being 4 s after the
 * first. A gap of exactly 3 s is kept.
 */
function withoutRepeatedGoals(moments: readonly StreamMoment[]): StreamMoment[] {
  let lastGoalSec = -Infinity
  return moments.filter(({ source, category, offsetSec }) => {
    if (source !== 'gep' || category !== 'goal') return true
    if (offsetSec - lastGoalSec < REPEATED_GOAL_SEC) return false
    lastGoalSec = offsetSec
    return true
  })
}

/** Sorted by time. Labels from the player replace the original ones. */
export function mergeMoments(vod: VodRecord, serverMoments: readonly ServerMoment[] = []): StreamMoment[] {
  const { moments, pins = [], socialMoments = [], socialScan, momentLabels = {} } = vod
  const own: StreamMoment[] = [
    ...moments.map(fromRecord),
    ...pins.map(({ id, offsetSec, label }): StreamMoment =>
      defined({ id, offsetSec, source: 'hotkey' as const, category: 'custom', label, isPin: true as const }),
    ),
    ...socialMoments.map(({ id, offsetMs, durationMs, category }): StreamMoment => ({
      id,
      offsetSec: offsetMs / 1000,
      source: 'social',
      category,
      durationSec: durationMs / 1000,
    })),
  ]
  // Keyed by id, so a service moment with an id that the recording already has is skipped. Once
  // `socialScan` is set, social moments of the service are skipped too, even if the scan found
  // none.
  const known = new Map(own.map((moment) => [moment.id, moment]))
  for (const moment of serverMoments.flatMap((each) => fromServer(vod, each)))
    if (!known.has(moment.id) && !(moment.source === 'social' && socialScan)) known.set(moment.id, moment)
  // Sorting has to come before the goal filter, which compares neighbours in time. `hasOwn` keeps
  // an id such as "constructor" from picking up an inherited property as its label.
  return withoutRepeatedGoals(byTime([...known.values()])).map((moment) =>
    Object.hasOwn(momentLabels, moment.id) ? defined({ ...moment, label: momentLabels[moment.id] }) : moment,
  )
}

/**
 * The start belongs to the range and the end doesn't, so a moment on the border of two adjoining
 * spans is counted once, in the later one.
 */
export const momentsInRange = (moments: readonly StreamMoment[], { startSec, endSec }: Span) =>
  byTime(moments.filter(({ offsetSec }) => offsetSec >= startSec && offsetSec < endSec))

/** The part of the recording that a clip of this moment contains. */
export const clipWindowAround = (atSec: number, durationSec: number): Span => ({
  startSec: Math.max(0, atSec - CLIP_LEAD_SEC),
  endSec: Math.min(durationSec, atSec + CLIP_TAIL_SEC),
})

const SCORE = 'var(--color-lime-400)'
const FEAT = 'var(--color-pink-400)'
const TRIUMPH = 'var(--color-orange-400)'
const CATEGORY_COLORS: Readonly<Record<string, string>> = {
  kill: 'var(--color-text)',
  multikill: FEAT,
  ace: FEAT,
  clutch: FEAT,
  goal: SCORE,
  save: SCORE,
  boss: 'var(--color-violet-400)',
  extraction: 'var(--color-blue-400)',
  revive: 'var(--color-blue-400)',
  round_win: TRIUMPH,
  match_win: TRIUMPH,
  match_point: TRIUMPH,
  laughter: SCORE,
  scream: FEAT,
  hype: TRIUMPH,
  chatter: 'var(--color-blue-400)',
}

/**
 * The source decides first: markers and hotkeys have one colour whatever their category. Unknown
 * categories of the other sources are muted.
 */
export function momentColor({ source, category }: Pick<StreamMoment, 'source' | 'category'>): string {
  if (source === 'twitch-marker') return 'var(--color-violet-400)'
  if (source === 'hotkey') return 'var(--color-accent)'
  return CATEGORY_COLORS[category] ?? 'var(--color-muted)'
}

type Translate = (key: string) => string

export function momentCategoryLabel({ source, category }: StreamMoment, t: Translate): string {
  const key = `pages.captures.vod.categories.${source === 'twitch-marker' ? 'marker' : category}`
  const text = t(key)
  // Relies on `t` returning the key itself when there is no translation. The category is then
  // shown as words, so "round_win" becomes "round win".
  return text === key ? category.replaceAll('_', ' ') : text
}

/**
 * An empty label counts as none, hence `||` and not `??`.
 */
export const momentLabel = (moment: StreamMoment, t: Translate) => moment.label || momentCategoryLabel(moment, t)
