// Brings a fresh clone, or one whose packages are out of date, to the point where Kestova runs, or with the argument
// `tests`, to where its tests do. Plain Node, no packages.
import { spawnSync } from 'node:child_process'
import { provide, stop } from './install.mjs'
import { isProgram, needsOfStart, needsOfTests } from './system-needs.mjs'
import { updatePackages } from './update.mjs'

const [major, minor] = process.versions.node.split('.').map(Number)
if (major < 20 || (major === 20 && minor < 19)) {
  console.error(`Kestova needs Node 20.19 or newer; this is ${process.versions.node}.`)
  process.exit(1)
}
const isForTests = process.argv[2] === 'tests'
const browser = process.env.KESTOVA_BROWSER
if (browser && ![browser, `${browser}.exe`].some(isProgram)) stop(`KESTOVA_BROWSER names no program: ${browser}`)
if (process.platform === 'linux') provide(isForTests ? needsOfTests : needsOfStart, { isStrict: isForTests })
if (!(await updatePackages({ isForTests }))) process.exit(1)
if (isForTests) {
  const args = ['--import', 'tsx', 'scripts/fetch-browser.mjs']
  process.exitCode = spawnSync(process.execPath, args, { stdio: 'inherit' }).status ?? 1
}
