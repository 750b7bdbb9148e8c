import type { LoudnessFrame } from './loudness.ts'
import type { SoundWindow } from './sound-scores.ts'

/** A file of a recording, by its place there. */
export interface SoundFile {
  path: string
  startMs: number
  durationSec: number
}

export interface HeardSound {
  frames: readonly LoudnessFrame[]
  windows: readonly SoundWindow[]
}

/** Analyses the sound of a file, on this machine or by the service. `onProgress` gets a share from 0 to 1. */
export type Hear = (file: SoundFile, signal: AbortSignal, onProgress: (share: number) => void) => Promise<HeardSound>

export const SAMPLE_RATE = 16_000

/** Thrown to interrupt work that must start over later. */
export class Postponed extends Error {
  override readonly name = 'Postponed'
  readonly awaits: 'silence' | 'models'

  constructor(message: string, awaits: Postponed['awaits']) {
    super(message)
    this.awaits = awaits
  }
}
export const streamStarted = () => new Postponed('a stream started', 'silence')
