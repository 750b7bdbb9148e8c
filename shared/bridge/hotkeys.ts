import type { PadBinding } from '../pad-binding.ts'
import { event, request } from './define.ts'

export type HotkeyAction = 'capture' | 'clip' | 'quickSnip'

export interface Hotkey {
  keycode: number
  modifiers: number
  mouseButton?: number
  /** What the player reads, such as "Ctrl + F7". */
  name: string
  /** Whether keys and mouse are being listened to at all. */
  active: boolean
}

export type PadFamily = 'xbox' | 'playstation' | 'nintendo'

export interface ConnectedPad {
  id: number
  name: string
  family: PadFamily
}

export interface PadHotkey {
  binding: PadBinding | null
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

export interface CapturedKeys {
  keycode?: number
  mouseButton?: number
  modifiers: number
  name: string
}

export const hotkeys = {
  getCaptureHotkey: request<() => Hotkey>('hotkey:get'),
  setCaptureHotkey: request<(keycode: number, modifiers: number) => Hotkey>('hotkey:set', 2),
  getClipHotkey: request<() => Hotkey>('hotkey:get-clip'),
  setClipHotkey: request<(keycode: number, modifiers: number) => Hotkey>('hotkey:set-clip', 2),
  getQuickSnipHotkey: request<() => Hotkey>('hotkey:get-quick-snip'),
  setQuickSnipHotkey: request<(keycode: number, modifiers: number) => Hotkey>('hotkey:set-quick-snip', 2),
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
  onPadCaptured: event<PadBinding>('hotkey:pad-captured'),
  onPadsChanged: event<PadsChange>('pads:changed'),
}
