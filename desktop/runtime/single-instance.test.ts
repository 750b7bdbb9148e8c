/*
 * Checks that one start per folder wins the claim and that later starts get their arguments to it.
 * Most tests play several starts inside one process by calling `createSingleInstance` repeatedly
 * on the same folder; each call has its own id and state, and they meet only through that folder
 * and its socket. The first must have finished claiming before the next one calls, except in the
 * last test, where the race is the point.
 */
import { spawnSync } from 'node:child_process'
import { chmodSync, chownSync, existsSync, readdirSync, statSync } from 'node:fs'
import { connect } from 'node:net'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { newTempFolder } from '../files/test/temp-folder.ts'
import { createSingleInstance } from './single-instance.ts'

const newFolder = () => newTempFolder('instance')

test('a second start hands its arguments over, also when nobody listens yet', async () => {
  const folder = newFolder()
  const first = createSingleInstance(folder, [], '/my games/kestova')
  expect(await first.claim()).toBe(true)
  const second = createSingleInstance(folder, ['kestova-desktop://clips'])
  expect(await second.claim()).toBe(false)
  // The path follows the 36-character id in the first instance's answer. On Windows the caller
  // drops the pipe before reading any answer, so it learns no folder.
  expect(second.runningFrom()).toBe(process.platform === 'win32' ? undefined : '/my games/kestova')

  const heard = vi.fn<(startArguments: readonly string[]) => void>()
  // Registering empties the queue of early starts, so the clips link is heard before `--hidden`.
  first.onSecondStart(heard)
  expect(await createSingleInstance(folder, ['--hidden']).claim()).toBe(false)
  expect(heard.mock.calls).toEqual([[['kestova-desktop://clips']], [['--hidden']]])

  first.release()
  expect(await createSingleInstance(folder, []).claim()).toBe(true)
})

test.runIf(process.platform !== 'win32')(
  'other accounts cannot enter the folder, even if they once could',
  async () => {
    const folder = newFolder()
    // Creating a folder that already exists leaves its mode alone, so only the explicit chmod in
    // `claim` can turn 0755 into 0700.
    chmodSync(folder, 0o755)
    await createSingleInstance(folder, []).claim()
    expect(statSync(folder).mode & 0o777).toBe(0o700)
  },
)

/** An account without any rights. */
const NOBODY = 65_534

/** Some builds of Node, such as Debian's, refuse it even to root. */
function mayChangeAccount() {
  try {
    process.seteuid?.(0)
    return process.getuid?.() === 0
  } catch {
    return false
  }
}

test.runIf(mayChangeAccount())('a start whose rights do not reach the first one still brings its link', async () => {
  const folder = newFolder()
  const first = createSingleInstance(folder, [])
  await first.claim()
  const heard = vi.fn<(startArguments: readonly string[]) => void>()
  first.onSecondStart(heard)
  // The folder changes hands but the socket stays root's. The second start may therefore write a
  // letter there, while its connection is refused for lack of rights.
  chownSync(folder, NOBODY, NOBODY)
  process.seteuid?.(NOBODY)
  try {
    expect(await createSingleInstance(folder, ['--hidden', 'kestova-desktop://clips']).claim()).toBe(false)
  } finally {
    // Works because only the effective user was changed; the real one is still root.
    process.seteuid?.(0)
  }
  expect(heard.mock.calls).toEqual([[['kestova-desktop://clips']]])
  expect(readdirSync(folder)).toEqual(['instance.sock'])
})

test.runIf(process.platform !== 'win32')('a start that gives up does not take the first one along', async () => {
  const folder = newFolder()
  const first = createSingleInstance(folder, [])
  await first.claim()
  const heard = new Promise((resolve) => first.onSecondStart(resolve))
  const impatient = connect(join(folder, 'instance.sock'))
  // The line is complete, so it counts as a start, but the caller is gone before the reply can be
  // read.
  impatient.write('{"from":"it","startArguments":["--hidden"]}\n', () => impatient.destroy())
  expect(await heard).toEqual(['--hidden'])
  expect(await createSingleInstance(folder, []).claim()).toBe(false)
})

test.runIf(process.platform !== 'win32')('a place that cannot be taken is no second start', async () => {
  vi.stubEnv('XDG_RUNTIME_DIR', join(newFolder(), 'missing'))
  // The long path moves the socket to the runtime folder, which does not exist. That error is not
  // `EADDRINUSE`, so `claim` rejects instead of answering false.
  const folder = join(newFolder(), 'a'.repeat(100)) // too long for a socket of its own
  await expect(createSingleInstance(folder, []).claim()).rejects.toThrow('missing')
  vi.unstubAllEnvs()
})

test.runIf(process.platform !== 'win32')('exactly one of several starts takes over from a killed one', async () => {
  const folder = newFolder()
  const socket = join(folder, 'instance.sock')
  // SIGKILL leaves no chance to clean up, so the socket file stays with nobody behind it:
  // listening finds it taken, connecting is refused.
  const killed = `require('node:net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', killed])
  expect(existsSync(socket)).toBe(true)

  const starts = Array.from({ length: 4 }, (_, index) => createSingleInstance(folder, [`${index}`]))
  const claims = await Promise.all(starts.map((start) => start.claim()))
  expect(claims.filter(Boolean)).toHaveLength(1)
  expect(await createSingleInstance(folder, []).claim()).toBe(false)
})
