// Runs the checks that need no test runner, all at once.
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { stop } from './install.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
export const bin = (name) => join(root, 'node_modules', '.bin', name)

/** Runs one step. Its output appears only if it fails; a live step prints while it runs. */
export function step(name, command, args, { live = false, remedy = '' } = {}) {
  return new Promise((done) => {
    const startedAt = Date.now()
    const child = spawn(command, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] })
    const output = []
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', (data) => (live ? process.stdout.write(data) : output.push(data)))
    child.on('error', (error) => output.push(Buffer.from(`${error.message}\n`)))
    child.on('close', (code) => {
      const seconds = ((Date.now() - startedAt) / 1000).toFixed(1)
      if (code !== 0) process.stdout.write(Buffer.concat(output))
      console.log(code === 0 ? `ok      ${name} (${seconds} s)` : `FAILED  ${name} (${seconds} s)${remedy}`)
      done({ name, ok: code === 0 })
    })
  })
}

/** Checks the types of a project. What it has found out is kept, so that the next time only changes are checked. */
function checkTypes(name, compiler, project) {
  const memory = join(root, '.cache', 'types', `${name}.json`)
  return step(`types of ${name}`, bin(compiler), ['-p', project, '--incremental', '--tsBuildInfoFile', memory])
}

export const startChecks = () => [
  checkTypes('host and service', 'tsc', '.'),
  checkTypes('the flows', 'tsc', 'tests'),
  checkTypes('the client', 'vue-tsc', 'client'),
  step('lint', bin('oxlint'), []),
  step('loose ends', bin('tsx'), ['scripts/loose-ends/main.ts']),
  step('format', bin('oxfmt'), ['--check'], { remedy: ': npm run format' }),
]

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  if (!existsSync(bin('tsc')))
    stop('The packages that check the code are missing. Install them with:\n\n  npm run setup')
  const results = await Promise.all(startChecks())
  process.exit(results.every(({ ok }) => ok) ? 0 : 1)
}
