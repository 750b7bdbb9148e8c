import type { PadButton } from '../../shared/pad-binding.ts'

/** What host and input reader say to each other, one JSON object a line. */
export interface Pad {
  instance: number
  name: string
  /** Such as "xbox360", "ps5", "switchpro"; "unknown" when the reader cannot tell. */
  padType: string
  connection: string
  hasMisc1: boolean
  hasTouchpad: boolean
  paddles: number
}

/** Buttons are reported only while the reader is active. */
export interface InputReaderRequest {
  cmd: 'set-active'
  active: boolean
}

export type InputReaderMessage =
  | { type: 'ready'; sdl: string }
  | ({ type: 'pad-added' } & Pad)
  | { type: 'pad-removed'; instance: number }
  | { type: 'button'; instance: number; button: PadButton; down: boolean }
  | { type: 'error'; message: string }
