/*
 * Names controller buttons for the player and decides whether a set of them may become a hotkey.
 * The controller's type is turned into a family, whose labels take precedence over the general
 * ones. The check goes through its rules in a fixed order and answers with the first that applies,
 * so the order decides which warning the player sees. Nothing is stored here; the caller passes in
 * the other bindings.
 */
import type { PadJudgement, PadWarning } from '../../../shared/bridge/hotkeys.ts'
import { defined } from '../../../shared/defined.ts'
import { PAD_BUTTONS, type PadBinding, type PadButton } from '../../../shared/pad-binding.ts'

export type PadFamily = NonNullable<PadBinding['family']>

const MOST_BUTTONS = 3
/** Buttons that games don't use. */
const UNSEEN_BUTTONS: ReadonlySet<PadButton> = new Set([
  'misc1',
  'touchpad',
  'right_paddle1',
  'left_paddle1',
  'right_paddle2',
  'left_paddle2',
])

const labels: Readonly<Record<PadButton, string>> = {
  leftshoulder: 'LB',
  rightshoulder: 'RB',
  lefttrigger: 'LT',
  righttrigger: 'RT',
  back: 'View',
  start: 'Menu',
  guide: 'Guide',
  misc1: 'Share',
  touchpad: 'Touchpad',
  right_paddle1: 'P1',
  left_paddle1: 'P3',
  right_paddle2: 'P2',
  left_paddle2: 'P4',
  leftstick: 'LS',
  rightstick: 'RS',
  dpad_up: 'D-pad ↑',
  dpad_down: 'D-pad ↓',
  dpad_left: 'D-pad ←',
  dpad_right: 'D-pad →',
  south: 'A',
  east: 'B',
  west: 'X',
  north: 'Y',
  misc2: 'Misc 2',
  misc3: 'Misc 3',
  misc4: 'Misc 4',
  misc5: 'Misc 5',
  misc6: 'Misc 6',
}
/**
 * Holds only the labels that differ. A button missing here, such as a D-pad direction, takes its
 * name from labels.
 */
const familyLabels: Readonly<Record<PadFamily, Partial<Record<PadButton, string>>>> = {
  xbox: { guide: 'Xbox' },
  playstation: {
    leftshoulder: 'L1',
    rightshoulder: 'R1',
    lefttrigger: 'L2',
    righttrigger: 'R2',
    back: 'Create',
    start: 'Options',
    guide: 'PS',
    misc1: 'Mic',
    leftstick: 'L3',
    rightstick: 'R3',
    south: '✕',
    east: '○',
    west: '□',
    north: '△',
  },
  nintendo: {
    leftshoulder: 'L',
    rightshoulder: 'R',
    lefttrigger: 'ZL',
    righttrigger: 'ZR',
    back: '−',
    start: '+',
    guide: 'Home',
    misc1: 'Capture',
    south: 'B',
    east: 'A',
    west: 'Y',
    north: 'X',
  },
}

export function familyOf(padType: string): PadFamily {
  if (['ps3', 'ps4', 'ps5'].includes(padType)) return 'playstation'
  // A type that matches nothing, including the reader's "unknown", gets the xbox names.
  return padType === 'switchpro' || padType.startsWith('joycon') ? 'nintendo' : 'xbox'
}

/** The buttons as they are called on a controller of this family. */
export const nameOfButtons = (buttons: readonly PadButton[], family: PadFamily) =>
  buttons.map((button) => familyLabels[family][button] ?? labels[button]).join('+')

/**
 * The result follows PAD_BUTTONS, not the order of pressing, so the same chord is always listed
 * the same way.
 */
export const inButtonOrder = (buttons: ReadonlySet<PadButton>) => PAD_BUTTONS.filter((button) => buttons.has(button))

const holds = (buttons: readonly PadButton[], part: readonly PadButton[]) =>
  part.every((button) => buttons.includes(button))
/**
 * Equal length plus containment means equality only if no button occurs twice in a list.
 */
export const areSameButtons = (one: readonly PadButton[], other: readonly PadButton[]) =>
  one.length === other.length && holds(one, other)

/** A tap fires as soon as its buttons are down, so a longer binding that begins with them would never fire. */
const firesBefore = (one: PadBinding, other: PadBinding) =>
  one.holdMs === 0 && one.buttons.length < other.buttons.length && holds(other.buttons, one.buttons)

/** Whether buttons may become a hotkey beside the others. */
export function checkPadBinding(
  binding: PadBinding,
  others: readonly PadBinding[],
): Pick<PadJudgement, 'binding' | 'ok' | 'warning'> {
  const { buttons, holdMs } = binding
  const answer = (ok: boolean, warning?: PadWarning) => ({ binding, ok, ...defined({ warning }) })

  if (buttons.length > MOST_BUTTONS) return answer(false, 'too-many-buttons')
  // Hold time isn't compared, so a hold can't share its buttons with a tap.
  if (others.some((other) => areSameButtons(buttons, other.buttons))) return answer(false, 'already-bound')
  // Checked both ways: with LB+RB bound, a tap of LB is refused, and with a tap of LB bound, so is
  // LB+RB. A shorter binding that must be held blocks nothing.
  if (others.some((other) => firesBefore(other, binding) || firesBefore(binding, other)))
    return answer(false, 'overlaps-binding')
  if (buttons.includes('guide')) return answer(false, 'guide-reserved')
  // Refused only alone, tapped or held; start together with another button goes on to the next
  // rules.
  if (areSameButtons(buttons, ['start'])) return answer(false, 'start-reserved')
  // Has to come before the next rule, which would refuse a single tap of the touchpad.
  if (buttons.every((button) => UNSEEN_BUTTONS.has(button))) return answer(true)
  if (buttons.length === 1 && holdMs === 0) return answer(false, 'needs-chord-or-hold')
  return answer(true, 'game-sees-press')
}
