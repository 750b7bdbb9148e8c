/*
 * Drives the pad reader with a virtual controller inside the real SDL2. Inputs set on the joystick
 * become SDL events, which each poll() turns into messages in one array. The reader and the test
 * share one loaded library, so the device attached here is the one the reader sees.
 */
import { expect, test } from 'vitest'
import type { InputReaderMessage } from '../input-protocol.ts'
import { createPadReader } from './pad-reader.ts'
import { loadSdl } from './sdl.ts'

test('tells of a controller, and of its buttons only while active', () => {
  const sdl = loadSdl()
  const messages: InputReaderMessage[] = []
  const reader = createPadReader(sdl, { tell: (message) => messages.push(message) })
  expect(messages).toEqual([{ type: 'ready', sdl: expect.stringMatching(/^2\.\d+\.\d+$/) }])

  const GAME_CONTROLLER = 1
  // Six axes, fifteen buttons, no hat: the buttons end at index 14, "dpad_right", so there are no
  // paddles.
  const device: number = sdl('int SDL_JoystickAttachVirtual(int, int, int, int)')(GAME_CONTROLLER, 6, 15, 0)
  const joystick: unknown = sdl('void* SDL_JoystickOpen(int)')(device)
  const press = sdl('int SDL_JoystickSetVirtualButton(void*, int, uint8_t)')
  const pull = sdl('int SDL_JoystickSetVirtualAxis(void*, int, int16_t)')
  reader.poll()
  // The first poll finds the attached device, so its message is the last one.
  const pad = messages.at(-1)
  expect(pad).toMatchObject({ type: 'pad-added', padType: 'virtual', paddles: 0 })
  const instance = pad && 'instance' in pad ? pad.instance : -1

  press(joystick, 0, 1)
  reader.poll()
  press(joystick, 0, 0)
  reader.poll()
  reader.setActive(true)
  // Emptied in place, because the reader goes on pushing to this same array.
  messages.length = 0
  press(joystick, 1, 1)
  reader.poll()
  press(joystick, 1, 0)
  reader.poll()
  pull(joystick, 4, 32_000)
  reader.poll()
  pull(joystick, 4, 14_000) // between the two thresholds nothing changes
  reader.poll()
  pull(joystick, 4, -32_000)
  reader.poll()
  // Takes the device index, while the message carries the instance.
  sdl('int SDL_JoystickDetachVirtual(int)')(device)
  reader.poll()
  expect(messages).toEqual([
    { type: 'button', instance, button: 'east', down: true },
    { type: 'button', instance, button: 'east', down: false },
    { type: 'button', instance, button: 'lefttrigger', down: true },
    { type: 'button', instance, button: 'lefttrigger', down: false },
    { type: 'pad-removed', instance },
  ])
})
