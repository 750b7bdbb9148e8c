import { HOTKEY_ACTIONS, type CapturedKeys, type HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import { defined } from '../../../shared/defined.ts'
import { keyNames } from '../../platform/input/key-names.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'

/** A key or a mouse button, with the modifiers that are held along with it. */
export interface KeyBinding {
  keycode: number
  /** Ctrl 1, Alt 2, Shift 4, Win 8. */
  modifiers: number
  /** With one, the key does not count. */
  mouseButton?: number
}
export type KeyBindings = Record<HotkeyAction, KeyBinding>

const WIN = 8
const MODIFIERS = [
  ['Ctrl', 1],
  ['Alt', 2],
  ['Shift', 4],
  ['Win', WIN],
] as const
const ALL_MODIFIERS = 15
const MOST_KEYCODES = 65_535
const MODIFIER_KEYS: ReadonlySet<string> = new Set(
  ['Shift', 'Ctrl', 'Control', 'Alt', 'Meta'].flatMap((key) => [key, `${key}Right`]),
)
const RESERVED_KEYS: ReadonlySet<string> = new Set(['Escape', 'Enter', 'Space', 'Tab', 'Backspace', 'Delete'])
const BINDABLE_BUTTONS: ReadonlySet<unknown> = new Set([3, 4, 5])
const CLICKS: Readonly<Record<number, string>> = { 1: 'Left click', 2: 'Right click', 3: 'Middle click' }

const [F6, F7, F9, F10, F11, F12] = [64, 65, 67, 68, 87, 88]
const usual: Readonly<Record<HotkeyAction, number>> = { capture: F6, clip: F7, quickSnip: F9 }

const keyName = (keycode: number) => keyNames.get(keycode) ?? `Key #${keycode}`
const buttonName = (button: number) => CLICKS[button] ?? `Mouse ${button}`

export const isModifierKey = (keycode: number) => MODIFIER_KEYS.has(keyName(keycode))
/** Enter presses the button that has the focus as soon as it is down; Space only when it is let go. */
export const isEnterKey = (keycode: number) => keyName(keycode).endsWith('Enter')
export const isBindableButton = (button: unknown): button is number => BINDABLE_BUTTONS.has(button)
export const isModifiers = (value: unknown): value is number => isWithin(value, 0, ALL_MODIFIERS)
export const isKeycode = (value: unknown): value is number => isWithin(value, 1, MOST_KEYCODES)
const isWithin = (value: unknown, least: number, most: number) =>
  Number.isInteger(value) && Number(value) >= least && Number(value) <= most

export function modifiersOf(press: { ctrlKey: boolean; altKey: boolean; shiftKey: boolean; metaKey: boolean }) {
  const held = [press.ctrlKey, press.altKey, press.shiftKey, press.metaKey]
  return MODIFIERS.reduce((sum, [, bit], index) => sum + (held[index] ? bit : 0), 0)
}

/** What the player reads, such as "Ctrl+Shift+F8". */
export function nameOfKeys({ keycode, modifiers, mouseButton }: KeyBinding): string {
  const held = MODIFIERS.filter(([, bit]) => modifiers & bit).map(([name]) => name)
  return [...held, mouseButton === undefined ? keyName(keycode) : buttonName(mouseButton)].join('+')
}

export function isSameBinding(one: KeyBinding, other: KeyBinding): boolean {
  if (one.modifiers !== other.modifiers) return false
  if (one.mouseButton !== undefined || other.mouseButton !== undefined) return one.mouseButton === other.mouseButton
  return one.keycode === other.keycode
}

/** The same press without the keys that players hold to run, crouch or walk. */
export const withoutGameKeys = (press: KeyBinding): KeyBinding => ({ ...press, modifiers: press.modifiers & WIN })

type Texts = SystemTexts['hotkeys']
const warn = (text: string, key: string) => text.replace('{key}', () => key)

/** Whether a key may become a hotkey beside the others, and what the player should know about it. */
export function checkKeyboardHotkey(
  texts: Texts,
  { keycode, modifiers }: KeyBinding,
  others: readonly KeyBinding[],
): CapturedKeys {
  const key = keyName(keycode)
  const name = nameOfKeys({ keycode, modifiers })
  const answer = (ok: boolean, warning?: string) => ({ keycode, modifiers, name, ok, ...defined({ warning }) })

  if (others.some((other) => isSameBinding({ keycode, modifiers }, other)))
    return answer(false, warn(texts.taken, name))
  if (RESERVED_KEYS.has(key) || MODIFIER_KEYS.has(key)) return answer(false, warn(texts.reserved, key))
  if (modifiers) return answer(true)
  const functionKey = Number(/^F(\d+)$/.exec(key)?.[1])
  if (functionKey >= 6) return answer(true)
  return answer(true, warn(functionKey ? texts.unusual : texts.common, name))
}

export function checkMouseHotkey(
  texts: Texts,
  { modifiers, mouseButton }: Pick<KeyBinding, 'modifiers'> & { mouseButton: number },
  others: readonly KeyBinding[],
): CapturedKeys {
  const binding = { keycode: 0, modifiers, mouseButton }
  const name = nameOfKeys(binding)
  const answer = (ok: boolean, warning?: string) => ({ ...binding, name, ok, ...defined({ warning }) })

  if (!isBindableButton(mouseButton)) return answer(false, warn(texts.click, name))
  if (others.some((other) => isSameBinding(binding, other))) return answer(false, warn(texts.taken, name))
  return modifiers ? answer(true) : answer(true, warn(texts.button, name))
}

type KeyField = 'Keycode' | 'Modifiers' | 'MouseButton'
/** The bindings as the settings store them; undefined means the usual key. */
export type StoredKeys = { readonly [Name in `${HotkeyAction}${KeyField}`]?: number | undefined }

export const storedKeysOf = (action: HotkeyAction, { keycode, modifiers, mouseButton }: KeyBinding): StoredKeys => ({
  [`${action}Keycode`]: keycode,
  [`${action}Modifiers`]: modifiers,
  [`${action}MouseButton`]: mouseButton,
})

function readStored(stored: StoredKeys, action: HotkeyAction): KeyBinding | undefined {
  const storedModifiers = stored[`${action}Modifiers`]
  const modifiers = isModifiers(storedModifiers) ? storedModifiers : 0
  const keycode = stored[`${action}Keycode`]
  const mouseButton = stored[`${action}MouseButton`]
  if (isBindableButton(mouseButton))
    return { keycode: isKeycode(keycode) ? keycode : usual[action], modifiers, mouseButton }
  return isKeycode(keycode) ? { keycode, modifiers } : undefined
}

/** Reads the three hotkeys. If two have the same key, one of them gets a free one. */
export function loadKeyBindings(stored: StoredKeys): KeyBindings {
  const taken: KeyBinding[] = []
  const isFree = (binding: KeyBinding) => !taken.some((other) => isSameBinding(binding, other))
  const choices: Readonly<Record<HotkeyAction, readonly number[]>> = {
    capture: [F6],
    clip: [F7, F6],
    quickSnip: [F9, F10, F11, F12],
  }
  for (const action of HOTKEY_ACTIONS) {
    const fallbacks = choices[action].map((keycode) => ({ keycode, modifiers: 0 }))
    const own = readStored(stored, action)
    taken.push([...(own ? [own] : []), ...fallbacks].find(isFree) ?? { keycode: usual[action], modifiers: 0 })
  }
  const [capture, clip, quickSnip] = taken as [KeyBinding, KeyBinding, KeyBinding]
  return { capture, clip, quickSnip }
}

/** The keys that were replaced that way, to be stored. Otherwise they might change again together with another key. */
export function displacedKeys(stored: StoredKeys, bindings: KeyBindings): StoredKeys {
  const displaced = HOTKEY_ACTIONS.filter((action) => {
    const wanted = readStored(stored, action) ?? { keycode: usual[action], modifiers: 0 }
    return !isSameBinding(wanted, bindings[action])
  })
  return Object.assign({}, ...displaced.map((action) => storedKeysOf(action, bindings[action])))
}
