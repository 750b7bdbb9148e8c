import type { CaptionPreset, CaptionStyle } from '../captions/caption-style.ts'
import type { ResolvedCaptionStyle } from '../captions/resolved-style.ts'
import type { ManifestCaption } from '../records/clip-manifest.ts'
import type { Refused } from '../refused.ts'
import { event, request } from './define.ts'

export interface CaptionsStatus {
  /** Speech can be transcribed: this build has a tool for it, and a model for the player's language. */
  available: boolean
  enabled: boolean
  autoTranscribe: boolean
  modelInstalled: boolean
  /** Given while the model is still to be downloaded. */
  modelSizeBytes?: number
  transcribing: boolean
  /** Captions are being drawn into the clip, or into a copy of it. */
  burning: boolean
  /** The player's voice has a track of its own. */
  hasIsolatedMic: boolean
  cueCount: number
  editedCueCount: number
}

/** The captions of one clip, with the style that they are stored in and how that looks. */
export interface CaptionsView {
  clipBasename: string
  durationSec: number
  cues: ManifestCaption[]
  style: CaptionStyle
  resolvedStyle: ResolvedCaptionStyle
}

export type CueProblem =
  | { ok: false; reason: 'not-an-array' | 'too-many-cues' }
  | { ok: false; reason: 'bad-cue' | 'text-too-long'; index: number }

export type CaptionsEdit =
  | { ok: true; captions: CaptionsView }
  | Refused<'no-clip' | 'no-manifest' | 'transcribing' | 'not-saved'>
  | CueProblem

/** Whose words are heard: those of the microphone's own track, or of everybody. */
export type TranscribedAudio = 'everything' | 'isolated-mic'

export type TranscriptionProblem =
  | 'disabled'
  | 'no-clip'
  | 'already-running'
  | 'whisper-missing'
  | 'audio-extract-failed'
  | 'no-manifest'
  | 'no-isolated-mic'
  | 'model-unavailable'
  | 'cancelled'
  | 'transcribe-failed'
  /** The clip was cut or replaced meanwhile: nothing was stored. */
  | 'clip-changed'

export type Transcription = { ok: true; cues: ManifestCaption[] } | Refused<TranscriptionProblem>

export interface TranscriptionProgress {
  clipBasename: string
  phase: 'preparing' | 'downloading-model' | 'extracting-audio' | 'transcribing' | 'done'
  /** 0 to 1, where it can be told. */
  fraction?: number
}

export type CaptionBurnProblem =
  | 'no-clip'
  | 'already-running'
  | 'ffmpeg-missing'
  | 'no-manifest'
  | 'no-captions'
  | 'disk-full'
  | 'render-failed'
  | 'replace-failed'

export type CaptionBurn = { ok: true; output: string; replaced?: true } | Refused<CaptionBurnProblem>

export interface CaptionFontFace {
  family: string
  weight: number
  data: Uint8Array
  /** Set for a font that the player uploaded. */
  userFontId?: string
}

export interface UserFont {
  id: string
  familyName: string
  originalFilename: string
  sizeBytes: number
}

export type FontUploadProblem =
  | 'signed-out'
  | 'offline'
  | 'limit'
  | 'too-large'
  | 'not-a-font-file'
  | 'unreadable'
  | 'bad-name'
  | 'rate-limited'
  | 'failed'

export const captions = {
  getStatus: request<(clipId: string) => CaptionsStatus>('captions:get-status'),
  getPresets: request<() => { id: CaptionPreset; style: ResolvedCaptionStyle }[]>('captions:get-presets'),
  /** How loud the clip is over its length, as values from 0 to 1. */
  getWaveform: request<(clipId: string) => number[]>('captions:get-waveform'),
  getFontFaces: request<() => CaptionFontFace[]>('captions:get-font-faces'),
  listFonts: request<() => UserFont[]>('fonts:list'),
  addFont:
    request<
      (font: { bytes: Uint8Array; filename: string; licensed: boolean }) => { ok: true } | Refused<FontUploadProblem>
    >('fonts:add'),
  removeFont: request<(fontId: string) => boolean>('fonts:remove'),
  /** The language of the captions to come, as the client's locale; answers the one that counts now. */
  setLanguage: request<(locale: string) => string>('captions:set-language'),
  setEnabled: request<(on: boolean) => boolean>('captions:set-enabled'),
  getCaptions: request<(clipId: string) => CaptionsView | null>('manifest:get-captions'),
  updateCaptions:
    request<(edit: { clipId: string; cues: readonly ManifestCaption[] }) => CaptionsEdit>('manifest:update-captions'),
  updateStyle: request<(edit: { clipId: string; style: CaptionStyle }) => CaptionsEdit>(
    'manifest:update-caption-style',
  ),
  transcribe: request<(job: { clipId: string; audio: TranscribedAudio }) => Transcription>('manifest:transcribe'),
  /** Makes sure that the clip can hold captions. */
  prepareCaptions: request<(clipId: string) => boolean>('manifest:prepare-captions'),
  cancelTranscribe: request<(clipId: string) => boolean>('manifest:cancel-transcribe'),
  burn: request<(job: { clipId: string; replace: boolean }) => CaptionBurn>('captions:burn'),
  /**
   * Waits for captions that are being drawn into the clip; null when there are none. For a page that was reloaded
   * meanwhile.
   */
  awaitBurn: request<(clipId: string) => CaptionBurn | null>('captions:await-burn'),
  /** The clip as it was before captions were drawn into it, when that is kept. */
  getPreviewUrl: request<(clipId: string) => string | null>('captions:preview-url'),
  onTranscribeProgress: event<TranscriptionProgress>('captions:transcribe-progress'),
}
