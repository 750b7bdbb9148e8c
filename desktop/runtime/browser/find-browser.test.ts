import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { startBrowser } from './browser-process.ts'
import { findBrowser } from './find-browser.ts'

const realBrowser = findBrowser()
let home: string
let programs: string

const addProgram = (name: string, script = '') => {
  const path = join(programs, name)
  writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  return path
}

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'kestova-browsers-'))
  programs = join(home, 'programs')
  mkdirSync(programs)
  vi.stubEnv('KESTOVA_BROWSER', '')
  vi.stubEnv('HOME', home)
  vi.stubEnv('PATH', `${programs}:${process.env['PATH']}`)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
})

test.runIf(process.platform === 'linux')('every other browser is preferred to a snap', () => {
  vi.stubEnv('PATH', programs)
  symlinkSync(addProgram('snap'), join(programs, 'chromium'))
  addProgram('chromium-browser', 'exec /snap/bin/chromium "$@"')
  // Both count as snaps, the link by the path it resolves to and the script by its text, so the
  // first one found is taken.
  expect(findBrowser()).toBe(join(programs, 'chromium'))
  const chrome = addProgram('google-chrome')
  expect(findBrowser()).toBe(chrome)
})

test.runIf(process.platform === 'linux')('a snap starts, though it may not write to hidden folders', async () => {
  // Hands over to the real browser only if the profile lies below the snap's own folder; with
  // another path it ends with 21 and starts nothing.
  const snap = addProgram(
    'snap',
    `case "$*" in *--user-data-dir=${home}/snap/chromium/common/*) exec '${realBrowser}' "$@" ;; esac
echo 'Failed to create a ProcessSingleton' >&2; exit 21`,
  )
  symlinkSync(snap, join(programs, 'chromium'))
  const browser = await startBrowser({
    executable: join(programs, 'chromium'),
    profileFolder: join(home, '.config', 'Kestova', 'browser'),
    proxyPort: 1,
    openToTests: false,
    extraFlags: ['--headless=new', '--ozone-platform=headless'],
  })
  expect(browser.product).toContain('/')
  await browser.stop()
})
