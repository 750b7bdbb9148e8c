import { load } from 'koffi'
import { PAD_BUTTONS, type PadButton } from '../../../shared/pad-binding.ts'
import type { InputReaderMessage } from '../input-protocol.ts'
import type { PadReader } from './pad-reader.ts'

const SLOTS = [0, 1, 2, 3]
/** Asking for a controller that isn't there is slow, so empty slots are only asked this often. */
const EMPTY_SLOT_MS = 2000
const STATE_BYTES = 16
const BATTERY_BYTES = 2
const WIRED = 1

/** A trigger counts as pressed from here on, and as released a little below, so that it doesn't flutter. */
const TRIGGER_DOWN = 125
const TRIGGER_UP = 93

const bits: readonly (readonly [PadButton, number])[] = [
  ['dpad_up', 0x0001],
  ['dpad_down', 0x0002],
  ['dpad_left', 0x0004],
  ['dpad_right', 0x0008],
  ['start', 0x0010],
  ['back', 0x0020],
  ['leftstick', 0x0040],
  ['rightstick', 0x0080],
  ['leftshoulder', 0x0100],
  ['rightshoulder', 0x0200],
  ['south', 0x1000],
  ['east', 0x2000],
  ['west', 0x4000],
  ['north', 0x8000],
]

/** Windows' own functions for Xbox controllers. Both fill the buffer, and return 0 if the slot has a controller. */
export interface XInput {
  getState(slot: number, state: Buffer): number
  getBattery(slot: number, battery: Buffer): number
}

/** Every Windows since 8 has this library. */
export function loadXInput(): XInput {
  const library = load('xinput1_4.dll')
  const getBattery = library.func('uint32_t XInputGetBatteryInformation(uint32_t, uint8_t, void*)')
  const GAMEPAD = 0
  return {
    getState: library.func('uint32_t XInputGetState(uint32_t, void*)'),
    getBattery: (slot, battery) => getBattery(slot, GAMEPAD, battery),
  }
}

/** Reads Xbox controllers without SDL, which few Windows computers have. */
export function createXInputReader(xinput: XInput, tell: (message: InputReaderMessage) => void): PadReader {
  /** The pressed buttons of each connected controller, by slot. */
  const pads = new Map<number, ReadonlySet<PadButton>>()
  const state = Buffer.alloc(STATE_BYTES)
  let active = false
  let askedEmptySlotsAt = -Infinity

  tell({ type: 'ready', sdl: 'not found, only Xbox controllers' })

  function pressedIn(before: ReadonlySet<PadButton>): ReadonlySet<PadButton> {
    const isPulled = (trigger: PadButton, position: number) =>
      position >= (before.has(trigger) ? TRIGGER_UP : TRIGGER_DOWN)
    const pressed = new Set(bits.filter(([, bit]) => state.readUInt16LE(4) & bit).map(([button]) => button))
    if (isPulled('lefttrigger', state.readUInt8(6))) pressed.add('lefttrigger')
    if (isPulled('righttrigger', state.readUInt8(7))) pressed.add('righttrigger')
    return pressed
  }

  function add(slot: number) {
    const battery = Buffer.alloc(BATTERY_BYTES)
    const isKnown = xinput.getBattery(slot, battery) === 0
    tell({
      type: 'pad-added',
      instance: slot,
      name: 'Xbox controller',
      padType: 'xbox360',
      connection: isKnown ? (battery[0] === WIRED ? 'wired' : 'wireless') : 'unknown',
      hasMisc1: false,
      hasTouchpad: false,
      paddles: 0,
    })
  }

  function update(slot: number) {
    const before = pads.get(slot)
    if (xinput.getState(slot, state) !== 0) {
      if (pads.delete(slot)) tell({ type: 'pad-removed', instance: slot })
      return
    }
    if (!before) add(slot)
    const pressed = pressedIn(before ?? new Set())
    pads.set(slot, pressed)
    if (!active || !before) return
    for (const button of PAD_BUTTONS)
      if (pressed.has(button) !== before.has(button))
        tell({ type: 'button', instance: slot, button, down: pressed.has(button) })
  }

  return {
    poll() {
      const asksAll = performance.now() - askedEmptySlotsAt >= EMPTY_SLOT_MS
      if (asksAll) askedEmptySlotsAt = performance.now()
      for (const slot of SLOTS) if (asksAll || pads.has(slot)) update(slot)
    },
    hasPads: () => pads.size > 0,
    setActive(wanted) {
      active = wanted
    },
  }
}
