import { shallowReactive } from 'vue'
import type {
  CaptionsEdit,
  CaptionsStatus,
  CaptionsView,
  TranscribedAudio,
  TranscriptionProblem,
} from '../../../shared/bridge/captions.ts'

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
  /** The edit never reached the machine. */
  | 'unsaved'
  /** The clip has no free time for another caption. */
  | 'no-room'

/**
 * What the studio knows of one clip. Each clip that is opened gets a state of its own: an answer that comes after the page
 * went on lands where nobody looks any more.
 */
export interface ClipState {
  readonly clipId: string
  phase: StudioPhase
  captions: CaptionsView | undefined
  status: CaptionsStatus | undefined
  /** Of the transcription, from 0 to 1. */
  progress: number
  failure: StudioFailure | undefined
  selectedIndex: number | undefined
  audio: TranscribedAudio
  /** The transcription that runs was asked for here and will answer here. */
  isAwaited: boolean
}

export const newClipState = (clipId: string): ClipState =>
  shallowReactive({
    clipId,
    phase: 'loading',
    captions: undefined,
    status: undefined,
    progress: 0,
    failure: undefined,
    selectedIndex: undefined,
    audio: 'everything',
    isAwaited: false,
  })

export const cuesOf = (clip: ClipState) => clip.captions?.cues ?? []

/** The phase of a clip with which nothing is going on. */
export const restingPhase = (clip: ClipState): StudioPhase => (cuesOf(clip).length > 0 ? 'applied' : 'ready')
