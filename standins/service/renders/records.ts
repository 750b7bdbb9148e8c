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
  /** What is to be drawn, until it is. */
  overlay?: Pick<RequestedOverlay, 'elements' | 'frame'> | undefined
  /** Named after what it shows, so that the same one is made only once. */
  film: string
  createdAt: string
}

/** What an assistant has ordered for some of a player's clips. Until it is begun, there is no template yet. */
export interface RenderQuote extends Partial<StartedQuote> {
  quoteId: string
  ownerId: string
  status: 'ASKED' | 'STARTED' | 'ADOPTED'
  clips: StartedQuote['clips']
}
