// Writes the results of a test run into a file for `run-tests.mjs`.
import { writeFileSync } from 'node:fs'
import { basename } from 'node:path'
import { stripVTControlCharacters } from 'node:util'

const ended = new Set(['passed', 'failed', 'skipped'])

/** The first line of an error. Playwright says only further down what it waited for. */
function reasonOf({ message }) {
  const [first, ...others] = stripVTControlCharacters(message).split('\n')
  const awaited = others.find((line) => line.includes('- waiting for '))
  return awaited ? `${first} ${awaited.trim()}` : first
}

/** Failed tests, and errors around them: while the file was loaded, or in what runs before and after its tests. */
function failuresOf(module) {
  const { children } = module
  if (!ended.has(module.state())) return ['it did not end']
  const around = [module, ...children.allSuites()].flatMap((group) =>
    group.errors().map((error) => [group.fullName, reasonOf(error)]),
  )
  const tests = [...children.allTests('failed')].map((test) => [test.fullName, reasonOf(test.result().errors[0])])
  return [...around, ...tests].map(([name, reason]) => (name ? `${name}: ${reason}` : reason))
}

/** An error outside of any test. Only the file that was running is known, not the test. */
const outsideTests = (error) =>
  error.VITEST_TEST_PATH ? `${reasonOf(error)} (while ${basename(error.VITEST_TEST_PATH)} ran)` : reasonOf(error)

export default class TestReport {
  onInit({ config }) {
    this.file = config.outputFile
  }

  onTestRunEnd(modules, errors) {
    const files = modules.map((module) => ({
      path: module.moduleId,
      project: module.project.name,
      passed: [...module.children.allTests('passed')].length,
      failures: failuresOf(module),
    }))
    writeFileSync(this.file, JSON.stringify({ files, errors: errors.map(outsideTests) }))
  }
}
