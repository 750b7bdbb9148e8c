import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, relative } from 'node:path'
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

/** Runs a file of this program beside this process's own work. */
export function startThread(script: string): Worker {
  const built = builtFile(script)
  if (built) return new Worker(built)
  // What reads TypeScript for a process leaves its threads out.
  const [loader, file] = [import.meta.resolve('tsx/esm/api'), pathToFileURL(script).href].map((url) =>
    JSON.stringify(url),
  )
  return new Worker(`import(${loader}).then(({ register }) => (register(), import(${file})))`, { eval: true })
}
