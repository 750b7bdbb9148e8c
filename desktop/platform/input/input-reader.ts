// Runs as a process of its own: reports the buttons of game controllers, one JSON object a line.
import type { InputReaderMessage, InputReaderRequest } from '../input-protocol.ts'
import { followHost } from '../sidecar-process.ts'
import { createPadReader, type PadReader } from './pad-reader.ts'
import { loadSdl } from './sdl.ts'

/** A press is never noticed later than this. */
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
    return createPadReader(loadSdl(), { hints: readHints(process.argv), tell })
  } catch (error) {
    tell({ type: 'error', message: (error as Error).message })
    process.exit(1)
  }
}

const reader = start()
reader.poll()
let timer = setInterval(reader.poll, IDLE_POLL_MS)

followHost((line) => {
  const request = JSON.parse(line) as InputReaderRequest
  if (request.cmd !== 'set-active') return
  reader.setActive(request.active)
  clearInterval(timer)
  timer = setInterval(reader.poll, request.active ? ACTIVE_POLL_MS : IDLE_POLL_MS)
})
