import { keyNames } from './key-names.ts'

/** What Windows calls a key by the letter on it, wherever that lies on the keyboard. */
type VirtualKey = number

const FIRST_NUMPAD_KEY = 0x60
const FIRST_FUNCTION_KEY = 0x70

const names: Readonly<Record<VirtualKey, string>> = {
  0x08: 'Backspace',
  0x09: 'Tab',
  0x0d: 'Enter',
  0x10: 'Shift',
  0x11: 'Ctrl',
  0x12: 'Alt',
  0x14: 'CapsLock',
  0x1b: 'Escape',
  0x20: 'Space',
  0x21: 'NumpadPageUp',
  0x22: 'NumpadPageDown',
  0x23: 'NumpadEnd',
  0x24: 'NumpadHome',
  0x25: 'NumpadArrowLeft',
  0x26: 'NumpadArrowUp',
  0x27: 'NumpadArrowRight',
  0x28: 'NumpadArrowDown',
  0x2c: 'PrintScreen',
  0x2d: 'NumpadInsert',
  0x2e: 'NumpadDelete',
  0x5b: 'Meta',
  0x5c: 'MetaRight',
  0x6a: 'NumpadMultiply',
  0x6b: 'NumpadAdd',
  0x6d: 'NumpadSubtract',
  0x6e: 'NumpadDecimal',
  0x6f: 'NumpadDivide',
  0x90: 'NumLock',
  0x91: 'ScrollLock',
  0xba: 'Semicolon',
  0xbb: 'Equal',
  0xbc: 'Comma',
  0xbd: 'Minus',
  0xbe: 'Period',
  0xbf: 'Slash',
  0xc0: 'Backquote',
  0xdb: 'BracketLeft',
  0xdc: 'Backslash',
  0xdd: 'BracketRight',
  0xde: 'Quote',
}

/** Keys that a player may have bound and that have no name here: Pause, the menu key, the one beside the left Shift. */
const nameless: Readonly<Record<VirtualKey, number>> = { 0x13: 3653, 0x5d: 3677, 0xe2: 3654 }

/** Keys that are there twice, and the second of each. */
const seconds: Readonly<Record<string, string>> = {
  Enter: 'NumpadEnter',
  Shift: 'ShiftRight',
  Ctrl: 'CtrlRight',
  Alt: 'AltRight',
}

const codes = new Map([...keyNames].map(([code, name]) => [name, code]))

function nameOf(key: VirtualKey): string | undefined {
  if ((key >= 0x30 && key <= 0x39) || (key >= 0x41 && key <= 0x5a)) return String.fromCharCode(key)
  if (key >= FIRST_NUMPAD_KEY && key < FIRST_NUMPAD_KEY + 10) return `Numpad${key - FIRST_NUMPAD_KEY}`
  if (key >= FIRST_FUNCTION_KEY && key < FIRST_FUNCTION_KEY + 24) return `F${key - FIRST_FUNCTION_KEY + 1}`
  return names[key]
}

/** The code under which bindings keep a key. Beside the number pad lie the second keys of its names. */
export function keycodeOf(key: VirtualKey, isSecond: boolean): number | undefined {
  const name = nameOf(key)
  if (name === undefined) return nameless[key]
  const second = isSecond ? codes.get(seconds[name] ?? name.replace(/^Numpad/, '')) : undefined
  return second ?? codes.get(name)
}
