import { z } from 'zod'
import { normalizeFacecamLayout, type FacecamLayout } from '../../../shared/facecam-layout.ts'
import { parseJson } from '../../../shared/parse-json.ts'
import type { TrimSection } from '../../../shared/records/library.ts'
import { isAudibleDelta } from '../sound/mic-remix.ts'

/** A clip as it was before the camera was drawn over it. */
export interface CameraFreeTake {
  file: string
  /** The stretch of the take that the clip shows. */
  window?: TrimSection | undefined
  /** The clip is muted. */
  audioStripped?: boolean | undefined
  /** How the camera was drawn. */
  layout?: FacecamLayout | undefined
  micGainDelta?: number | undefined
}

const cleanTake = z.object({
  window: z
    .object({ startSec: z.number().min(0), endSec: z.number() })
    .refine(({ startSec, endSec }) => endSec > startSec)
    .optional()
    .catch(undefined),
  audioStripped: z.literal(true).optional().catch(undefined),
  cameraLayout: z
    .unknown()
    .optional()
    .transform((layout) => (layout === undefined || layout === null ? undefined : normalizeFacecamLayout(layout))),
  takeDurationSec: z.number().gt(0).optional().catch(undefined),
  micGainDelta: z.number().refine(isAudibleDelta).optional().catch(undefined),
})

/** What goes to the service with a take, so that another machine can use it. */
export type CleanTakeDetails = Partial<z.infer<typeof cleanTake>>

export function cleanTakeDetails(take: CameraFreeTake, muted: boolean, takeDurationSec?: number): string {
  const { window, layout: cameraLayout, micGainDelta } = take
  return JSON.stringify(
    cleanTake.parse({ window, audioStripped: muted || undefined, cameraLayout, takeDurationSec, micGainDelta }),
  )
}

/** Reads what came back from the service; whatever is not valid is left out. */
export function parseCleanTakeDetails(text: string): CleanTakeDetails {
  return cleanTake.catch({ cameraLayout: undefined }).parse(parseJson(text))
}
