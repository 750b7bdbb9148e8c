import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, relative } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { MessageChannel, type MessagePort, Worker } from 'node:worker_threads'
import { buildFolder, isBuilt } from './build-folder.ts'

const project = fileURLToPath(new URL('../..', import.meta.url))

/** Where the build has put a TypeScript file of this program; undefined when this process itself runs from source. */
function builtFile(script: string): string | undefined {
  const built = join(buildFolder, 'program', relative(project, script).replace(/\.ts$/, '.js'))
  return isBuilt && existsSync(built) ? built : undefined
}

/** How to run a file of this program as a child process. */
export function nodeCommand(script: string): { command: string; args: string[] } {
  const built = builtFile(script)
  if (built) return { command: process.execPath, args: [built] }
  const loader = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
  return { command: process.execPath, args: ['--import', loader, script] }
}

const THREAD_END_MS = 1000
/** Running threads, each with the port over which it is asked to end. */
const threads = new Map<Worker, MessagePort>()

/** Runs a file of this program beside this process's own work. */
export function startThread(script: string): Worker {
  const { port1: line, port2: end } = new MessageChannel()
  line.unref()
  const thread = new Worker(threadCode(script), { eval: true, workerData: end, transferList: [end] })
  threads.set(thread, line)
  return thread.once('exit', () => threads.delete(thread))
}

/**
 * Asks a thread to end, and waits for it. Terminating it in the middle of a model's native code would crash the whole
 * process.
 */
export async function endThread(thread: Worker): Promise<void> {
  const line = threads.get(thread)
  if (!line) return
  const ended = new Promise<void>((resolve) => void thread.once('exit', () => resolve()))
  line.postMessage('end', [])
  await ended
}

/** Ends this process. A thread that is stuck inside a library would hold it up for ever, so it is then killed. */
export async function exitProcess(): Promise<never> {
  const ended = Promise.all([...threads.keys()].map(endThread))
  const isStuck = await Promise.race([ended.then(() => false), delay(THREAD_END_MS, true)])
  if (isStuck) process.kill(process.pid, 'SIGKILL')
  process.exit()
}

function threadCode(script: string) {
  const endsWhenAsked = `require('node:worker_threads').workerData.once('message', () => process.exit()).unref()`
  const built = builtFile(script)
  const file = JSON.stringify(pathToFileURL(built ?? script).href)
  if (built) return `${endsWhenAsked}; import(${file})`
  // `tsx` lets this process load TypeScript, but not its threads. They need it registered again.
  const loader = JSON.stringify(import.meta.resolve('tsx/esm/api'))
  return `${endsWhenAsked}; import(${loader}).then(({ register }) => (register(), import(${file})))`
}
