import type { ConnectedPad } from '../../shared/bridge/hotkeys.ts'
import type { PadButton } from '../../shared/pad-binding.ts'

/* What host and input reader say to each other, one JSON object a line. */

/** Buttons are reported only while the reader is active. */
export interface InputReaderRequest {
  cmd: 'set-active'
  active: boolean
}

export type InputReaderMessage =
  | { type: 'ready'; sdl: string }
  | ({ type: 'pad-added' } & ConnectedPad)
  | { type: 'pad-removed'; instance: number }
  | { type: 'button'; instance: number; button: PadButton; down: boolean }
  | { type: 'error'; message: string }
