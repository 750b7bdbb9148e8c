import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, relative } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { fileURLToPath, pathToFileURL } from 'node:url'
import { Worker } from 'node:worker_threads'

const project = fileURLToPath(new URL('../..', import.meta.url))
const builtPrograms = join(project, 'dist', 'program')

/** The built form of a TypeScript file of this program, when this process was built too. */
function builtFile(script: string): string | undefined {
  const built = join(builtPrograms, relative(project, script).replace(/\.ts$/, '.js'))
  return process.argv[1]?.startsWith(builtPrograms) && existsSync(built) ? built : undefined
}

/** How to run a file of this program as a child process. */
export function nodeCommand(script: string): { command: string; args: string[] } {
  const built = builtFile(script)
  if (built) return { command: process.execPath, args: [built] }
  const loader = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
  return { command: process.execPath, args: ['--import', loader, script] }
}

const THREAD_END_MS = 1000
const threads = new Set<Worker>()

/** Runs a file of this program beside this process's own work. */
export function startThread(script: string): Worker {
  const thread = openThread(script)
  threads.add(thread)
  return thread.once('exit', () => threads.delete(thread))
}

/** Ends this process. A thread that is stuck inside a library would hold it up for ever, so it is then killed. */
export async function exitProcess(): Promise<never> {
  const ended = Promise.all([...threads].map((thread) => thread.terminate()))
  const isStuck = await Promise.race([ended.then(() => false), delay(THREAD_END_MS, true)])
  if (isStuck) process.kill(process.pid, 'SIGKILL')
  process.exit()
}

function openThread(script: string) {
  const built = builtFile(script)
  if (built) return new Worker(built)
  // What reads TypeScript for a process leaves its threads out.
  const [loader, file] = [import.meta.resolve('tsx/esm/api'), pathToFileURL(script).href].map((url) =>
    JSON.stringify(url),
  )
  return new Worker(`import(${loader}).then(({ register }) => (register(), import(${file})))`, { eval: true })
}
