import { spawn, type ChildProcess } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { fileURLToPath } from 'node:url'
import {
  type KeyHookMessage,
  type KeyPress,
  MOUSE_UNWANTED,
  MOUSE_WANTED,
  type MousePress,
} from './input/key-reports.ts'
import { nodeCommand } from '../processes/node-command.ts'
import { processGroups } from '../processes/process-groups.ts'
import { createLineSplitter } from './sidecar-process.ts'

const START_TIMEOUT_MS = 10_000

export type { KeyPress, MousePress }

/** Every key and mouse button pressed on this machine, whichever window has the keyboard. */
export interface KeyHook {
  /** False when this machine has no hook to offer. */
  start(): Promise<boolean>
  stop(): void
  /** Listening to the mouse costs time with each of its movements, so it can be switched off while no hotkey needs it. */
  hearMouse(wanted: boolean): void
  on<Name extends keyof KeyHookEvents>(name: Name, listener: (...details: KeyHookEvents[Name]) => void): () => void
}

interface KeyHookEvents {
  keydown: [press: KeyPress]
  mousedown: [press: MousePress]
  /** The hook ended by itself; `start` may bring it back. */
  lost: []
}

/**
 * The hook runs in a process of its own, because its library may end the whole process, for instance without a display.
 */
export function createKeyHook({ command = nodeCommand(hookScript) } = {}): KeyHook {
  const events = new EventEmitter<KeyHookEvents>()
  let child: ChildProcess | undefined
  let hearsMouse = false

  const tellOfMouse = () => void child?.stdin?.write(`${hearsMouse ? MOUSE_WANTED : MOUSE_UNWANTED}\n`)

  function start(): Promise<boolean> {
    if (child) return Promise.resolve(true)
    const started = spawn(command.command, command.args, { stdio: ['pipe', 'pipe', 'inherit'], windowsHide: true })
    child = started
    processGroups.endWithHost(started, false) // by itself, its library would first wait for the display, which may hang
    started.stdin.on('error', () => {}) // its end is noticed by itself
    tellOfMouse()
    return new Promise((answer) => {
      const timer = setTimeout(() => end(), START_TIMEOUT_MS)
      let running = false
      const end = () => {
        clearTimeout(timer)
        answer(false)
        if (child !== started) return
        child = undefined
        started.kill()
        if (running) events.emit('lost')
      }
      started.once('error', end)
      started.once('exit', end)
      const takeLines = createLineSplitter((line) => {
        const message = JSON.parse(line) as KeyHookMessage
        if (child !== started) return
        if (message.type === 'keydown') events.emit('keydown', message)
        if (message.type === 'mousedown') events.emit('mousedown', message)
        if (message.type !== 'ready') return
        running = true
        clearTimeout(timer)
        answer(true)
      })
      started.stdout.setEncoding('utf8').on('data', takeLines)
    })
  }

  return {
    start,
    stop() {
      const running = child
      child = undefined
      running?.kill()
    },
    hearMouse(wanted) {
      if (wanted === hearsMouse) return
      hearsMouse = wanted
      tellOfMouse()
    },
    on(name, listener) {
      const typed = events as EventEmitter
      typed.on(name, listener)
      return () => typed.off(name, listener)
    },
  }
}

const hookScript = fileURLToPath(
  new URL(`input/key-hook-process${process.platform === 'win32' ? '.windows' : ''}.ts`, import.meta.url),
)
