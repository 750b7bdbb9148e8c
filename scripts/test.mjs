// Everything that must hold before a change lands. The last lines name what failed.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const report = join(root, '.cache', 'tests.json')
const bin = (name) => join(root, 'node_modules', '.bin', name)

/** Runs one step; its output appears whole, also when several steps run side by side. */
function step(name, command, args) {
  return new Promise((done) => {
    const startedAt = Date.now()
    const child = spawn(command, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'], env: process.env })
    const output = []
    const live = name.startsWith('tests')
    for (const stream of [child.stdout, child.stderr])
      stream.on('data', (data) => (live ? process.stdout.write(data) : output.push(data)))
    child.on('error', (error) => output.push(Buffer.from(`${error.message}\n`)))
    child.on('close', (code) => {
      const seconds = ((Date.now() - startedAt) / 1000).toFixed(1)
      if (code !== 0) process.stdout.write(Buffer.concat(output))
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'}  ${name} (${seconds} s)`)
      done({ name, ok: code === 0 })
    })
  })
}

function testFigures() {
  if (!existsSync(report)) return { passed: 0, failed: 0, names: [] }
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
  const names = testResults.flatMap(({ name, status, assertionResults }) => {
    const file = name.slice(root.length + 1)
    const failed = assertionResults
      .filter((each) => each.status === 'failed')
      .map((each) => `${file}: ${each.fullName}`)
    return failed.length > 0 || status !== 'failed' ? failed : [`${file}: the file itself`]
  })
  return { passed: numPassedTests, failed: Math.max(numFailedTests, names.length), names }
}

mkdirSync(dirname(report), { recursive: true })
rmSync(report, { force: true })

const checks = await Promise.all([
  step('types of host and service', bin('tsc'), []),
  step('types of the flows', bin('tsc'), ['-p', 'tests']),
  step('types of the client', bin('vue-tsc'), ['-p', 'client']),
  step('lint', bin('oxlint'), []),
  step('format', bin('oxfmt'), ['--check']),
  step('production build', process.execPath, ['scripts/build.mjs']),
])
const tests = await step('tests', bin('vitest'), [
  'run',
  '--reporter=default',
  '--reporter=json',
  `--outputFile.json=${report}`,
])

const { passed, failed, names } = testFigures()
const broken = [...checks, tests].filter(({ ok }) => !ok).map(({ name }) => name)
console.log()
for (const name of [...broken, ...names]) console.log(`FAILED: ${name}`)
console.log(`${passed} passed, ${failed} failed`)
process.exit(broken.length > 0 ? 1 : 0)
