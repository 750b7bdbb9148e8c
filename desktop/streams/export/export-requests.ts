/*
 * Schemas that check what the page sends before the export handlers use it. Unusable entries of
 * the moment lists are dropped one by one, whereas a wrong clip id, target or cut fails the
 * request.
 */
import { z } from 'zod'
import {
  CLIP_EXPORT_TARGETS,
  EXPORT_MOMENT_SOURCES,
  HANDOFF_TARGETS,
  type ExportSourceMoment,
} from '../../../shared/bridge/exports.ts'
import { defined } from '../../../shared/defined.ts'

/** What the page asks of exports. */

const MAX_MOMENTS = 5000
const boundedText = z.string().min(1).max(200)

/** Of a longer list, those that can be used; the others are passed over. */
const listOf = <Entry extends z.ZodType>(entry: Entry) =>
  z.array(z.unknown()).transform((list) =>
    list.flatMap((each) => {
      const { success, data } = entry.safeParse(each)
      return success ? [data] : []
    }),
  )

const momentChoice = z.union([
  z.enum(['all', 'gep', 'twitch']),
  z.object({ ids: listOf(z.string().max(200)).transform((ids) => ids.slice(0, MAX_MOMENTS)) }),
])

const sourceMoment = z
  .object({
    id: boundedText,
    offsetSec: z.number(),
    category: boundedText,
    source: z.enum(EXPORT_MOMENT_SOURCES),
    label: boundedText.optional().catch(undefined),
  })
  .transform((moment): ExportSourceMoment => defined(moment))

/**
 * The cut to 5000 comes before the entries are checked, so unusable ones use up places too.
 * Anything that is not a list counts as none.
 */
const extraMoments = z
  .array(z.unknown())
  .transform((moments) => moments.slice(0, MAX_MOMENTS))
  .pipe(listOf(sourceMoment))
  .catch([])

export const clipsRequest = z.object({
  clipId: boundedText,
  target: z.enum(CLIP_EXPORT_TARGETS),
  moments: momentChoice,
  extraMoments,
  cuts: z.array(z.object({ startSec: z.number(), endSec: z.number() })).default([]),
})

/**
 * Any launch value other than false becomes undefined, which the handler takes as a wish to start
 * the editor.
 */
export const handoffRequest = clipsRequest.extend({
  target: z.enum(HANDOFF_TARGETS),
  launch: z.literal(false).optional().catch(undefined),
})

export const sessionRequest = z.object({ clipId: z.string() }).catch({ clipId: '' })
