import { HOTKEY_ACTIONS, type CapturedKeys, type HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import type { KeyHook } from '../../platform/key-hook.ts'
import { createRestartBudget } from '../../platform/sidecar-process.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import {
  checkKeyboardHotkey,
  checkMouseHotkey,
  displacedKeys,
  isBindableButton,
  isEnterKey,
  isModifierKey,
  isSameBinding,
  loadKeyBindings,
  modifiersOf,
  storedKeysOf,
  withoutGameKeys,
  type KeyBinding,
  type StoredKeys,
} from './key-bindings.ts'
import type { RecordingSlot } from './recording-slot.ts'

/** The press that starts a recording in the settings may arrive up to this much later. It must not be recorded itself. */
const OWN_PRESS_MS = 500

interface KeySettings {
  read(): StoredKeys
  write(patch: StoredKeys): Promise<void>
}

/** The hotkeys on keyboard and mouse, heard whichever window has the keyboard. */
export interface KeyHotkeys {
  /** False when this machine cannot listen to its keys. */
  start(): Promise<boolean>
  stop(): void
  isActive(): boolean
  bindingOf(action: HotkeyAction): KeyBinding
  /** Changes a hotkey, unless the key isn't allowed or another hotkey has it. */
  bind(action: HotkeyAction, binding: KeyBinding): Promise<void>
  /** Waits for the next press of a key or button and judges it; no hotkey changes by that alone. */
  record(action: HotkeyAction, onRecorded: (press: CapturedKeys) => void, onTimeout: () => void): void
  /** In a game, hotkeys also count while Shift, Ctrl or Alt is held. Other programs may mean something else by that. */
  setGameInView(isInView: boolean): void
}

export function createKeyHotkeys({
  hook,
  settings,
  slot,
  texts,
  fire,
  onActiveChange,
}: {
  hook: KeyHook
  settings: KeySettings
  slot: RecordingSlot
  texts: () => Pick<SystemTexts, 'hotkeys'>
  fire: (action: HotkeyAction, input: 'keyboard' | 'mouse') => void
  /** Called when `isActive` has changed. */
  onActiveChange: () => void
}): KeyHotkeys {
  const stored = settings.read()
  let bindings = loadKeyBindings(stored)
  const displaced = displacedKeys(stored, bindings)
  if (Object.keys(displaced).length > 0)
    settings.write(displaced).catch((error) => console.warn('[hotkey] could not keep the keys that were free', error))
  let recorded: ((press: KeyBinding) => void) | undefined
  let recordedSinceMs = -Infinity
  let active = false
  let wanted = false
  let isGameInView = false
  let startedAt = 0
  let restart: NodeJS.Timeout | undefined
  const budget = createRestartBudget()

  function judge(action: HotkeyAction, { mouseButton, ...keys }: KeyBinding) {
    const others = HOTKEY_ACTIONS.filter((each) => each !== action).map((each) => bindings[each])
    const { hotkeys } = texts()
    return mouseButton === undefined
      ? checkKeyboardHotkey(hotkeys, keys, others)
      : checkMouseHotkey(hotkeys, { ...keys, mouseButton }, others)
  }

  const actionOf = (press: KeyBinding) => HOTKEY_ACTIONS.find((each) => isSameBinding(bindings[each], press))

  function take(press: KeyBinding, input: 'keyboard' | 'mouse') {
    if (slot.isRecording('keys')) {
      const answer = recorded
      slot.end()
      answer?.(press)
      return
    }
    const action = actionOf(press) ?? (isGameInView ? actionOf(withoutGameKeys(press)) : undefined)
    if (action) fire(action, input)
  }

  hook.on('keydown', (press) => {
    const mayHaveBegunIt = isEnterKey(press.keycode) && performance.now() - recordedSinceMs < OWN_PRESS_MS
    if (slot.isRecording('keys') && (isModifierKey(press.keycode) || mayHaveBegunIt)) return
    take({ keycode: press.keycode, modifiers: modifiersOf(press) }, 'keyboard')
  })
  hook.on('mousedown', (press) => {
    if (isBindableButton(press.button))
      take({ keycode: 0, modifiers: modifiersOf(press), mouseButton: press.button }, 'mouse')
  })
  hook.on('lost', () => {
    setActive(false)
    startLater('the key hook ended')
  })

  function setActive(next: boolean) {
    if (next === active) return
    active = next
    onActiveChange()
  }

  function startLater(reason: string) {
    const delay = budget.next(performance.now() - startedAt)
    if (delay === undefined) return console.warn(`[hotkey] ${reason}; capture hotkeys are off`)
    console.warn(`[hotkey] ${reason}; starting it again in ${delay} ms`)
    restart = setTimeout(() => void start(), delay)
    restart.unref()
  }

  const followMouse = () =>
    hook.hearMouse(
      slot.isRecording('keys') || HOTKEY_ACTIONS.some((action) => bindings[action].mouseButton !== undefined),
    )
  followMouse()

  async function start() {
    wanted = true
    if (active) return true
    clearTimeout(restart)
    startedAt = performance.now()
    setActive((await hook.start()) && wanted)
    if (!active && wanted) startLater('the key hook did not start') // at a login it may be too slow
    return active
  }

  return {
    start,
    stop() {
      wanted = false
      active = false
      clearTimeout(restart)
      hook.stop()
    },
    isActive: () => active,
    bindingOf: (action) => ({ ...bindings[action] }),
    async bind(action, binding) {
      if (!judge(action, binding).ok) return
      const keycode = binding.mouseButton === undefined ? binding.keycode : bindings[action].keycode
      await settings.write(storedKeysOf(action, { ...binding, keycode }))
      bindings = loadKeyBindings(settings.read()) // a full disk keeps the old one
      followMouse()
    },
    record(action, onRecorded, onTimeout) {
      const onEnd = () => {
        recorded = undefined
        followMouse()
      }
      slot.begin({ kind: 'keys', onTimeout, onEnd })
      followMouse()
      recorded = (press) => onRecorded(judge(action, press))
      recordedSinceMs = performance.now()
    },
    setGameInView(isInView) {
      isGameInView = isInView
    },
  }
}
