/*
 * Starts real child processes under chosen program names and checks what describeProcess says of
 * each.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { expect, test } from 'vitest'
import { describeProcess } from './process-details.ts'

test.each([
  ['Rocket.exe', true],
  ['RocketLauncher.exe', false],
  ['UnityCrashHandler64.exe', false],
])('%s, started by a game launcher, is a game: %s', async (name, isGame) => {
  // Node itself runs here, idle; argv0 and SteamAppId alone make it look launched.
  const program = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 60_000)'], {
    argv0: name,
    env: { SteamAppId: '42' },
  })
  await once(program, 'spawn')
  expect(await describeProcess(program.pid ?? 0)).toMatchObject({ executable: name, isGame })
  program.kill()
})
