import { spawn, type ChildProcessWithoutNullStreams } from 'node:child_process'
import { isRecord } from '../../../shared/is-record.ts'
import { parseJson } from '../../../shared/parse-json.ts'
import {
  createLineSplitter,
  createRestartBudget,
  stopAndWait as waitForEnd,
  type SidecarProgram,
} from '../../platform/sidecar-process.ts'

const STOP_TIMEOUT_MS = 3_000

/** A program beside the host that speaks one JSON object a line, and is started again when it dies. */
export interface SupervisedChild {
  start(): void
  stop(): void
  /** Ends once the program has gone; one that does not listen is killed. */
  stopAndWait(timeoutMs?: number): Promise<void>
  isRunning(): boolean
  /** The callback hears of a message that could not be written. */
  send(message: object, onFailure?: (error: Error) => void): void
}

interface SupervisedChildOptions {
  /** Called at each start, as an update may have added the program. */
  locate: () => SidecarProgram
  extraArgs?: readonly string[]
  /** Of its lines in the log, such as "[capture]". */
  tag: string
  /** What the log calls the program. */
  name: string
  consequences: { missing: string; givenUp: string }
  logsRestarts?: boolean
  onMessage: (message: Readonly<Record<string, unknown>>) => void
  onStarted?: () => void
  /** The program has ended, or is being ended. */
  onEnded?: (how: 'stopped' | 'exited') => void
  /** It won't be started again until somebody calls `start`. */
  onUnavailable?: () => void
}

export function createSupervisedChild(options: SupervisedChildOptions): SupervisedChild {
  const { locate, extraArgs = [], tag, name, consequences, logsRestarts = false, onMessage } = options
  const { onStarted, onEnded, onUnavailable } = options
  const budget = createRestartBudget()
  let child: ChildProcessWithoutNullStreams | undefined
  let startedAt = 0
  let restart: NodeJS.Timeout | undefined

  function takeLine(line: string) {
    const message = parseJson(line)
    if (isRecord(message)) onMessage(message)
    else console.warn(`${tag} unparseable line: ${line}`)
  }

  function run() {
    const { found, path, command, args } = locate()
    if (!found) {
      console.warn(`${tag} ${name} binary not found at ${path}; ${consequences.missing}`)
      onUnavailable?.()
      return
    }
    const started = spawn(command, [...args, ...extraArgs], { windowsHide: true })
    child = started
    startedAt = performance.now()
    const splitLines = createLineSplitter(takeLine)
    started.stdout.setEncoding('utf8').on('data', (chunk: string) => child === started && splitLines(chunk))
    started.stderr.setEncoding('utf8').on('data', (text: string) => console.warn(`${tag} ${text.trimEnd()}`))
    started.stdin.on('error', (error) => console.warn(`${tag} could not write to the ${name}`, error))
    started.on('error', (error) => {
      console.warn(`${tag} ${name} process error`, error)
      if (started.pid === undefined) exited(started)
    })
    started.on('exit', (code) => {
      console.log(`${tag} ${name} exited (code ${code})`)
      exited(started)
    })
    onStarted?.()
  }

  function exited(ended: ChildProcessWithoutNullStreams) {
    if (child !== ended) return
    child = undefined
    onEnded?.('exited')
    const delay = budget.next(performance.now() - startedAt)
    if (delay === undefined) {
      console.warn(`${tag} the ${name} exited ${budget.spent + 1} times in a row; ${consequences.givenUp}`)
      onUnavailable?.()
      return
    }
    if (logsRestarts) console.log(`${tag} restarting the ${name} in ${delay} ms (attempt ${budget.spent} of 5)`)
    restart = setTimeout(() => {
      run()
      if (logsRestarts && child) console.log(`${tag} ${name} restarted`)
    }, delay)
    restart.unref()
  }

  function release() {
    clearTimeout(restart)
    const released = child
    child = undefined
    if (released) onEnded?.('stopped')
    return released
  }

  return {
    start() {
      if (child) return
      clearTimeout(restart)
      run()
    },
    stop: () => void release()?.kill(),
    stopAndWait: (timeoutMs = STOP_TIMEOUT_MS) => waitForEnd(release(), timeoutMs),
    isRunning: () => child !== undefined,
    send(message, onFailure) {
      child?.stdin.write(`${JSON.stringify(message)}\n`, (error) => {
        if (error) onFailure?.(error)
      })
    },
  }
}
