import { z } from 'zod'
import { isValidRegion } from '../../../shared/camera-geometry.ts'
import { clampText } from '../../../shared/moments.ts'
import { MAX_CUT_POINTS, type RegionSpan } from '../../../shared/records/vod.ts'

/** What a recording may hold, whether it comes from the page or from the index file. */

export const optionalText = z.string().min(1).optional().catch(undefined)
const atLeastZero = z.number().min(0)

/** Each number is greater than the one before. */
const isRising = (numbers: readonly number[]) => numbers.every((value, index) => value > (numbers[index - 1] ?? -1))

export const cutPlan = z
  .object({ points: z.array(z.number()).max(MAX_CUT_POINTS), removed: z.array(z.boolean()) })
  .refine(({ points, removed }) => removed.length === points.length + 1 && isRising(points))

/** Null where no camera is to be seen. */
export const cameraRegion = z
  .unknown()
  .refine((region) => region === null || isValidRegion(region))
  .transform((region) => {
    if (!isValidRegion(region)) return null
    const { x, y, w, h } = region
    return { x, y, w, h }
  })

export const cameraTrack = z
  .array(z.object({ offsetMs: z.number(), region: cameraRegion }))
  .max(5000)
  .refine((track: readonly RegionSpan[]) => isRising(track.map(({ offsetMs }) => offsetMs)))

export const itemId = z.string().min(1).max(200)
export const pin = z.object({ id: itemId, offsetSec: atLeastZero, label: optionalText })

export const twitchMarker = z.object({
  id: itemId.optional().catch(undefined),
  offsetSec: atLeastZero,
  label: z
    .string()
    .refine((text) => text.trim() !== '')
    .transform((text) => clampText(text, 200))
    .optional()
    .catch(undefined),
})
