// Runs tests, some of them a second time if they fail, and ends with a list of what failed and what needed two tries.
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { fileURLToPath } from 'node:url'
import { bin, step } from './check.mjs'

const root = join(dirname(fileURLToPath(import.meta.url)), '..')
const reporter = join(root, 'scripts', 'test-report.mjs')
/** These tests start whole programs, which may be late on a busy machine. A real fault fails both times. */
const triedAgain = new Set(['service', 'machine', 'flows', 'windows'])
/** If more files fail than this, the cause is not a busy machine, so none is run again. */
const MOST_TRIED_AGAIN = 10

async function runOnce(name, args) {
  const report = join(root, '.cache', `${name.replaceAll(/\W+/g, '-')}.json`)
  mkdirSync(dirname(report), { recursive: true })
  rmSync(report, { force: true })
  const reporters = ['--reporter=default', `--reporter=${reporter}`, `--outputFile=${report}`]
  const { ok } = await step(name, bin('vitest'), ['run', ...reporters, ...args], { live: true })
  if (!existsSync(report)) return { files: [], errors: ['the run broke off'] }
  const { files, errors } = JSON.parse(readFileSync(report, 'utf8'))
  const isExplained = ok || errors.length > 0 || files.some(({ failures }) => failures.length > 0)
  return { files, errors: isExplained ? errors : ['the run ended with an error'] }
}

const failuresOf = (files) =>
  files.flatMap(({ path, failures }) => failures.map((failure) => `${relative(root, path)}: ${failure}`))

/**
 * Runs whole files again, so that each flow begins with a fresh program. Tests that were `chosen` by arguments for the
 * test runner get one try.
 */
export async function runTests(name, { options = [], chosen = [] } = {}) {
  const first = await runOnce(name, [...options, ...chosen])
  const failed = first.files.filter(({ project, failures }) => triedAgain.has(project) && failures.length > 0)
  const isWorthIt = chosen.length === 0 && failed.length > 0 && failed.length <= MOST_TRIED_AGAIN
  const paths = failed.map(({ path }) => path)
  const second = isWorthIt ? await runOnce(`${name}, second try`, [...options, ...paths]) : { files: [], errors: [] }

  const secondOf = (file) => second.files.find(({ path }) => path === file.path)
  const last = first.files.map((file) => secondOf(file) ?? file)
  return {
    passed: last.reduce((sum, { passed }) => sum + passed, 0),
    late: failuresOf(failed.filter((file) => secondOf(file)?.failures.length === 0)),
    failures: [...failuresOf(last), ...[...first.errors, ...second.errors].map((error) => `${name}: ${error}`)],
  }
}

/** Prints what failed and what needed two tries, then ends this process. */
export function conclude(runs, brokenSteps = []) {
  const late = runs.flatMap((run) => run.late)
  const failures = [...brokenSteps, ...runs.flatMap((run) => run.failures)]
  console.log()
  for (const line of late) console.log(`SECOND TRY: ${line}`)
  for (const line of failures) console.log(`FAILED: ${line}`)
  const passed = runs.reduce((sum, run) => sum + run.passed, 0)
  console.log(`${passed} passed, ${failures.length} failed`)
  process.exit(failures.length > 0 ? 1 : 0)
}
