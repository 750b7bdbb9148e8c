// Everything that must hold before a change lands. The last lines name what failed.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { bin, startChecks, step } from './check.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const report = join(root, '.cache', 'tests.json')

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

const checks = await Promise.all([...startChecks(), step('production build', process.execPath, ['scripts/build.mjs'])])
const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
const tests = await step('tests', bin('vitest'), ['run', ...reporters], { live: true })

const { passed, failed, names } = testFigures()
const broken = [...checks, tests].filter(({ ok }) => !ok).map(({ name }) => name)
console.log()
for (const name of [...broken, ...names]) console.log(`FAILED: ${name}`)
console.log(`${passed} passed, ${failed} failed`)
process.exit(broken.length > 0 ? 1 : 0)
