import type { ChildProcess, ChildProcessWithoutNullStreams } from 'node:child_process'
import { killProcess, lowerPriority, startProcess, type StartOptions } from '../../processes/start-process.ts'

export interface ProcessOptions extends StartOptions {
  signal?: AbortSignal | undefined
  /** Collects standard output, and fails the run when there is more. */
  maxBytes?: number | undefined
  /** How much of standard error is kept. */
  tailChars?: number | undefined
  /** Called with the started process before any output; its standard input is then the caller's to end. */
  attach?: ((child: ChildProcessWithoutNullStreams) => void) | undefined
}

export interface RunResult {
  stdout: Buffer
  stderrTail: string
}

/** How long a killed process may take to let go of its files before the run is settled without it. */
const KILL_GRACE_MS = 2000
/** How much of what a program said stands in its failure. */
const SHOWN_TAIL_CHARS = 300

/** The end of what a program said. A full disk is named even where an encoder's statistics follow it. */
export function lastWords(stderrTail: string): string {
  const end = stderrTail.trim().slice(-SHOWN_TAIL_CHARS)
  const [diskFull = ''] = /No space left on device/.exec(stderrTail) ?? []
  return end.includes(diskFull) ? end : `${diskFull} … ${end}`
}

const liveJobs = new Set<ChildProcess>()

/** Whether a job is running that shouldn't be interrupted. */
export const anyMediaJobRunning = () => liveJobs.size > 0

export function killAllMediaJobs() {
  for (const child of liveJobs) killProcess(child)
  liveJobs.clear()
}

/** Leaves standard input and output to nobody: a program that waits for keys gets none. */
export function closeInput(child: ChildProcessWithoutNullStreams) {
  child.stdin.on('error', () => {}).end()
}

/**
 * Runs a program in the background to its end. The name stands in its failures. When the promise rejects, the program
 * has ended and its files are free.
 */
export function runProcess(
  program: string,
  args: readonly string[],
  timeoutMs: number,
  name: string,
  { signal, maxBytes, tailChars = 2000, attach, ...startOptions }: ProcessOptions = {},
): Promise<RunResult> {
  return new Promise((resolve, reject) => {
    if (signal?.aborted) {
      reject(new Error(`${name} was cancelled`))
      return
    }
    const child = startProcess(program, args, startOptions)
    let output: Buffer[] = []
    let outputBytes = 0
    let stderrTail = ''
    let failure: Error | undefined

    liveJobs.add(child)
    lowerPriority(child)

    function stop(reason: string) {
      if (failure) return
      failure = new Error(`${name} ${reason}`)
      output = []
      killProcess(child)
      setTimeout(() => settle(null), KILL_GRACE_MS).unref()
    }
    const abort = () => stop('was cancelled')
    const timeout = setTimeout(() => stop('timed out'), timeoutMs)
    signal?.addEventListener('abort', abort)

    function settle(code: number | null) {
      clearTimeout(timeout)
      signal?.removeEventListener('abort', abort)
      liveJobs.delete(child)
      if (failure) reject(failure)
      else if (code === 0) resolve({ stdout: Buffer.concat(output), stderrTail })
      else reject(new Error(`${name} exited ${code}: ${lastWords(stderrTail)}`))
    }

    child.on('error', (error) => {
      failure ??= error
      settle(null)
    })
    child.on('close', settle)
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      stderrTail = (stderrTail + text).slice(-tailChars)
    })
    if (maxBytes !== undefined)
      child.stdout.on('data', (chunk: Buffer) => {
        outputBytes += chunk.length
        if (outputBytes > maxBytes) stop(`exceeded ${maxBytes} bytes of output`)
        else if (!failure) output.push(chunk)
      })
    if (attach) attach(child)
    else {
      closeInput(child)
      if (maxBytes === undefined) child.stdout.resume()
    }
  })
}
