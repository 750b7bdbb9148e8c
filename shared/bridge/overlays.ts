import type { MomentCategory } from '../moments.ts'
import type { Refused } from '../refused.ts'
import type { ClipBox, PackFormat } from '../style-packs/pack.ts'
import type { PlannedOverlay, Skipped } from '../style-packs/planning.ts'
import { event, request } from './define.ts'

/** Templates laid over clips: planned and put together here, while the service renders what moves. */

export interface StyleRequest {
  clipId: string
  packId: string
  /** The player's name, for texts that show it. */
  handle?: string
  /** What the player wrote for this clip, by element. */
  perVideoText?: Readonly<Record<string, string>>
}

interface PlayedSound {
  soundId: string
  name: string
  startSec: number
  playedSec: number
  triggerIndex: number
  category?: MomentCategory
}

/** What a template will do to a clip. */
export interface StylePlan {
  ok: true
  durationSec: number
  /** As they are drawn, so that a preview shows the very same. */
  overlays: PlannedOverlay[]
  format: PackFormat
  /** Where in the frame the clip lies, when the template says so. */
  clipBox?: ClipBox
  sounds: PlayedSound[]
  soundsReachable: boolean
  skipped: Skipped[]
  captions: boolean
  facecam: boolean
  /** The template shows the camera, but the clip has no recording of it. */
  facecamMissing: boolean
  missingImages: number
  missingImagesReachable: boolean
}

export type StyleProblem = 'no-clip' | 'no-pack' | 'no-overlays' | 'not-signed-in'
export type SoundsSkipped = 'offline' | 'download-failed'

export type StyleApply =
  | {
      ok: true
      enqueued: number
      /** Jobs whose film was there already. */
      alreadyRendered: string[]
      expected: number
      skipped: Skipped[]
      sounds: number
      soundsSkipped?: SoundsSkipped
    }
  | Refused<StyleProblem | 'enqueue-failed' | 'superseded'>

/** How far the films of a clip's template have come. */
export interface ApplyStatus {
  staged: number
  /** Null when no template is being laid over the clip. */
  expected: number | null
  /** Films that will never come. */
  lost: number
  packId: string | null
  startedAt: number | null
  renderSec: number | null
  captions?: true
  facecam?: true
  sounds?: true
}

export type CaptionsSkipped = 'no-speech' | 'no-mic' | 'failed'
export type CompositeProblem =
  | 'no-clip'
  | 'ffmpeg-missing'
  | 'no-overlays'
  | 'no-speech'
  | 'no-mic'
  | 'captions-failed'
  | 'disk-full'
  | 'render-failed'
  | 'not-signed-in'
  /** The clip was cut or replaced since the template was planned. */
  | 'clip-changed'
export type StyleComposite =
  | { ok: true; output: string; clipId?: string; captionsSkipped?: CaptionsSkipped }
  | Refused<CompositeProblem>

/** A film that the service has finished. */
export interface FinishedOverlay {
  jobId: string
  clipBasename: string
  startSec: number
  overlayIndex: number
}
export type OverlayCollect =
  | { ok: true; file: string }
  | Refused<
      'no-token' | 'not-this-apply' | 'job-unreadable' | 'not-ready' | 'download-failed' | 'too-large' | 'not-signed-in'
    >

/** Templates that an assistant wants to lay over clips in the player's name. */
export interface AssistantQuote {
  quoteId: string
  /** Of the clips' copies on the service. */
  clipIds: readonly string[]
  packId?: string
  handle?: string
}
export interface AdoptedClip {
  clipId: string
  clipName: string
  status: ApplyStatus
}

export const overlays = {
  planStylePack: request<(style: StyleRequest) => StylePlan | Refused<StyleProblem>>('overlays:plan'),
  applyStylePack: request<(style: StyleRequest) => StyleApply>('overlays:apply'),
  collect: request<(overlay: FinishedOverlay) => OverlayCollect>('overlays:collect'),
  staged: request<(clipId: string) => number>('overlays:staged'),
  applyStatus: request<(clipId: string) => ApplyStatus>('overlays:status'),
  /** Asks the service first, and fetches what is finished. */
  settleApply: request<(clipId: string) => ApplyStatus>('overlays:settle'),
  composite: request<(clipId: string) => StyleComposite>('overlays:composite'),
  discard: request<(clipId: string) => boolean>('overlays:discard'),
  /** Clips that a template is being laid over; a page that was loaded anew goes on with them. */
  unfinished: request<() => AdoptedClip[]>('overlays:unfinished'),
  /** Tells the player, unless the window is in front. */
  announce: request<(notice: { clipId: string; title: string; body: string }) => boolean>('overlays:announce'),
  /** Brings the clip of the notice. */
  onAnnounceClicked: event<string>('overlays:announce-clicked'),
  assistantQuote: request<(quote: AssistantQuote) => boolean>('overlays:assistant-quote'),
  assistantAdopt: request<(quoteId: string) => AdoptedClip[]>('overlays:assistant-adopt'),
  assistantCatchUp: request<() => AdoptedClip[]>('overlays:assistant-catch-up'),
}
