import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { findProgram } from '../../processes/find-program.ts'
import { findRegistration } from './registration.ts'

vi.setConfig({ testTimeout: 20_000 })
afterEach(() => void vi.unstubAllEnvs())

test.runIf(findProgram('xdg-open'))('the system starts the program with a link, its arguments untouched', async () => {
  const home = newTempFolder('home')
  for (const [name, folder] of [
    ['XDG_CONFIG_HOME', 'config'],
    ['XDG_DATA_HOME', 'data'],
  ] as const) {
    mkdirSync(join(home, folder))
    vi.stubEnv(name, join(home, folder))
  }
  vi.stubEnv('DISPLAY', ':0') // asked for, not used
  vi.stubEnv('XDG_CURRENT_DESKTOP', '')
  const heard = join(home, 'heard.json')
  const program = join(home, 'program.cjs')
  writeFileSync(program, `require('node:fs').writeFileSync('${heard}', JSON.stringify(process.argv.slice(2)))`)
  const registration = await findRegistration([process.execPath, program, '--from-link'], [], home)
  expect(await registration.registerLinkScheme('kestova-desktop')).toBe(true)

  const link = 'kestova-desktop://callback?code=a%20b&state=$(touch%20x)'
  spawnSync('xdg-open', [link])
  await vi.waitUntil(() => existsSync(heard) && readFileSync(heard, 'utf8') !== '', { timeout: 15_000 })
  expect(JSON.parse(readFileSync(heard, 'utf8'))).toEqual(['--from-link', link])
})
