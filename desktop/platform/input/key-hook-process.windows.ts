// Runs as a process of its own: reports each press of a key or mouse button. Windows gives it a copy of each key, so that
// no game waits for it. Of a mouse that would be thousands of movements a second; its buttons are looked at instead.
import koffi from 'koffi'
import { reportKeys } from './key-reports.ts'
import { keycodeOf } from './virtual-keys.ts'

/** No click is shorter. */
const LOOK_EVERY_MS = 10
/** So long after the last key, the system's word for what is held is the newer one. */
const SETTLED_MS = 500

const SHIFT = 0x10
const CTRL = 0x11
const ALT = 0x12
const WINDOWS_KEYS = [0x5b, 0x5c]
/** The middle button and the two at the side, and what the host calls them. */
const BUTTONS = [
  { key: 4, button: 3 },
  { key: 5, button: 4 },
  { key: 6, button: 5 },
]

const KEYBOARD = { page: 1, usage: 6 }
const WHOEVER_HAS_THE_KEYBOARD = 0x100
const MESSAGES_ONLY = -3
const REMOVE_MESSAGE = 1
const INPUT_MESSAGE = 0xff
const READ_INPUT = 0x10000003
const HEADER_BYTES = 24
const RELEASED = 1
const SECOND_KEY = 2
const RIGHT_SHIFT = 0x36

const user32 = koffi.load('user32.dll')
koffi.struct('InputDevice', { page: 'uint16_t', usage: 'uint16_t', flags: 'uint32_t', window: 'intptr_t' })
const createWindow = user32.func(
  'intptr_t CreateWindowExW(uint32_t extended, str16 name, str16 title, uint32_t style, int x, int y, int width, int height, intptr_t parent, void* menu, void* instance, void* own)',
)
const register = user32.func('bool RegisterRawInputDevices(InputDevice* devices, uint32_t count, uint32_t bytes)')
const peekMessage = user32.func(
  'bool PeekMessageW(void* message, intptr_t window, uint32_t from, uint32_t to, uint32_t how)',
)
const dispatchMessage = user32.func('intptr_t DispatchMessageW(void* message)')
const readInput = user32.func(
  'int32_t GetRawInputData(intptr_t input, uint32_t what, void* data, _Inout_ uint32_t* bytes, uint32_t headerBytes)',
)
const getKeyState = user32.func('int16_t GetAsyncKeyState(int key)')
const isDown = (key: number) => (getKeyState(key) as number) < 0

const report = reportKeys()
const held = new Set<number>()
const pressed = new Set<number>()
let lastKeyAt = 0

const modifiers = () => ({
  ctrlKey: held.has(CTRL),
  altKey: held.has(ALT),
  shiftKey: held.has(SHIFT),
  metaKey: WINDOWS_KEYS.some((key) => held.has(key)),
})

/** A release is missed while the system's lock is in front. */
function lookAtModifiers() {
  for (const key of [SHIFT, CTRL, ALT, ...WINDOWS_KEYS])
    if (isDown(key)) held.add(key)
    else held.delete(key)
}

function lookAtButtons() {
  for (const { key, button } of BUTTONS) {
    if (!isDown(key)) pressed.delete(key)
    else if (!pressed.has(key)) {
      pressed.add(key)
      report.mouseDown({ button, ...modifiers() })
    }
  }
}

const input = Buffer.alloc(64)
function takeKey(handle: number) {
  if ((readInput(handle, READ_INPUT, input, [input.length], HEADER_BYTES) as number) <= HEADER_BYTES) return
  const scanCode = input.readUInt16LE(HEADER_BYTES)
  const flags = input.readUInt16LE(HEADER_BYTES + 2)
  const key = input.readUInt16LE(HEADER_BYTES + 6)
  const keycode = keycodeOf(key, (flags & SECOND_KEY) !== 0 || scanCode === RIGHT_SHIFT)
  if (keycode === undefined) return
  lastKeyAt = performance.now()
  if (flags & RELEASED) {
    held.delete(key)
    report.keyUp(keycode)
  } else {
    held.add(key)
    report.keyDown({ keycode, ...modifiers() })
  }
}

const window = createWindow(0, 'Static', null, 0, 0, 0, 0, 0, MESSAGES_ONLY, null, null, null) as number
const keyboard = { ...KEYBOARD, flags: WHOEVER_HAS_THE_KEYBOARD, window }
if (!register([keyboard], 1, koffi.sizeof('InputDevice'))) throw new Error('Windows tells nothing of its keys')

const message = Buffer.alloc(48)
setInterval(() => {
  while (peekMessage(message, 0, 0, 0, REMOVE_MESSAGE)) {
    if (message.readUInt32LE(8) === INPUT_MESSAGE) takeKey(Number(message.readBigInt64LE(24)))
    dispatchMessage(message)
  }
  if (performance.now() - lastKeyAt > SETTLED_MS) lookAtModifiers()
  lookAtButtons()
}, LOOK_EVERY_MS)
report.ready()
