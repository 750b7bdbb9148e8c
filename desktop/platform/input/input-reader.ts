// Runs as a process of its own: reports the buttons of game controllers, one JSON object a line.
import type { InputReaderMessage, InputReaderRequest } from '../input-protocol.ts'
import { followHost } from '../sidecar-process.ts'
import { createPadReader, type PadReader } from './pad-reader.ts'
import { hasSdl, loadSdl } from './sdl.ts'
import { createXInputReader, loadXInput } from './xinput-reader.ts'

/** The interval while a controller is connected: a press is noticed within this time. */
const ACTIVE_POLL_MS = 8
/** Enough to notice controllers that come and go. */
const IDLE_POLL_MS = 250

const tell = (message: InputReaderMessage) => process.stdout.write(`${JSON.stringify(message)}\n`)

/** "--hint NAME=VALUE", any number of times. */
function readHints(args: readonly string[]) {
  const given = args.filter((_, index) => args[index - 1] === '--hint')
  return Object.fromEntries(given.map((hint) => [hint.split('=', 1)[0] ?? '', hint.slice(hint.indexOf('=') + 1)]))
}

function start(): PadReader {
  process.env['DBUS_SESSION_BUS_ADDRESS'] ||= 'disabled:' // without a session bus, SDL would start one that nobody ends
  try {
    if (process.platform === 'win32' && !hasSdl()) return createXInputReader(loadXInput(), tell)
    return createPadReader(loadSdl(), { hints: readHints(process.argv), tell })
  } catch (error) {
    tell({ type: 'error', message: (error as Error).message })
    process.exit(1)
  }
}

const reader = start()
let isActive = false
let timer: NodeJS.Timeout | undefined

function poll() {
  reader.poll()
  clearTimeout(timer)
  timer = setTimeout(poll, isActive && reader.hasPads() ? ACTIVE_POLL_MS : IDLE_POLL_MS)
}
poll()

followHost((line) => {
  const request = JSON.parse(line) as InputReaderRequest
  if (request.cmd !== 'set-active') return
  isActive = request.active
  reader.setActive(isActive)
  poll()
})
