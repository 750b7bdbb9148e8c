/*
 * Joins the keyboard and mouse hotkeys with the controller hotkeys behind one object. Both halves
 * get the same settings and the same recording slot, and both report a press through one local
 * function that ends in onAction. What changes in either half is sent over the bridge. Starting
 * concerns only the keys, while stopping ends both halves and an open recording.
 */
import { hotkeys as channels, type HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import type { CaptureAction } from '../../../shared/bridge/shell.ts'
import type { KeyHook } from '../../platform/key-hook.ts'
import type { BridgeHost } from '../../runtime/runtime.ts'
import type { SystemTexts } from '../../texts/system-texts.ts'
import type { InputReader } from './input-reader.ts'
import { nameOfKeys, type StoredKeys } from './key-bindings.ts'
import { createKeyHotkeys, type KeyHotkeys } from './key-hotkeys.ts'
import { createPadHotkeys, type PadHotkeys, type StoredPads } from './pad-hotkeys.ts'
import { createRecordingSlot } from './recording-slot.ts'

/** What the player used. */
export type HotkeyInput = { input: 'keyboard' | 'mouse' } | { input: 'pad'; padType?: string }

export interface HotkeySettings {
  read(): StoredKeys & StoredPads
  write(patch: StoredKeys & StoredPads): Promise<void>
}

/** The three things that a player can do without leaving the game, by key, mouse or controller. */
export interface Hotkeys {
  readonly keys: KeyHotkeys
  readonly pads: PadHotkeys
  /** False when this machine cannot listen to its keys; controllers work without that. */
  start(): Promise<boolean>
  stop(): void
  setInGame(inGame: boolean): void
  /** Ends a recording of keys or of a controller. */
  cancelRecording(): void
  cancelPadRecording(): void
  /** The hotkey's names for hints in the game. */
  labelsOf(action: HotkeyAction): { hotkey: string; pad: string }
}

export function createHotkeys({
  hook,
  reader,
  settings,
  texts,
  bridge,
  report,
  onAction,
}: {
  hook: KeyHook
  reader: InputReader
  settings: HotkeySettings
  texts: () => Pick<SystemTexts, 'hotkeys'>
  bridge: Pick<BridgeHost, 'send'>
  report: (action: CaptureAction) => void
  onAction: (action: HotkeyAction, used: HotkeyInput) => void
}): Hotkeys {
  const slot = createRecordingSlot()
  // Asks the slot without naming a kind, so a recording for one device also silences the other: F6
  // pressed during a controller recording starts no capture.
  const fire = (action: HotkeyAction, used: HotkeyInput) => {
    if (!slot.isRecording()) onAction(action, used)
  }
  const keys = createKeyHotkeys({
    hook,
    settings,
    slot,
    texts,
    fire: (action, input) => fire(action, { input }),
    onActiveChange: () => bridge.send(channels.onHotkeysActiveChange, undefined),
  })
  const pads = createPadHotkeys({
    reader,
    settings,
    slot,
    fire: (action, padType) => fire(action, { input: 'pad', ...(padType && { padType }) }),
    // The callback uses pads before its declaration is complete, so it must not run until
    // createPadHotkeys has returned.
    onChanged: () => bridge.send(channels.onPadsChanged, pads.overview()),
    report,
  })

  return {
    keys,
    pads,
    start: keys.start,
    // keys.stop also clears a pending restart, so no timer brings the key hook back afterwards.
    stop() {
      keys.stop()
      slot.end()
      pads.stop()
    },
    setInGame: pads.setInGame,
    cancelRecording: slot.end,
    // Leaves a recording of keys running, whereas cancelRecording ends whichever is open.
    cancelPadRecording() {
      if (slot.isRecording('pad')) slot.end()
    },
    labelsOf: (action) => ({ hotkey: nameOfKeys(keys.bindingOf(action)), pad: pads.hintOf(action) }),
  }
}
