import type { StartedQuote } from '../../../shared/service/renders.ts'
import type { RenderJobRequest } from '../../../shared/style-packs/render-request.ts'

type RequestedOverlay = RenderJobRequest['overlays'][number]

export interface RenderJob {
  jobId: string
  ownerId: string
  clipBasename: string
  overlayIndex: number
  startSec: number
  status: 'QUEUED' | 'SUCCEEDED' | 'FAILED'
  /** What must be drawn. Removed when it is done. */
  overlay?: Pick<RequestedOverlay, 'elements' | 'frame'> | undefined
  /** The file's name is made from its content, so that the same video is only made once. */
  film: string
  createdAt: string
}

/** A render that an assistant has ordered for some of a player's clips. There is no template until it starts. */
export interface RenderQuote extends Partial<StartedQuote> {
  quoteId: string
  ownerId: string
  status: 'ASKED' | 'STARTED' | 'ADOPTED'
  clips: StartedQuote['clips']
}
