import { shallowReactive } from 'vue'
import type {
  CaptionsEdit,
  CaptionsStatus,
  CaptionsView,
  TranscribedAudio,
  TranscriptionProblem,
} from '../../../shared/bridge/captions.ts'
import type { CaptionStyle } from '../../../shared/captions/caption-style.ts'
import type { ManifestCaption } from '../../../shared/records/clip-manifest.ts'

export type StudioPhase =
  | 'loading'
  | 'unavailable'
  | 'ready'
  | 'transcribing'
  | 'applied'
  | 'cancelled'
  | 'no-speech'
  | 'failed'

export type StudioFailure =
  | TranscriptionProblem
  | Extract<CaptionsEdit, { ok: false }>['reason']
  /** The edit couldn't be stored. */
  | 'unsaved'
  /** The clip has no free time for another caption. */
  | 'no-room'

/**
 * The studio's state for one clip. Each clip that is opened gets a new one, so that late answers for an earlier clip
 * can't change the present one.
 */
export interface ClipState {
  readonly clipId: string
  phase: StudioPhase
  captions: CaptionsView | undefined
  /** Changes to the style that haven't been stored yet. */
  styleChanges: readonly CaptionStyle[]
  status: CaptionsStatus | undefined
  /** The progress of a transcription, from 0 to 1. */
  progress: number
  failure: StudioFailure | undefined
  selectedIndex: number | undefined
  audio: TranscribedAudio
  /** The running transcription was started on this page, which gets its result. */
  isAwaited: boolean
}

export const newClipState = (clipId: string): ClipState =>
  shallowReactive({
    clipId,
    phase: 'loading',
    captions: undefined,
    styleChanges: [],
    status: undefined,
    progress: 0,
    failure: undefined,
    selectedIndex: undefined,
    audio: 'everything',
    isAwaited: false,
  })

/** Whether all captions were written by the player, and none was recognised in the clip. */
export const areTyped = (cues: readonly ManifestCaption[]): boolean =>
  cues.every(({ edited, words }) => edited && !words)

export const cuesOf = (clip: ClipState) => clip.captions?.cues ?? []

/** Applies changes to a style. A preset alone replaces everything that was chosen before. */
export function changedStyle(style: CaptionStyle, changes: CaptionStyle): CaptionStyle {
  if (changes.preset !== undefined && Object.keys(changes).length === 1) return changes
  const isAligned = changes.align !== undefined || changes.position !== undefined
  return { ...style, ...changes, ...(isAligned && { offsetXPercent: 0, offsetYPercent: 0 }) }
}

/** The style as the player has chosen it, stored or not. The next change, such as a larger size, is based on it. */
export const styleOf = ({ captions, styleChanges }: ClipState): CaptionStyle =>
  styleChanges.reduce(changedStyle, captions?.style ?? {})

/** The phase of a clip while no work is running. */
export const restingPhase = (clip: ClipState): StudioPhase => (cuesOf(clip).length > 0 ? 'applied' : 'ready')
