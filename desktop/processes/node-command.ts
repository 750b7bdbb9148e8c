import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join, relative } from 'node:path'
import { fileURLToPath, pathToFileURL } from 'node:url'

const project = fileURLToPath(new URL('../..', import.meta.url))
const builtPrograms = join(project, 'dist', 'program')

/** How to run a TypeScript file of this program as a child process: the built one when this process was built too. */
export function nodeCommand(script: string): { command: string; args: string[] } {
  const built = join(builtPrograms, relative(project, script).replace(/\.ts$/, '.js'))
  if (process.argv[1]?.startsWith(builtPrograms) && existsSync(built))
    return { command: process.execPath, args: [built] }
  const loader = pathToFileURL(createRequire(import.meta.url).resolve('tsx')).href
  return { command: process.execPath, args: ['--import', loader, script] }
}
