// Writes down what a run of the test runner found, for `run-tests.mjs`.
import { writeFileSync } from 'node:fs'
import { basename } from 'node:path'

const ended = new Set(['passed', 'failed', 'skipped'])
const reasonOf = ({ message }) => message.split('\n')[0]

/** Failed tests, and what failed around them: loading the file, or what several tests begin or end with. */
function failuresOf(module) {
  const { children } = module
  if (!ended.has(module.state())) return ['it did not end']
  const around = [module, ...children.allSuites()].flatMap((group) =>
    group.errors().map((error) => [group.fullName, reasonOf(error)]),
  )
  const tests = [...children.allTests('failed')].map((test) => [test.fullName, reasonOf(test.result().errors[0])])
  return [...around, ...tests].map(([name, reason]) => (name ? `${name}: ${reason}` : reason))
}

/** Nobody knows which test has caused it, only which file was running. */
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
