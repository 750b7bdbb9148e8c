import type { PadBinding } from '../pad-binding.ts'
import { event, request } from './define.ts'

/** What a key, a mouse button or a controller can do during a game. */
export const HOTKEY_ACTIONS = ['capture', 'clip', 'quickSnip'] as const
export type HotkeyAction = (typeof HOTKEY_ACTIONS)[number]

export interface Hotkey {
  keycode: number
  modifiers: number
  mouseButton?: number
  /** What the player reads, such as "Ctrl+F7". */
  name: string
  /** Whether keys and mouse are being listened to at all. */
  active: boolean
}

/** A controller, as the program that reads it describes it. */
export interface ConnectedPad {
  instance: number
  name: string
  /** Such as "xbox360", "ps5", "switchpro"; "unknown" when nobody can tell. */
  padType: string
  connection: string
  hasMisc1: boolean
  hasTouchpad: boolean
  paddles: number
}

export interface PadHotkey {
  binding: PadBinding | null
  /** Empty without a binding; the buttons are called what the connected controller calls them. */
  name: string
  available: boolean
  pads: readonly ConnectedPad[]
}

export interface PadsChange {
  pads: readonly ConnectedPad[]
  available: boolean
  /** The display names of the three bindings, which follow the connected pad's family. */
  names: Record<HotkeyAction, string>
}

/** A pressed key or mouse button, and whether it may become the hotkey that it was pressed for. */
export interface CapturedKeys {
  /** 0 for a mouse button. */
  keycode: number
  modifiers: number
  mouseButton?: number
  name: string
  ok: boolean
  /** A sentence for the player; there may be one although the press is allowed. */
  warning?: string
}

export type PadWarning =
  | 'too-many-buttons'
  | 'already-bound'
  | 'overlaps-binding'
  | 'guide-reserved'
  | 'start-reserved'
  | 'needs-chord-or-hold'
  | 'game-sees-press'

export interface PadJudgement {
  binding: PadBinding
  name: string
  ok: boolean
  /** "game-sees-press" comes with an allowed binding, every other one with a refused one. */
  warning?: PadWarning
}

/** The buttons that were held together, judged as a press and as a hold. */
export interface CapturedPad {
  tap: PadJudgement
  hold: PadJudgement
  padType?: string
}

export const hotkeys = {
  getCaptureHotkey: request<() => Hotkey>('hotkey:get'),
  setCaptureHotkey: request<(keycode: number, modifiers: number) => Hotkey>('hotkey:set', 2),
  getClipHotkey: request<() => Hotkey>('hotkey:get-clip'),
  setClipHotkey: request<(keycode: number, modifiers: number) => Hotkey>('hotkey:set-clip', 2),
  getQuickSnipHotkey: request<() => Hotkey>('hotkey:get-quick-snip'),
  setQuickSnipHotkey: request<(keycode: number, modifiers: number) => Hotkey>('hotkey:set-quick-snip', 2),
  /** Keys and mouse are being listened to from now on, or no longer. */
  onHotkeysActiveChange: event('hotkey:active-change'),
  beginHotkeyCapture: request<(target: HotkeyAction) => void>('hotkey:begin-capture'),
  cancelHotkeyCapture: request<() => void>('hotkey:cancel-capture'),
  onHotkeyCaptured: event<CapturedKeys>('hotkey:captured'),
  /** Ends a capture of keys or of a pad that saw no input in time. */
  onHotkeyCaptureTimeout: event('hotkey:capture-timeout'),
  setMouseHotkey: request<(target: HotkeyAction, mouseButton: number, modifiers: number) => Hotkey | null>(
    'hotkey:set-mouse',
    3,
  ),
  getPadBinding: request<(target: HotkeyAction) => PadHotkey | null>('hotkey:get-pad'),
  setPadBinding: request<(target: HotkeyAction, binding: PadBinding | null) => PadHotkey | null>('hotkey:set-pad', 2),
  beginPadCapture: request<(target: HotkeyAction) => void>('hotkey:begin-pad-capture'),
  cancelPadCapture: request<() => void>('hotkey:cancel-pad-capture'),
  onPadCaptured: event<CapturedPad>('hotkey:pad-captured'),
  onPadsChanged: event<PadsChange>('pads:changed'),
}
