// Runs as a process of its own: reports each press of a key or mouse button. Windows gives it a copy of what is pressed, so
// that no game waits for it.
import { createInterface } from 'node:readline'
import koffi from 'koffi'
import { MOUSE_WANTED, reportKeys } from './key-reports.ts'
import { keycodeOf } from './virtual-keys.ts'

const LOOK_EVERY_MS = 15
/** After a pause this long, the system's own state of the keys is up to date, and used in place of the counted one. */
const SETTLED_MS = 500

const SHIFT = 0x10
const CTRL = 0x11
const ALT = 0x12
const WINDOWS_KEYS = [0x5b, 0x5c]

const KEYBOARD = { page: 1, usage: 6 }
const MOUSE = { page: 1, usage: 2 }
const WHOEVER_HAS_THE_KEYBOARD = 0x100
const NO_MORE = 1
const MESSAGES_ONLY = -3

/** What Windows writes for each key or movement: its kind, its length, and after 24 bytes what happened. */
const HEADER_BYTES = 24
const OF_MOUSE = 0
const OF_KEYBOARD = 1
const RELEASED = 1
const SECOND_KEY = 2
const RIGHT_SHIFT = 0x36
/** Middle, and the two at the side. */
const BUTTONS_DOWN = [
  { flag: 0x10, button: 3 },
  { flag: 0x40, button: 4 },
  { flag: 0x100, button: 5 },
]

const user32 = koffi.load('user32.dll')
koffi.struct('InputDevice', { page: 'uint16_t', usage: 'uint16_t', flags: 'uint32_t', window: 'intptr_t' })
const createWindow = user32.func(
  'intptr_t CreateWindowExW(uint32_t extended, str16 name, str16 title, uint32_t style, int x, int y, int width, int height, intptr_t parent, void* menu, void* instance, void* own)',
)
const register = user32.func('bool RegisterRawInputDevices(InputDevice* devices, uint32_t count, uint32_t bytes)')
const readInput = user32.func('int32_t GetRawInputBuffer(void* data, _Inout_ uint32_t* bytes, uint32_t headerBytes)')
const getKeyState = user32.func('int16_t GetAsyncKeyState(int key)')

const report = reportKeys()
const held = new Set<number>()
let lastKeyAt = 0

const modifiers = () => ({
  ctrlKey: held.has(CTRL),
  altKey: held.has(ALT),
  shiftKey: held.has(SHIFT),
  metaKey: WINDOWS_KEYS.some((key) => held.has(key)),
})

/** A release is missed while the system's lock is in front. */
function forgetReleased() {
  for (const key of held) if ((getKeyState(key) as number) >= 0) held.delete(key)
}

function takeKey(happened: Buffer) {
  const [scanCode, flags, key] = [0, 2, 6].map((place) => happened.readUInt16LE(place)) as [number, number, number]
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

function takeMouse(happened: Buffer) {
  const flags = happened.readUInt16LE(4)
  if (flags === 0) return // it has only moved
  for (const { flag, button } of BUTTONS_DOWN) if (flags & flag) report.mouseDown({ button, ...modifiers() })
}

const input = Buffer.alloc(64 * 1024)
/** Answers whether there may be more. */
function takeInput(): boolean {
  const count = readInput(input, [input.length], HEADER_BYTES) as number
  let at = 0
  for (let index = 0; index < count; index += 1) {
    const kind = input.readUInt32LE(at)
    const happened = input.subarray(at + HEADER_BYTES)
    if (kind === OF_KEYBOARD) takeKey(happened)
    if (kind === OF_MOUSE) takeMouse(happened)
    at += Math.ceil(input.readUInt32LE(at + 4) / 8) * 8
  }
  return count > 0
}

const window = createWindow(0, 'Static', null, 0, 0, 0, 0, 0, MESSAGES_ONLY, null, null, null) as number
function listen(device: typeof KEYBOARD, wanted = true) {
  const how = wanted ? { flags: WHOEVER_HAS_THE_KEYBOARD, window } : { flags: NO_MORE, window: 0 }
  return register([{ ...device, ...how }], 1, koffi.sizeof('InputDevice')) as boolean
}
if (!listen(KEYBOARD)) throw new Error('Windows tells nothing of its keys')

// A mouse may tell of thousands of movements a second.
createInterface({ input: process.stdin }).on('line', (line) => listen(MOUSE, line === MOUSE_WANTED))

setInterval(() => {
  while (takeInput());
  if (performance.now() - lastKeyAt > SETTLED_MS) forgetReleased()
}, LOOK_EVERY_MS)
report.ready()
