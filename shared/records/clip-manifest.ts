import type { CaptionStyle } from '../captions/caption-style.ts'
import type { MomentCategory, MomentContext } from '../moments.ts'

/** What a clip's own file of facts holds: how it was captured, its tracks, its moments and its captions. */
export interface ClipManifest {
  manifestVersion: 2
  clipBasename: string
  session?: { id: string; startedAt: string }
  match?: { startedAt: string; id?: string }
  game?: { name?: string; owGameId?: string }
  capture: ManifestCapture
  tracks: ManifestTracks
  moments: ManifestMoment[]
  captions: ManifestCaption[]
  captionStyle?: CaptionStyle
  /** The captions are part of the picture. */
  captionsBurnedIn?: true
  facecamBurnedIn?: true
}

export interface ManifestCapture {
  /** ISO time; empty when unknown. */
  capturedAt: string
  durationSec: number
  origin: 'auto' | 'manual'
  /** The length that was asked for. */
  clipLengthSec?: number
  /** Made up afterwards for a clip that came without a manifest. */
  seeded?: true
}

export interface ManifestTracks {
  /** The stream that holds the microphone alone. */
  micStreamIndex?: number
  /** How loud the microphone is in the mix; absent at 1. */
  micMixGain?: number
  micSidecarWav?: string
  /** The microphone is part of the mix and cannot be taken out. */
  voiceInMix?: true
  facecam?: FacecamTrack
}

/** A recording of the camera beside the clip. */
export interface FacecamTrack {
  file: string
  /** When in the clip it begins. */
  offsetSec: number
  /** Where in its own file it begins. */
  inSec?: number
  /** Cut out of the clip's own picture. */
  fromFrame?: true
}

export type MomentSource = 'gep-event' | 'gep-info' | 'audio-energy' | 'manual' | 'twitch-marker'

export interface ManifestMoment {
  atSec: number
  category: MomentCategory
  source: MomentSource
  /** How much of the clip belongs to it. */
  handles?: { preSec: number; postSec: number }
  rank?: number
  score?: number
  context?: MomentContext
  label?: string
}

export interface CaptionWord {
  startSec: number
  endSec: number
  text: string
}

export interface ManifestCaption extends CaptionWord {
  edited?: boolean
  words?: CaptionWord[]
}
