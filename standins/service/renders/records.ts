import type { PackFormat } from '../../../shared/style-packs/pack.ts'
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

/** What an assistant has ordered for some of a player's clips. */
export interface RenderQuote {
  quoteId: string
  ownerId: string
  status: 'ASKED' | 'STARTED' | 'ADOPTED'
  packId?: string
  format?: PackFormat
  clips: readonly {
    clipBasename: string
    overlays: readonly { startSec: number; durationSec: number }[]
    jobIds: readonly string[]
    alreadyRendered: readonly string[]
    sounds: readonly { url: string; startSec: number; playedSec: number; gain: number }[]
  }[]
}
