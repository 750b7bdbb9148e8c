import type { PackFormat } from '../style-packs/pack.ts'
import type { RenderJobAnswer, RenderJobRequest } from '../style-packs/render-request.ts'

/** The films that the service draws for clips in templates. */

/** What a template would ask for on the clips that an assistant named. Only the player's computer knows them. */
interface QuotePlan {
  readonly pack: { readonly id: string; readonly name: string; readonly format: PackFormat } | null
  /** All that the player has, for an assistant that has yet to choose. */
  readonly packs: readonly { readonly id: string; readonly name: string }[]
  readonly clips: readonly {
    readonly clipId: string
    readonly request?: RenderJobRequest
    /** Why there is none. */
    readonly unavailable?: string
    /** How many moments and rules the template makes nothing of. */
    readonly skipped: number
  }[]
}

/** What the service has begun for an assistant. */
export interface StartedQuote {
  readonly packId: string
  readonly format: PackFormat
  readonly clips: readonly {
    readonly clipBasename: string
    readonly overlays: readonly { readonly startSec: number; readonly durationSec: number }[]
    readonly jobIds: readonly string[]
    readonly alreadyRendered: readonly string[]
    readonly sounds: readonly {
      readonly url: string
      readonly startSec: number
      readonly playedSec: number
      readonly gain: number
    }[]
  }[]
}

export interface RenderCalls {
  'POST /api/render-jobs': { body: RenderJobRequest; answer: RenderJobAnswer }
  'GET /api/jobs/:jobId': {
    answer: {
      readonly status: 'QUEUED' | 'SUCCEEDED' | 'FAILED'
      /** Where the film is and until when, as JSON. */
      readonly result?: string | null
    }
  }
  /** The ids of orders that were begun while none of the player's computers listened. */
  'GET /api/render-quotes/unadopted': { answer: readonly string[] }
  'GET /api/render-quotes/:quoteId': { answer: StartedQuote }
  'POST /api/render-quotes/:quoteId/plan': { body: QuotePlan }
  'POST /api/render-quotes/:quoteId/adopted': { body: Record<string, never> }
}
