import { spawnSync } from 'node:child_process'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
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
  ['npm error code ENOTCACHED', /^The packages could not be downloaded/],
  ['npm error code E404', /E404\s+"npm ci" failed\.$/],
])('%s is told at once, not tried again', (output, told) => {
  addProgram('npm', `echo '${output}' >&2; exit 1`)
  const { status, stderr } = asUser(`runFetching('npm', ['ci'])`)
  expect(stderr).toMatch(told)
  expect(stderr).not.toContain('tried again')
  expect(status).toBe(1)
})

test.runIf(process.platform === 'linux').each([
  ['was broken off begins from scratch', [], 'ci'],
  ['is whole is only brought up to date', ['.package-lock.json'], 'install'],
])('an installation that %s', (_what, files, command) => {
  const project = join(programs, 'project')
  const names = 'desktop/runtime/browser/browser-names.json'
  for (const path of ['scripts', names]) cpSync(path, join(project, path), { recursive: true })
  mkdirSync(join(project, 'node_modules'))
  for (const file of ['package-lock.json', ...files.map((name) => join('node_modules', name))])
    writeFileSync(join(project, file), '{}')
  const asked = join(programs, 'asked')
  addProgram('npm', `[ "$1" = ping ] || echo "$1" >> '${asked}'`)
  const { status } = asUser(`
    const { updatePackages } = await import(${JSON.stringify(`file://${project}/scripts/update.mjs`)})
    await updatePackages()`)
  expect([status, readFileSync(asked, 'utf8')]).toEqual([0, `${command}\n`])
})
