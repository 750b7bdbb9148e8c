/*
 * Drives the reader with a fake XInput whose single controller sits in slot 2, and compares the
 * messages that each poll adds to one list. The fake writes buttons and trigger at the offsets
 * that the reader reads.
 */
import { expect, test } from 'vitest'
import type { InputReaderMessage } from '../input-protocol.ts'
import { createXInputReader } from './xinput-reader.ts'

const NOT_CONNECTED = 1167
const SLOT = 2

test('an Xbox controller is reported without SDL, and its buttons only while active', () => {
  let pad: { buttons: number; leftTrigger: number } | undefined = { buttons: 0, leftTrigger: 0 }
  const messages: InputReaderMessage[] = []
  const xinput = {
    getState(slot: number, state: Buffer) {
      if (!pad || slot !== SLOT) return NOT_CONNECTED
      state.writeUInt16LE(pad.buttons, 4)
      state.writeUInt8(pad.leftTrigger, 6)
      return 0
    },
    getBattery(_slot: number, battery: Buffer) {
      battery.writeUInt8(1) // wired
      return 0
    },
  }
  const reader = createXInputReader(xinput, (message) => messages.push(message))
  reader.poll()
  expect(messages.slice(1)).toMatchObject([{ type: 'pad-added', instance: SLOT, connection: 'wired' }])

  // The middle state leaves the trigger at 100, below the 125 that presses it but above the 93
  // that keeps it pressed, so it is released only by the third poll.
  const holdThenRelease = (held: typeof pad) => {
    for (const state of [held, { buttons: 0, leftTrigger: 100 }, { buttons: 0, leftTrigger: 0 }]) {
      pad = state
      reader.poll()
    }
  }
  holdThenRelease({ buttons: 0x1000, leftTrigger: 0 })
  // Presses before `setActive` must have added nothing, but the list still holds the ready and
  // added messages.
  messages.length = 0
  reader.setActive(true)
  holdThenRelease({ buttons: 0x1100, leftTrigger: 200 })
  pad = undefined
  reader.poll()
  const button = (name: string, down: boolean) => ({ type: 'button', instance: SLOT, button: name, down })
  expect(messages).toEqual([
    button('leftshoulder', true),
    button('lefttrigger', true),
    button('south', true),
    button('leftshoulder', false),
    button('south', false),
    button('lefttrigger', false),
    { type: 'pad-removed', instance: SLOT },
  ])
  expect(reader.hasPads()).toBe(false)
})
