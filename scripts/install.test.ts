/*
 * These tests run the installation scripts in a child Node process and judge them by its exit
 * status, its error output and what a fake npm noted. Small shell scripts in a temporary folder
 * play apt-get, snap and npm. `programs` holds that folder, new for each test, so a test has to
 * add its scripts before it starts the child.
 */
import { spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'

let programs: string
beforeEach(() => void (programs = mkdtempSync(join(tmpdir(), 'kestova-install-'))))
afterEach(() => rmSync(programs, { recursive: true, force: true }))

/**
 * A script can use only what the shell has built in, such as `case`, `echo` and `[`, because the
 * child's PATH leads nowhere else.
 */
const addProgram = (name: string, script: string) =>
  writeFileSync(join(programs, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })

/** Runs code as an ordinary user who has only these programs. */
function asUser(code: string) {
  // The code is passed with `-e` and has no file of its own, so the module is named by its full
  // URL.
  const tools = JSON.stringify(new URL('install.mjs', import.meta.url).href)
  // With the user id 1000, `provide` names the commands instead of installing, even where root
  // runs the tests.
  const module = `process.getuid = () => 1000; const { provide, runFetching } = await import(${tools}); ${code}`
  const env = { ...process.env, PATH: programs }
  // `stop` begins its message with a line break. Trimming it lets the patterns below use `^` for
  // the message itself.
  const { status, stderr } = spawnSync(process.execPath, ['--input-type=module', '-e', module], {
    env,
    encoding: 'utf8',
  })
  return { status, stderr: stderr.trim() }
}

const lists = '/var/lib/apt/lists'
/**
 * This is the condition in `offeredOf`. Without lists it counts every need as offered, so chromium
 * would appear in the apt command and not as a snap.
 */
const hasLists = existsSync(lists) && readdirSync(lists).some((name) => name.includes('_Packages'))

test.runIf(hasLists)('one command names what Ubuntu has in apt and what it has as a snap', () => {
  // The trial with both packages fails, so each is tried alone: chromium fails again and goes to
  // snap, while ffmpeg passes and stays with apt.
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

// The first three outputs match an obstacle. E404 matches neither an obstacle nor a passing
// failure, so it is printed with the command that failed.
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

/** A project with these files in its `node_modules`, and an npm that only notes what it is asked for. */
function createProject(files: Record<string, string>) {
  const project = join(programs, 'project')
  const names = 'desktop/runtime/browser/browser-names.json'
  // The sources are relative paths, so the tests have to be started from the project's root
  // folder.
  for (const path of ['scripts', names]) cpSync(path, join(project, path), { recursive: true })
  writeFileSync(join(project, 'package-lock.json'), '{}')
  for (const [name, content] of Object.entries(files)) {
    const file = join(project, 'node_modules', name)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, content)
  }
  const asked = join(programs, 'asked')
  // A `ping` leaves no note and succeeds. Any other call adds one line with its arguments and
  // succeeds, too, without installing anything.
  addProgram('npm', `[ "$1" = ping ] || echo "$*" >> '${asked}'`)
  return {
    /** Returns what npm was asked for. */
    update(options = {}) {
      // Old notes go first, so each update reports only its own calls.
      rmSync(asked, { force: true })
      const { status, stderr } = asUser(`
        const { updatePackages } = await import(${JSON.stringify(`file://${project}/scripts/update.mjs`)})
        await updatePackages(${JSON.stringify(options)})`)
      return { status, stderr, asked: existsSync(asked) ? readFileSync(asked, 'utf8') : '' }
    },
  }
}

// Both patterns span the whole note and `.` doesn't match a line break, so npm must have been
// asked exactly once.
test.runIf(process.platform === 'linux').each([
  ['was broken off begins from scratch', { '.any': '' }, /^ci .*--include=dev.*\n$/],
  ['is whole is only brought up to date', { '.package-lock.json': '{}' }, /^install .*--include=dev.*\n$/],
])('an installation that %s', (_what, files, asked) => {
  expect(createProject(files).update()).toMatchObject({ status: 0, asked: expect.stringMatching(asked) })
})

test.runIf(process.platform === 'linux')(
  'where no database opens, a start tries once to mend that, and tests try each time and say so',
  () => {
    // This is the hash of the `{}` that `createProject` writes as the lock file, so the packages
    // count as current and only the second word differs.
    const lock = createHash('sha256').update('{}').digest('hex')
    const project = createProject({
      '.installed-lock': `${lock} of-another-node`,
      'better-sqlite3/index.js': `module.exports = class { constructor() { throw new Error('made for another Node') } }`,
    })
    const mended = 'rebuild better-sqlite3 --ignore-scripts=false\n'
    expect(project.update()).toMatchObject({ status: 0, asked: mended })
    expect(project.update()).toMatchObject({ status: 0, asked: '' })
    const forTests = project.update({ isForTests: true })
    expect(forTests).toMatchObject({
      status: 1,
      asked: mended,
      stderr: expect.stringContaining('could not be compiled'),
    })
  },
)
