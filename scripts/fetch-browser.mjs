// Fetches a browser for tests if this machine has none that they can use.
import { spawnSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { fileURLToPath } from 'node:url'
import { chromium } from 'playwright'
import { fetchedBrowser, findTestBrowser } from '../tests/browser.ts'
import { run, stop, stopAtObstacle } from './install.mjs'
import { trustingSystem } from './system-certificates.mjs'

// Acts only if `findTestBrowser` answers with `fetchedBrowser`. Then it downloads Chromium through
// Playwright's command line, puts a script that starts it at that path, and tries it once.
if (findTestBrowser() === fetchedBrowser) {
  const tool = fileURLToPath(import.meta.resolve('playwright/package.json').replace('package.json', 'cli.js'))
  console.log('This machine has no browser for the tests, so they get their own.')
  const { status, stderr } = spawnSync(process.execPath, [tool, 'install', '--no-shell', 'chromium'], {
    stdio: ['inherit', 'inherit', 'pipe'],
    encoding: 'utf8',
    env: trustingSystem(),
  })
  // `stopAtObstacle` sees the error output first, which is why that is piped. The general advice
  // follows only if it returns.
  if (status !== 0) {
    stopAtObstacle(stderr)
    stop('It could not be downloaded. Install Chromium, Chrome or Edge yourself, or name a browser in KESTOVA_BROWSER.')
  }
  mkdirSync(dirname(fetchedBrowser), { recursive: true })
  // Ubuntu allows the sandbox only to browsers that it knows.
  const script = `#!/bin/sh\nexec '${chromium.executablePath()}' --no-sandbox "$@"\n`
  writeFileSync(fetchedBrowser, script, { mode: 0o755 })
  // Even `--version` has to load the browser's libraries, so missing system packages show here,
  // before any test.
  if (spawnSync(fetchedBrowser, ['--version']).status !== 0) {
    const command = [process.execPath, tool, 'install-deps', 'chromium']
    // Root installs them directly, and others get the command to run. Windows has no `getuid`,
    // hence the `?.`.
    if (process.getuid?.() === 0) run(command[0], command.slice(1))
    else stop(`The tests' browser needs more system packages. Install them with:\n\n  sudo ${command.join(' ')}\n`)
  }
}
