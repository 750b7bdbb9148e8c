import type { AudioDevice, AudioSource } from '../game-platform.ts'
import type { HeardSound } from './even-sound.ts'

/** What can be recorded: microphones, and what an output plays. */
export interface SoundDevices {
  inputs: readonly AudioDevice[]
  outputs: readonly AudioDevice[]
}

export interface SoundStream {
  /** What was heard since the last call. Throws when the device has gone. */
  read(): HeardSound[]
  close(): void
}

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
