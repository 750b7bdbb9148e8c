/*
 * Turns stored JSON of unknown shape into typed records, keeping damage as local as it can. Small
 * schemas at the top give unreadable fields a fallback and drop unreadable list entries; the
 * larger ones for segments, moments and whole records are built from them. The index itself is
 * checked first, then each record on its own, and a record without moments gets them from the
 * caller's lookup.
 */
import { z } from 'zod'
import {
  MARKER_SYNC_STATES,
  SOCIAL_CATEGORIES,
  type FoundRecording,
  type VodMoment,
  type VodRecord,
} from '../../../shared/records/vod.ts'
import { cameraTrack, cutPlan, optionalText, pin, twitchMarker } from './vod-checks.ts'

export interface StoredVods {
  version: 1
  /** Epoch milliseconds up to which the streaming program's folder has been looked through. */
  lastScanMs: number | null
  /** Files that the player does not want to be offered again. */
  dismissedRecordings: readonly string[]
  offeredRecordings: readonly FoundRecording[]
  vods: Readonly<Record<string, VodRecord>>
}

/** Keeps the entries that can be read. */
const listOf = <T>(entry: z.ZodType<T>) =>
  z
    .array(z.unknown())
    .catch([])
    .transform((list) => list.flatMap((each) => entry.safeParse(each).data ?? []))
/**
 * An unreadable value counts as absent, so it cannot fail the object around it.
 */
const optional = <T>(schema: z.ZodType<T>) => schema.optional().catch(undefined)

const time = z.number().nullable().catch(null)
const flag = z.boolean().catch(false)
const onlyTrue = optional(z.literal(true))
/**
 * A negative number falls back too: -5 becomes 0.
 */
const count = z.number().min(0).catch(0)
const texts = listOf(z.string())

/**
 * Loose objects keep fields that are not named here, so they survive being read and written again.
 * `path` and `t0Ms` have no fallback: a segment without them is dropped from its list.
 */
const segment = z.looseObject({
  path: z.string().min(1),
  t0Ms: z.number(),
  endedMs: time,
  container: z.enum(['mp4', 'mkv', 'other']).catch('other'),
  sizeBytes: count,
  durationSec: optional(z.number().min(0)),
  originalPath: optionalText,
  lastPictureMs: optional(z.number()),
  pauses: optional(listOf(z.object({ fromMs: z.number(), untilMs: z.number() }))),
})
/**
 * Any string passes as a category, but an unknown source drops the moment.
 */
const moment = z.looseObject({
  externalId: z.string(),
  atMs: z.number(),
  offsetMs: z.number(),
  category: z.string(),
  source: z.enum(['gep', 'twitch-marker', 'hotkey']),
  label: optionalText,
  owGameId: optionalText,
  context: optional(z.record(z.string(), z.union([z.string(), z.number(), z.boolean()]))),
})
/**
 * Unlike the loose objects, this one strips fields it does not name, and a category outside the
 * list drops the entry.
 */
const socialMoment = z.object({
  id: z.string(),
  offsetMs: z.number(),
  durationMs: z.number(),
  category: z.enum(SOCIAL_CATEGORIES),
  score: z.number(),
})
/**
 * An `id` or `sessionClientId` that is missing or empty fails the whole record. A state that
 * cannot be read becomes 'failed'.
 */
const vod = z.looseObject({
  id: z.string().min(1),
  sessionClientId: z.string().min(1),
  serverSessionId: optionalText,
  state: z.enum(['recording', 'processing', 'ready', 'failed']).catch('failed'),
  error: optionalText,
  streamStartedMs: time,
  streamEndedMs: time,
  interrupted: flag,
  segments: listOf(segment),
  moments: listOf(moment).optional(),
  pins: optional(listOf(pin)),
  momentLabels: optional(z.record(z.string(), z.string())),
  cuts: optional(cutPlan),
  markerCount: count,
  markerSyncStatus: optional(z.enum(MARKER_SYNC_STATES)),
  twitchMarkers: optional(listOf(twitchMarker)),
  gameNames: texts,
  games: optional(listOf(z.object({ offsetMs: z.number(), name: z.string() }))),
  facecam: optional(cameraTrack),
  posterPath: optionalText,
  createdAt: z.string().catch(''),
  importedAt: optionalText,
  accountKey: optionalText,
  momentsUploaded: flag,
  socialScan: optional(
    z.looseObject({
      state: z.enum(['queued', 'scanning', 'done', 'failed']),
      progress: optional(z.number()),
      error: optionalText,
      laughterChecked: optional(z.boolean()),
      segments: optional(texts),
    }),
  ),
  socialMoments: optional(listOf(socialMoment)),
  socialUploaded: optional(z.boolean()),
  platform: optional(z.literal('twitch')),
  twitchVideoId: optionalText,
  twitchMutedSec: optional(z.number()),
  twitchImport: optional(
    z.looseObject({
      state: z.enum(['waiting', 'downloading', 'failed']),
      attempts: count,
      progress: optional(z.number()),
      reason: optional(z.enum(['not-linked', 'no-archive', 'gone', 'forbidden', 'failed'])),
      outputPath: optionalText,
    }),
  ),
  twitchImportDismissed: onlyTrue,
})

const found = z.object({ path: z.string(), sizeBytes: z.number(), createdMs: z.number(), modifiedMs: z.number() })
/**
 * The records stay unknown here, so that a broken one cannot take the others with it through the
 * fallback to an empty object.
 */
const index = z.object({
  lastScanMs: time,
  dismissedRecordings: texts,
  offeredRecordings: listOf(found),
  vods: z.record(z.string(), z.unknown()).catch({}),
})

/**
 * Does not throw on a value that is no array: the result is then an empty list.
 */
export const parseMoments = (stored: unknown) => listOf(moment).parse(stored) as VodMoment[]

/**
 * Throws when this is no index at all. A record keeps what can be read of it. Its moments may lie elsewhere: an earlier
 * version doesn't find them there, and writes an empty list.
 */
export function parseVodIndex(stored: unknown, momentsOf: (id: string) => VodMoment[]): StoredVods {
  const { vods, ...rest } = index.parse(stored)
  const records = Object.values(vods).flatMap((each) => {
    const { data } = vod.safeParse(each)
    // Moments in the record itself win. With two of them there `momentsOf` is not asked; with an
    // empty or missing list it is.
    return data ? [{ ...data, moments: data.moments?.length ? data.moments : momentsOf(data.id) } as VodRecord] : []
  })
  // The key comes from the record's own id, not from the key it was stored under; of two records
  // with the same id the later one stays.
  return { version: 1, ...rest, vods: Object.fromEntries(records.map((record) => [record.id, record])) }
}
