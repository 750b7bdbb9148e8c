import type { Writable } from 'node:stream'
import type { AudioDevice, AudioSource } from '../game-platform.ts'
import type { ToolFeatures } from './tool-features.ts'

/** What can be recorded: microphones, and what each output plays. */
export interface SoundDevices {
  inputs: readonly AudioDevice[]
  outputs: readonly AudioDevice[]
}

/** How the sounds of a system come to the media tool. */
export interface SoundSystem {
  /** There are none without a sound server. */
  listDevices(): Promise<SoundDevices>
  canHear(tool: ToolFeatures): boolean
  /** The tool's arguments that open a source as one of several; its times are those of the wall clock. */
  inputOf(source: AudioSource, place: number, fromMs: number): string[]
  /** Gives the tool what it does not fetch by itself, a pipe for each source. Answers how to end that. */
  feed?(pipes: readonly Writable[], sources: readonly AudioSource[], fromMs: number): () => void
}

export async function findSoundSystem(): Promise<SoundSystem> {
  const side = process.platform === 'win32' ? import('./sound-system.windows.ts') : import('./sound-system.linux.ts')
  return (await side).soundSystem
}
