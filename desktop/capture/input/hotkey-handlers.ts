/*
 * Connects the settings screen's calls with the keyboard, mouse and controller hotkeys. Input is
 * checked before it is bound, and a setter answers with the binding that is in force afterwards,
 * so a refused change shows as the old value. Recording gives its result later, as an event over
 * the bridge: either what was pressed or a timeout.
 */
import type { Handlers } from '../../../shared/bridge/define.ts'
import { HOTKEY_ACTIONS, hotkeys as channels, type Hotkey, type HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import type { BridgeHost } from '../../runtime/runtime.ts'
import type { Hotkeys } from './hotkeys.ts'
import { isBindableButton, isKeycode, isModifiers, nameOfKeys } from './key-bindings.ts'

const isAction = (value: unknown): value is HotkeyAction => HOTKEY_ACTIONS.some((action) => action === value)

/** Lets the settings screen read, record and change the hotkeys. */
export function createHotkeyHandlers({
  hotkeys,
  bridge,
}: {
  hotkeys: Hotkeys
  bridge: Pick<BridgeHost, 'send'>
}): Handlers<typeof channels> {
  const { keys, pads } = hotkeys
  const sendTimeout = () => bridge.send(channels.onHotkeyCaptureTimeout, undefined)

  // Reads the binding afresh at each call, so after a `bind` it shows what was really kept.
  function describe(action: HotkeyAction): Hotkey {
    const binding = keys.bindingOf(action)
    return { ...binding, name: nameOfKeys(binding), active: keys.isActive() }
  }

  // Input that fails the checks raises no error; the screen just gets the present hotkey back.
  const setKey = (action: HotkeyAction) => async (keycode: unknown, modifiers: unknown) => {
    if (isKeycode(keycode) && isModifiers(modifiers)) await keys.bind(action, { keycode, modifiers })
    return describe(action)
  }

  return {
    getCaptureHotkey: () => describe('capture'),
    setCaptureHotkey: setKey('capture'),
    getClipHotkey: () => describe('clip'),
    setClipHotkey: setKey('clip'),
    getQuickSnipHotkey: () => describe('quickSnip'),
    setQuickSnipHotkey: setKey('quickSnip'),
    async setMouseHotkey(action, mouseButton, modifiers) {
      if (!isAction(action)) return null
      // A mouse hotkey has keycode 0, and the button takes the key's place.
      if (isBindableButton(mouseButton) && isModifiers(modifiers))
        await keys.bind(action, { keycode: 0, mouseButton, modifiers })
      return describe(action)
    },
    beginHotkeyCapture(action) {
      // An unknown action still records, as if for `capture`; `beginPadCapture` ignores one
      // instead.
      const wanted = isAction(action) ? action : 'capture'
      keys.record(wanted, (press) => bridge.send(channels.onHotkeyCaptured, press), sendTimeout)
    },
    cancelHotkeyCapture: () => hotkeys.cancelRecording(),

    getPadBinding: (action) => (isAction(action) ? pads.stateOf(action) : null),
    async setPadBinding(action, binding) {
      if (!isAction(action)) return null
      // The screen's null is turned into undefined before it is passed on.
      await pads.bind(action, binding ?? undefined)
      return pads.stateOf(action)
    },
    beginPadCapture(action) {
      if (isAction(action)) pads.record(action, (chord) => bridge.send(channels.onPadCaptured, chord), sendTimeout)
    },
    cancelPadCapture: () => hotkeys.cancelPadRecording(),
  }
}
