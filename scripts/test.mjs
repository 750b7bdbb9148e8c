// Runs everything that must pass before a change is committed. The last lines name what failed.
import { startChecks, step } from './check.mjs'
import { conclude, runTests } from './run-tests.mjs'

const checks = await Promise.all([...startChecks(), step('production build', process.execPath, ['scripts/build.mjs'])])
const tests = await runTests('tests')
conclude(
  [tests],
  checks.filter(({ ok }) => !ok).map(({ name }) => name),
)
