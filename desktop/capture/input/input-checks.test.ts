/*
 * Checks which keys, mouse buttons and controller buttons may become hotkeys, how stored keys are
 * loaded, and when held controller buttons fire. The tables call functions that keep no state. The
 * last two tests feed presses and pauses to a matcher through play, which needs the fake timers
 * and the empty fired list that beforeEach sets up. Within one test, several plays add to the same
 * list.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import type { PadBinding, PadButton } from '../../../shared/pad-binding.ts'
import { keyNames } from '../../platform/input/key-names.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { checkKeyboardHotkey, checkMouseHotkey, loadKeyBindings, nameOfKeys } from './key-bindings.ts'
import { checkPadBinding, nameOfButtons } from './pad-bindings.ts'
import { createPadBindingMatcher, type PadBindings } from './pad-matcher.ts'

const { hotkeys: texts } = systemTextsIn('en')
/**
 * A name that isn't in the table gives 0, which isKeycode refuses, so a misspelt key shows up as a
 * failing row.
 */
const codeOf = (name: string) => [...keyNames].find(([, each]) => each === name)?.[0] ?? 0
const f6 = { keycode: codeOf('F6'), modifiers: 0 }

// The last rows follow the number in the key's name: F5 gives 5, which is below 6, and A gives
// NaN, so each gets its own warning. A modifier skips that step, and it also makes Ctrl+F6 a
// different binding from F6.
test.each([
  ['F6', 0, false, 'F6 is already bound to another Kestova hotkey.'],
  ['F6', 1, true, undefined],
  ['Escape', 0, false, 'Escape is reserved — choose another key.'],
  ['Space', 2, false, 'Space is reserved — choose another key.'],
  ['CtrlRight', 0, false, 'CtrlRight is reserved — choose another key.'],
  ['F5', 0, true, 'F5 is outside the recommended F6–F24 range and may clash with app binds.'],
  ['F24', 0, true, undefined],
  ['A', 0, true, 'A may collide with in-game binds — add a modifier, or use an F-key (F6 or higher).'],
  ['A', 1, true, undefined],
])('the key %s with modifiers %i beside F6', (key, modifiers, ok, warning) => {
  const check = checkKeyboardHotkey(texts, { keycode: codeOf(key), modifiers }, [f6])
  expect([check.ok, check.warning]).toEqual([ok, warning])
})

test.each([
  [1, 0, false, 'Left click can’t be bound — use the middle or a side button.'],
  [4, 0, false, 'Mouse 4 is already bound to another Kestova hotkey.'],
  [4, 4, true, undefined],
  [3, 0, true, expect.stringMatching(/^Middle click is often push-to-talk .* keep it apart\.$/)],
])('the mouse button %i with modifiers %i beside button 4', (button, modifiers, ok, warning) => {
  // The F6 keycode stays in this binding on purpose. Once a mouse button is set, only button and
  // modifiers are compared, so button 4 still counts as taken although the checked binding has
  // keycode 0.
  const check = checkMouseHotkey(texts, { mouseButton: button, modifiers }, [{ ...f6, mouseButton: 4 }])
  expect([check.ok, check.warning]).toEqual([ok, warning])
})

// Hotkeys are filled in the order capture, clip, quickSnip. In the second row clip gets F9 first,
// so quickSnip finds its own key and its first fallback taken and moves to F10. In the last row
// 70000 is above 65535 and falls back to F6, and modifiers 99 are above 15 and become 0.
test.each([
  [{}, ['F6', 'F7', 'F9']],
  [{ clipKeycode: codeOf('F9'), quickSnipKeycode: codeOf('F9') }, ['F6', 'F9', 'F10']],
  [{ captureKeycode: codeOf('F7') }, ['F7', 'F6', 'F9']],
  [{ clipMouseButton: 5, clipModifiers: 3, quickSnipMouseButton: 1 }, ['F6', 'Ctrl+Alt+Mouse 5', 'F9']],
  [{ captureKeycode: 70_000, clipKeycode: codeOf('F8'), clipModifiers: 99 }, ['F6', 'F8', 'F9']],
])('settings of %o give three different hotkeys', (stored, names) => {
  expect(Object.values(loadKeyBindings(stored)).map(nameOfKeys)).toEqual(names)
})

const tap = (...buttons: PadButton[]): PadBinding => ({ buttons, holdMs: 0 })
const hold = (...buttons: PadButton[]): PadBinding => ({ buttons, holdMs: 600 })
const shoulders = ['leftshoulder', 'rightshoulder'] as const

// Hold time matters for overlaps but not for equality: a held LB+RB beside a tapped LB+RB is
// already bound, while two holds of different length in buttons can live together.
test.each([
  [tap('leftshoulder'), tap(...shoulders), 'overlaps-binding'],
  [tap(...shoulders, 'south'), tap(...shoulders), 'overlaps-binding'],
  [hold(...shoulders, 'south'), hold(...shoulders), 'game-sees-press'],
  [hold(...shoulders), tap(...shoulders), 'already-bound'],
  [tap('guide'), undefined, 'guide-reserved'],
  [hold('start'), undefined, 'start-reserved'],
  [tap(...shoulders, 'south', 'east'), undefined, 'too-many-buttons'],
  [hold('back'), undefined, 'game-sees-press'],
  [tap('back'), undefined, 'needs-chord-or-hold'],
  [tap('touchpad'), undefined, undefined],
])('the controller binding %o beside %o', (binding, other, warning) => {
  // Of all the warnings, game-sees-press is the one that still lets the binding through.
  const ok = warning === undefined || warning === 'game-sees-press'
  expect(checkPadBinding(binding, other ? [other] : [])).toEqual({ binding, ok, ...(warning && { warning }) })
})

test('buttons are called what the controller calls them', () => {
  // The xbox family has no label of its own for these two buttons, so its row also covers the
  // fallback to the general labels.
  const names = (['xbox', 'playstation', 'nintendo'] as const).map((family) => nameOfButtons(['back', 'south'], family))
  expect(names).toEqual(['View+A', 'Create+✕', '−+B'])
})

let fired: HotkeyAction[]
beforeEach(() => {
  fired = []
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

/** "+south" presses, "-south" lets go, a number lets time pass. */
function play(bindings: PadBindings, ...steps: (number | `${'+' | '-'}${PadButton}`)[]) {
  // Each play gets a new matcher, so no button is still down from the play before.
  const matcher = createPadBindingMatcher({ fire: (action) => fired.push(action) })
  matcher.setBindings(bindings)
  for (const step of steps)
    if (typeof step === 'number') vi.advanceTimersByTime(step)
    else matcher.button(1, step.slice(1) as PadButton, step.startsWith('+'))
  return fired
}

// The first play presses again 200 ms after firing and adds nothing. The second waits 300 ms and
// fires twice, which makes three together with the first.
test('a chord fires once, and again only after a button was let go and 300 ms have passed', () => {
  const clip = { clip: tap(...shoulders) }
  play(clip, '+leftshoulder', '+rightshoulder', 200, '-rightshoulder', '+rightshoulder')
  expect(fired).toEqual(['clip'])
  play(clip, '+leftshoulder', '+rightshoulder', '-rightshoulder', 300, '+rightshoulder')
  expect(fired).toEqual(['clip', 'clip', 'clip'])
})

// The first play breaks one hold at 599 ms by letting go and another at 300 ms by adding a button.
// The second keeps holding to 1200 ms and still fires once.
test('a hold fires after 600 ms, and not when anything changes before', () => {
  const capture = { capture: hold('back') }
  expect(play(capture, '+back', 599, '-back', 600, '+back', 300, '+south', 600)).toEqual([])
  expect(play(capture, '+back', 600, 600)).toEqual(['capture'])
})
