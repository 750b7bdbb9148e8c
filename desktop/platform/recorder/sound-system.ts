import type { AudioDevice, AudioSource } from '../game-platform.ts'
import type { HeardSound, SoundFormat } from './even-sound.ts'

/** What can be recorded: microphones, and what an output plays. */
export interface SoundDevices {
  inputs: readonly AudioDevice[]
  outputs: readonly AudioDevice[]
}

export interface SoundStream {
  readonly format: SoundFormat
  /** What was heard since the last call. Throws when the device has gone. */
  read(): HeardSound[]
  close(): void
}

/** Stands for whichever microphone the player has set in the system, also when that changes in the middle of a game. */
export const USUAL_MICROPHONE = 'usual-microphone'

/** How the sounds of a system are heard. */
export interface SoundSystem {
  /** There are none without a sound server. */
  listDevices(): Promise<SoundDevices>
  /** The device that a source stands for now; undefined while there is none. */
  deviceOf(source: AudioSource): string | undefined
  openStream(source: AudioSource, device: string): SoundStream
}

export async function findSoundSystem(): Promise<SoundSystem> {
  const side = process.platform === 'win32' ? import('./sound-system.windows.ts') : import('./sound-system.linux.ts')
  return (await side).soundSystem
}
