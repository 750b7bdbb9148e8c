// An input reader whose only controller is a virtual one: it presses both shoulder buttons once the host listens.
import type { InputReaderMessage, InputReaderRequest } from '../../../platform/input-protocol.ts'
import { createPadReader } from '../../../platform/input/pad-reader.ts'
import { loadSdl } from '../../../platform/input/sdl.ts'
import { createLineSplitter } from '../../../platform/sidecar-process.ts'

const GAME_CONTROLLER = 1
const SHOULDERS = [9, 10]

const sdl = loadSdl()
const tell = (message: InputReaderMessage) => process.stdout.write(`${JSON.stringify(message)}\n`)
const reader = createPadReader(sdl, { tell })
/**
 * Six axes, fifteen buttons and no hats, so the button indices 9 and 10 exist.
 */
const device: number = sdl('int SDL_JoystickAttachVirtual(int, int, int, int)')(GAME_CONTROLLER, 6, 15, 0)
const joystick: unknown = sdl('void* SDL_JoystickOpen(int)')(device)
const setButton = sdl('int SDL_JoystickSetVirtualButton(void*, int, uint8_t)')
reader.poll()

const takeLines = createLineSplitter((line) => {
  const { active } = JSON.parse(line) as InputReaderRequest
  reader.setActive(active)
  // Every request that switches listening on plays the presses again.
  if (!active) return
  // Polling after each change gives the reader four separate steps: 9 down, 10 down, 9 up, 10 up.
  // Changing all of them before one poll would leave no press to see.
  for (const down of [1, 0])
    for (const button of SHOULDERS) {
      setButton(joystick, button, down)
      reader.poll()
    }
})
// The process lives until the host closes its input.
process.stdin.on('data', (chunk) => takeLines(String(chunk))).on('end', () => process.exit(0))
