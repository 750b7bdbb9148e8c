/*
 * Follows the held buttons of each controller separately, so buttons on two controllers never add
 * up to one chord. The matcher compares the held set with the bindings after a press and fires at
 * once or after a hold. The tracker fires nothing: it returns a chord when the controller's last
 * held button is released.
 */
import { HOTKEY_ACTIONS, type HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import type { PadBinding, PadButton } from '../../../shared/pad-binding.ts'
import { areSameButtons, inButtonOrder } from './pad-bindings.ts'

/**
 * Applies to an action across all controllers. After firing at 1000 ms, a press at 1200 is dropped
 * and one at 1300 fires; dropped presses don't extend the gap.
 */
const REPEAT_GAP_MS = 300

export type PadBindings = { readonly [Action in HotkeyAction]?: PadBinding }

/** Turns the buttons of all controllers into hotkeys. */
export interface PadBindingMatcher {
  setBindings(bindings: PadBindings): void
  button(instance: number, button: PadButton, down: boolean): void
  removePad(instance: number): void
  reset(): void
}

interface HeldPad {
  held: Set<PadButton>
  /** It has fired, and does so again only after a button was let go. */
  latched: boolean
  holding?: NodeJS.Timeout | undefined
}

export function createPadBindingMatcher({
  fire,
}: {
  fire: (action: HotkeyAction, instance: number) => void
}): PadBindingMatcher {
  const pads = new Map<number, HeldPad>()
  const firedAt = new Map<HotkeyAction, number>()
  let bindings: PadBindings = {}

  function cancelHold(pad: HeldPad) {
    clearTimeout(pad.holding)
    pad.holding = undefined
  }

  function fireOnce(action: HotkeyAction, instance: number, pad: HeldPad) {
    // Latches even if the gap below swallows the press, so a button must be released before the
    // next try.
    pad.latched = true
    const now = performance.now()
    if (now - (firedAt.get(action) ?? -Infinity) < REPEAT_GAP_MS) return
    firedAt.set(action, now)
    fire(action, instance)
  }

  function press(instance: number, pad: HeldPad) {
    const held = [...pad.held]
    // An unbound action compares as an empty list, while `held` has at least the button just
    // pressed.
    const action = HOTKEY_ACTIONS.find((each) => areSameButtons(bindings[each]?.buttons ?? [], held))
    const binding = action && bindings[action]
    if (!binding) return
    if (binding.holdMs === 0) return fireOnce(action, instance, pad)
    // This timer is cancelled whenever the held buttons or the bindings change.
    pad.holding = setTimeout(() => fireOnce(action, instance, pad), binding.holdMs)
  }

  function removePad(instance: number) {
    const pad = pads.get(instance)
    if (pad) cancelHold(pad)
    pads.delete(instance)
  }

  return {
    setBindings(next) {
      // Held buttons and latches are kept: a new binding that matches what is already held waits
      // for another press.
      bindings = next
      for (const pad of pads.values()) cancelHold(pad)
    },
    button(instance, button, down) {
      const pad = pads.get(instance) ?? { held: new Set<PadButton>(), latched: false }
      pads.set(instance, pad)
      // A repeated report of the same state must not cancel a running hold.
      if (pad.held.has(button) === down) return
      // With a 600 ms hold running, an extra button at 400 ms ends it, and `press()` looks at the
      // larger set.
      cancelHold(pad)
      if (down) {
        pad.held.add(button)
        if (!pad.latched) press(instance, pad)
      } else {
        // Letting go never matches: going from three buttons down to a bound pair fires nothing.
        pad.held.delete(button)
        pad.latched = false
      }
    },
    removePad,
    reset() {
      for (const instance of pads.keys()) removePad(instance)
    },
  }
}

/** Finds the largest set of buttons that were held together, once all of them are let go. */
export interface PadChordTracker {
  button(instance: number, button: PadButton, down: boolean): PadButton[] | undefined
  removePad(instance: number): void
}

export function createPadChordTracker(): PadChordTracker {
  const pads = new Map<number, { held: Set<PadButton>; chord: PadButton[] }>()
  return {
    button(instance, button, down) {
      const pad = pads.get(instance) ?? { held: new Set<PadButton>(), chord: [] }
      pads.set(instance, pad)
      if (down) {
        pad.held.add(button)
        // Only growth replaces the chord. Press A and B, release B, press C: two held is not more
        // than two, so the result stays A and B.
        if (pad.held.size > pad.chord.length) pad.chord = inButtonOrder(pad.held)
        return undefined
      }
      // The release of a button that was already down before tracking began is ignored.
      if (!pad.held.delete(button) || pad.held.size > 0) return undefined
      pads.delete(instance)
      return pad.chord
    },
    removePad: (instance) => void pads.delete(instance),
  }
}
