import { spawnSync } from 'node:child_process'
import { existsSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

let programs: string
beforeEach(() => void (programs = mkdtempSync(join(tmpdir(), 'kestova-install-'))))
afterEach(() => rmSync(programs, { recursive: true, force: true }))

const addProgram = (name: string, script: string) =>
  writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

/** Runs code as an ordinary user who has only these programs. */
function asUser(code: string) {
  const tools = JSON.stringify(new URL('install.mjs', import.meta.url).href)
  const module = `process.getuid = () => 1000; const { provide, runFetching } = await import(${tools}); ${code}`
  const env = { ...process.env, PATH: programs }
  const { status, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', module], {
    env,
    encoding: 'utf8',
  })
  return { status, stderr: stderr.trim() }
}

const lists = '/var/lib/apt/lists'
const hasLists = existsSync(lists) && readdirSync(lists).some((name) => name.includes('_Packages'))

test.runIf(hasLists)('one command names what Ubuntu has in apt and what it has as a snap', () => {
  addProgram('apt-get', 'case "$*" in *chromium*) exit 100 ;; esac')
  addProgram('snap', '')
  const { status, stderr } = asUser(`
    const isThere = () => false
    provide([
      { name: 'a browser', debian: 'chromium', snap: 'chromium', isVital: true, isThere },
      { name: 'ffmpeg', debian: 'ffmpeg', isVital: true, isThere },
      { name: 'make', debian: 'make', isThere: () => true },
    ])`)
  expect(stderr.split('\n').at(-1)).toBe(
    '  sudo apt-get update; sudo apt-get install -y --no-install-recommends ffmpeg; sudo snap install chromium',
  )
  expect(status).toBe(1)
})

test.runIf(process.platform === 'linux').each([
  ['npm error code ENOSPC', /^The disk is full/],
  ['npm error code SELF_SIGNED_CERT_IN_CHAIN', /certificate that is not trusted/],
  ['npm error code E404', /E404\s+"npm ci" failed\.$/],
])('%s is told at once, not tried again', (output, told) => {
  addProgram('npm', `echo '${output}' >&2; exit 1`)
  const { status, stderr } = asUser(`runFetching('npm', ['ci'])`)
  expect(stderr).toMatch(told)
  expect(stderr).not.toContain('tried again')
  expect(status).toBe(1)
})
