/*
 * Checks the values that the page sends for a recording and turns them into patches for the index.
 * A value that fails its check never reaches the index, and the edits of cuts, camera, pins and
 * labels then answer undefined. Patches that depend on the present record are functions, so they
 * are worked out from the record that the index hands over during the update. The library is
 * refreshed only where the number of pins or markers has changed.
 */
import { z } from 'zod'
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { vod } from '../../../shared/bridge/vod.ts'
import { defined } from '../../../shared/defined.ts'
import { clampText } from '../../../shared/moments.ts'
import {
  MARKER_SYNC_STATES,
  MAX_MOMENT_LABEL,
  MAX_VOD_PINS,
  type RegionSpan,
  type VodRecord,
} from '../../../shared/records/vod.ts'
import { cameraTrack, cutPlan, itemId, pin, twitchMarker } from './vod-checks.ts'
import type { VodIndex, VodPatch } from './vod-index.ts'

const MAX_LABELS = 2000
const MAX_TWITCH_MARKERS = 2000

/** The player's changes to a recording. Invalid values are refused as a whole. */
export type VodEdits = Pick<
  Handlers<typeof vod>,
  'setCuts' | 'setFacecam' | 'setPins' | 'setMomentLabel' | 'noteMarkers'
>

/**
 * Trimmed twice: first so that leading spaces don't use up the length, then because the cut may
 * leave a space at the end. Anything that isn't text, or is blank, becomes undefined.
 */
const cleanLabel = (label: unknown) =>
  (typeof label === 'string' && clampText(label.trim(), MAX_MOMENT_LABEL).trim()) || undefined

/**
 * A bad label only loses the label, but a bad id or time, or an id that occurs twice, refuses the
 * whole list.
 */
const pins = z
  .array(pin.extend({ label: z.unknown().optional().transform(cleanLabel) }).transform(defined))
  .max(MAX_VOD_PINS)
  .refine((list) => new Set(list.map((each) => each.id)).size === list.length)
  .transform((list) => list.toSorted((a, b) => a.offsetSec - b.offsetSec))
const twitchMarkers = z.array(twitchMarker.transform(defined)).max(MAX_TWITCH_MARKERS)
/**
 * An unknown status becomes undefined instead of failing, so the caller can fall back to the
 * stored one.
 */
const syncStatus = z.enum(MARKER_SYNC_STATES).optional().catch(undefined)

/** An empty record or list is not kept at all. */
const unlessEmpty = <T extends object>(kept: T) => (Object.keys(kept).length > 0 ? kept : undefined)

/** The labels without those of pins that are gone. */
function labelsWithout({ momentLabels = {}, pins: earlier = [] }: VodRecord, kept: readonly { id: string }[]) {
  const stays = new Set(kept.map(({ id }) => id))
  // Only ids that were pins before can be gone; labels of other moments stay. With pins a and b
  // before and b kept, just the label of a is dropped.
  const gone = new Set(earlier.map(({ id }) => id).filter((id) => !stays.has(id)))
  return unlessEmpty(Object.fromEntries(Object.entries(momentLabels).filter(([item]) => !gone.has(item))))
}

function labelled({ momentLabels = {} }: VodRecord, item: string, label: string | undefined): VodPatch | undefined {
  const { [item]: known, ...others } = momentLabels
  if (label === undefined) return { momentLabels: unlessEmpty(others) }
  // The limit holds back new labels only. One that exists can still be changed or removed when the
  // record is full.
  if (known === undefined && Object.keys(others).length >= MAX_LABELS) return undefined
  return { momentLabels: { ...others, [item]: label } }
}

export function createVodEdits({
  index,
  refreshLibrary,
}: {
  index: VodIndex
  /** The library shows the number of a recording's moments. */
  refreshLibrary: () => void
}): VodEdits {
  /** Stores a value after checking it. Null deletes the field; an invalid value changes nothing. */
  async function set<T>(vodId: string, schema: z.ZodType<T>, value: unknown, patchOf: (value?: T) => VodPatch) {
    // Null passes the check and becomes undefined in the patch, which clears the field.
    const checked = schema.nullable().safeParse(value)
    return checked.success ? index.update(vodId, patchOf(checked.data ?? undefined)) : undefined
  }

  return {
    setCuts: (vodId, cuts) => set(vodId, cutPlan, cuts, (plan) => ({ cuts: plan })),
    setFacecam: (vodId, track) => set<RegionSpan[]>(vodId, cameraTrack, track, (spans) => ({ facecam: spans })),
    async setPins(vodId, list) {
      // Null counts as an empty list, which removes the pins and their labels.
      const checked = pins.safeParse(list ?? [])
      if (!checked.success) return undefined
      let wasCount = 0
      // The earlier count is taken inside the update, as another edit may have changed the pins
      // since this one was called.
      const edited = await index.update(vodId, (now) => {
        wasCount = now.pins?.length ?? 0
        return { pins: unlessEmpty(checked.data), momentLabels: labelsWithout(now, checked.data) }
      })
      if (edited && checked.data.length !== wasCount) refreshLibrary()
      return edited
    },
    async setMomentLabel(vodId, item, label) {
      const checked = itemId.safeParse(item)
      return checked.success ? index.update(vodId, (now) => labelled(now, checked.data, cleanLabel(label))) : undefined
    },
    async noteMarkers(vodId, markers, status) {
      const checked = twitchMarkers.safeParse(markers)
      if (!checked.success) return
      let wasCount = 0
      const noted = await index.update(vodId, (now) => {
        wasCount = now.markerCount
        return {
          markerCount: checked.data.length,
          markerSyncStatus: syncStatus.parse(status) ?? now.markerSyncStatus,
          twitchMarkers: checked.data,
        }
      })
      // Nothing is noted for an unknown recording, and then there is nothing to refresh either.
      if (noted && noted.markerCount !== wasCount) refreshLibrary()
    },
  }
}
