import type { ChildProcessWithoutNullStreams } from 'node:child_process'
import { createInterface } from 'node:readline'
import type { Readable, Transform, Writable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { markHevc } from '../clips/hevc-mark.ts'
import { plainInputs } from './plain-inputs.ts'
import { closeInput, lastWords, runProcess, type ProcessOptions, type RunResult } from './run-process.ts'

/** What every media job lets its caller do while it runs. */
export interface JobControls {
  signal?: AbortSignal | undefined
  /** Hears the share that is done, 0 to 1. */
  onProgress?: ((share: number) => void) | undefined
}

/** Time that an encoding job may take for so much video. */
export const encodeTimeoutMs = (durationSec: number) =>
  Math.max(60_000, Math.ceil(Math.max(0, Number.isFinite(durationSec) ? durationSec : 0)) * 4000 + 30_000)

/** On a full disk some versions say this and still end as if all were well, with a file that nothing can play. */
const UNFINISHED_FILE = /Error (?:writing trailer|closing file)/

/** Runs ffmpeg to its end; see `runProcess`. */
export async function runFfmpeg(
  ffmpegPath: string,
  args: readonly string[],
  timeoutMs: number,
  label: string,
  options?: ProcessOptions,
): Promise<RunResult> {
  const result = await runProcess(ffmpegPath, plainInputs(args), timeoutMs, `ffmpeg ${label}`, options)
  if (UNFINISHED_FILE.test(result.stderrTail))
    throw new Error(`ffmpeg ${label} left an unfinished file: ${lastWords(result.stderrTail)}`)
  return result
}

/** The latest "time=00:01:02.50" of ffmpeg's progress line. */
function reachedSec(text: string) {
  const clock = /.*time=(\d+):(\d\d):(\d\d(?:\.\d+)?)/s.exec(text)
  return clock ? Number(clock[1]) * 3600 + Number(clock[2]) * 60 + Number(clock[3]) : undefined
}

/** The latest "frame=  120"; nothing for jobs without a picture. */
function framesWritten(text: string) {
  const count = /.*frame= *(\d+)/s.exec(text)?.[1]
  return count === undefined ? undefined : Number(count)
}

export interface MediaJob {
  args: readonly string[]
  timeoutMs: number
  label: string
  /** Length of the output, for the progress. */
  durationSec?: number | undefined
}

/** Runs a job whose product is a file, named last. */
export async function runJob(ffmpegPath: string, job: MediaJob, { signal, onProgress }: JobControls = {}) {
  const { args, timeoutMs, label, durationSec } = job
  const attach = (child: ChildProcessWithoutNullStreams) => {
    closeInput(child)
    child.stdout.resume()
    child.stderr.on('data', (text: string) => {
      const sec = reachedSec(text)
      if (sec !== undefined && durationSec) onProgress?.(Math.min(1, sec / durationSec))
    })
  }
  const { stderrTail } = await runFfmpeg(ffmpegPath, args, timeoutMs, label, { signal, attach })
  // The source is cut off: its header promises pictures that aren't there.
  if (framesWritten(stderrTail) === 0) throw new Error(`ffmpeg ${label} found no picture to write`)
  await markHevc(args.at(-1) ?? '')
  onProgress?.(1)
}

/** Waits until every task has ended. The first failure stops the others and is the one passed on. */
async function allOrStop(tasks: readonly Promise<unknown>[], stop: () => void) {
  const failures: unknown[] = []
  await Promise.all(
    tasks.map((task) =>
      task.catch((error) => {
        failures.push(error)
        stop()
      }),
    ),
  )
  if (failures.length > 0) throw failures[0]
}

const eitherSignal = (own: AbortController, signal?: AbortSignal) =>
  signal ? AbortSignal.any([own.signal, signal]) : own.signal

interface StreamingJob extends Pick<MediaJob, 'args' | 'timeoutMs' | 'label'> {
  /** Gets standard output as it comes. */
  consume(stdout: Readable): Promise<unknown>
  /** Gets standard error line by line. */
  onStderrLine?(line: string): void
}

/** Runs a job whose product is read while it runs. */
export async function runStreamingJob(ffmpegPath: string, job: StreamingJob, signal?: AbortSignal): Promise<void> {
  const { args, timeoutMs, label, consume, onStderrLine = () => {} } = job
  const stop = new AbortController()
  let consumed: Promise<unknown> = Promise.resolve()
  const run = runFfmpeg(ffmpegPath, args, timeoutMs, label, {
    signal: eitherSignal(stop, signal),
    attach: (child) => {
      closeInput(child)
      createInterface({ input: child.stderr }).on('line', onStderrLine)
      consumed = consume(child.stdout)
    },
  })
  await allOrStop([run, consumed], () => stop.abort())
}

interface TransformJob extends Pick<MediaJob, 'timeoutMs' | 'label'> {
  decodeArgs: readonly string[]
  transform: Transform
  encodeArgs: readonly string[]
}

/** Decodes with one ffmpeg, changes the raw stream on its way, and encodes it with another. */
export async function runTransformJob(ffmpegPath: string, job: TransformJob, signal?: AbortSignal): Promise<void> {
  const { decodeArgs, transform, encodeArgs, timeoutMs, label } = job
  const stop = new AbortController()
  const either = eitherSignal(stop, signal)
  const ends: { from?: Readable; to?: Writable } = {}
  const decode = runFfmpeg(ffmpegPath, decodeArgs, timeoutMs, `${label} decode`, {
    signal: either,
    attach: (child) => {
      closeInput(child)
      ends.from = child.stdout
    },
  })
  const encode = runFfmpeg(ffmpegPath, encodeArgs, timeoutMs, `${label} encode`, {
    signal: either,
    attach: (child) => {
      child.stdout.resume()
      ends.to = child.stdin
    },
  })
  const tasks: Promise<unknown>[] = [decode, encode]
  if (ends.from && ends.to) tasks.push(pipeline(ends.from, transform, ends.to))
  await allOrStop(tasks, () => stop.abort())
}
