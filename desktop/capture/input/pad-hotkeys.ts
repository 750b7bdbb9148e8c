/*
 * Joins the stored controller bindings, the input reader and the recording of new chords. Each
 * button event goes to the matcher, which fires actions, and then to the recording in progress, if
 * there is one. `bind()` writes to the settings and reads them back, so `bindings` holds just what
 * passed the collision check. Binding, recording and entering or leaving a game all end in
 * `followActivity()`, which decides whether the reader has to listen.
 */
import {
  HOTKEY_ACTIONS,
  type CapturedPad,
  type HotkeyAction,
  type PadHotkey,
  type PadsChange,
} from '../../../shared/bridge/hotkeys.ts'
import type { CaptureAction } from '../../../shared/bridge/shell.ts'
import { defined } from '../../../shared/defined.ts'
import { padBinding, type PadBinding, type PadButton } from '../../../shared/pad-binding.ts'
import type { InputReader } from './input-reader.ts'
import { checkPadBinding, familyOf, nameOfButtons } from './pad-bindings.ts'
import { createPadBindingMatcher, createPadChordTracker, type PadBindings } from './pad-matcher.ts'
import type { RecordingSlot } from './recording-slot.ts'

const HOLD_MS = 600

/**
 * The settings key is the action's name plus `Pad`, such as `clipPad` for `clip`.
 */
export type StoredPads = { readonly [Name in `${HotkeyAction}Pad`]?: PadBinding | undefined }
interface PadSettings {
  read(): StoredPads
  write(patch: StoredPads): Promise<void>
}

/** The hotkeys on game controllers. */
export interface PadHotkeys {
  stateOf(action: HotkeyAction): PadHotkey
  /** What a hint in the game calls the hotkey; empty while controllers cannot be read. */
  hintOf(action: HotkeyAction): string
  overview(): PadsChange
  /** Undefined takes the hotkey off the controller. A binding that is not allowed changes nothing. */
  bind(action: HotkeyAction, binding: unknown): Promise<void>
  /**
   * At most one callback runs: `onRecorded` when a pad's last held button is let go, `onTimeout`
   * when the slot's time runs out first. Neither runs if another recording takes the slot. The
   * chord is only reported; storing it takes a call to `bind()`.
   */
  record(action: HotkeyAction, onRecorded: (chord: CapturedPad) => void, onTimeout: () => void): void
  setInGame(inGame: boolean): void
  stop(): void
}

export function createPadHotkeys({
  reader,
  settings,
  slot,
  fire,
  onChanged,
  report,
}: {
  reader: InputReader
  settings: PadSettings
  slot: RecordingSlot
  fire: (action: HotkeyAction, padType: string | undefined) => void
  /** Controllers came or went. */
  onChanged: () => void
  report: (action: CaptureAction) => void
}): PadHotkeys {
  let bindings: PadBindings = {}
  const matcher = createPadBindingMatcher({ fire: (action, instance) => fire(action, typeOf(instance)) })
  let recorded: ((instance: number, button: PadButton, down: boolean) => void) | undefined
  let forgetRecordedPad: ((instance: number) => void) | undefined
  // Outlives the recording, because `bind()` comes later and reports it.
  let recordedPadType: string | undefined
  let inGame = false

  const typeOf = (instance: number) => reader.pads().find((pad) => pad.instance === instance)?.padType
  const isAvailable = () => !reader.isUnavailable()
  // Reads `bindings` as they are at the call, which `load()` relies on while it fills them.
  const othersOf = (action: HotkeyAction) =>
    HOTKEY_ACTIONS.flatMap((each) => (each !== action && bindings[each] ? [bindings[each]] : []))

  // In a game without bindings the reader stays inactive until `bind()` adds the first one.
  function followActivity() {
    const hasBindings = Object.keys(bindings).length > 0
    const isListening = slot.isRecording('pad') || (inGame && hasBindings)
    reader.setActive(isListening)
    if (!isListening) matcher.reset() // while not listening, the release of a held button would be missed
  }

  /** Reads the stored bindings, without those that would collide with another. */
  function load() {
    const stored = settings.read()
    // Starting from empty, each binding is checked only against those already accepted. Of two
    // that collide, the one earlier in `HOTKEY_ACTIONS` stays; the other is left out here but
    // remains in the settings.
    bindings = {}
    for (const action of HOTKEY_ACTIONS) {
      const binding = stored[`${action}Pad`]
      if (binding && checkPadBinding(binding, othersOf(action)).ok) bindings = { ...bindings, [action]: binding }
    }
    matcher.setBindings(bindings)
  }

  function nameOf(action: HotkeyAction) {
    const binding = bindings[action]
    if (!binding) return ''
    // The first connected controller decides how buttons are called. Without one it is the family
    // saved with the binding, then `xbox`.
    const [pad] = reader.pads()
    return nameOfButtons(binding.buttons, pad ? familyOf(pad.padType) : (binding.family ?? 'xbox'))
  }

  load()

  const subscriptions = [
    reader.onButton((instance, button, down) => {
      matcher.button(instance, button, down)
      recorded?.(instance, button, down)
    }),
    reader.onPadRemoved((instance) => {
      matcher.removePad(instance)
      forgetRecordedPad?.(instance)
    }),
    reader.onPadsChanged(onChanged),
  ]

  return {
    stateOf: (action) => ({
      binding: bindings[action] ?? null,
      name: nameOf(action),
      available: isAvailable(),
      pads: reader.pads(),
    }),
    // An empty name stays empty, so a hint never consists of "Hold" alone. A `holdMs` of 600 adds
    // the word, 0 does not.
    hintOf(action) {
      const name = isAvailable() ? nameOf(action) : ''
      return name && bindings[action]?.holdMs ? `Hold ${name}` : name
    },
    overview: () => ({
      pads: reader.pads(),
      available: isAvailable(),
      names: { capture: nameOf('capture'), clip: nameOf('clip'), quickSnip: nameOf('quickSnip') },
    }),
    async bind(action, wanted) {
      // A malformed value also ends up as undefined here, so the check below looks at `wanted` to
      // tell it from a wish to remove the binding.
      const binding = wanted === undefined ? undefined : padBinding.safeParse(wanted).data
      const isAllowed = binding && checkPadBinding(binding, othersOf(action)).ok
      if (wanted !== undefined && !isAllowed) return
      // If the write fails, the lines below are skipped and the old bindings stay in force.
      await settings.write({ [`${action}Pad`]: binding })
      load()
      followActivity()
      if (!binding) return
      const { buttons, holdMs } = binding
      const padType = defined({ padType: recordedPadType })
      report({ action: 'pad_binding_set', target: action, buttons: buttons.join('+'), holdMs, ...padType })
    },
    record(action, onRecorded, onTimeout) {
      const tracker = createPadChordTracker()
      // Must come before `recorded` is set: `begin()` ends an earlier recording, whose `onEnd`
      // would otherwise clear the new callbacks.
      slot.begin({
        kind: 'pad',
        onTimeout,
        onEnd() {
          recorded = undefined
          forgetRecordedPad = undefined
          followActivity()
        },
      })
      forgetRecordedPad = tracker.removePad
      recorded = (instance, button, down) => {
        const buttons = tracker.button(instance, button, down)
        if (!buttons) return
        const padType = typeOf(instance)
        const family = familyOf(padType ?? '')
        recordedPadType = padType
        // Judges the same chord as a tap and as a hold. The action's own binding is not among the
        // others, so recording its current chord again is no collision with itself.
        const judge = (holdMs: 0 | typeof HOLD_MS) => ({
          ...checkPadBinding({ buttons, holdMs, family }, othersOf(action)),
          name: nameOfButtons(buttons, family),
        })
        // Ends before the callback runs, so that a recording started from within `onRecorded` is
        // not ended by this one.
        slot.end()
        onRecorded({ tap: judge(0), hold: judge(HOLD_MS), ...defined({ padType }) })
      }
      followActivity()
    },
    setInGame(entered) {
      inGame = entered
      followActivity()
    },
    stop() {
      for (const unsubscribe of subscriptions) unsubscribe()
      // Drops pending hold timers, which could otherwise still fire after the stop.
      matcher.reset()
    },
  }
}
