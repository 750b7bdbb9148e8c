import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { findProgram } from '../../processes/find-program.ts'
import { autostartFile } from './desktop-entry.ts'
import { findRegistration, HIDDEN_START } from './registration.ts'

const LINK = 'kestova-desktop://callback?code=a%20b&state=$(touch%20x)'
let home: string
beforeEach(() => {
  home = newTempFolder('jörg')
  for (const name of ['XDG_CONFIG_HOME', 'XDG_DATA_HOME']) {
    vi.stubEnv(name, join(home, name))
    mkdirSync(join(home, name))
  }
  vi.stubEnv('DISPLAY', ':0') // asked for, not used
  vi.stubEnv('XDG_CURRENT_DESKTOP', '')
})
afterEach(() => void vi.unstubAllEnvs())

/** Registers a program that lies in this folder, and returns a function that waits for the arguments it is given. */
async function register(folder: string, node = process.execPath) {
  const program = join(home, folder, 'program.cjs')
  const heard = join(home, 'heard.json')
  mkdirSync(dirname(program))
  writeFileSync(program, `require('node:fs').writeFileSync('${heard}', JSON.stringify(process.argv.slice(2)))`)
  const registration = await findRegistration([node, program, '--own'], [], home)
  expect(await registration.registerLinkScheme('kestova-desktop')).toBe(true)
  const hear = async () => {
    await vi.waitUntil(() => existsSync(heard) && readFileSync(heard, 'utf8') !== '')
    return JSON.parse(readFileSync(heard, 'utf8')) as unknown
  }
  return { ...registration, hear }
}

for (const [opener, ...args] of [['xdg-open'], ['gio', 'open']] as const)
  test.runIf(findProgram(opener))(`${opener} starts the program with a link, its arguments untouched`, async () => {
    const { hear } = await register(`Zoé's "50%20" $HOME \\ games`)
    spawnSync(opener, [...args, LINK])
    expect(await hear()).toEqual(['--own', LINK])
  })

test.runIf(findProgram('gio'))('a login starts a program that was moved, with another Node', async () => {
  const { loginItem } = await register('old place')
  await loginItem.set([HIDDEN_START])
  const { hear } = await register('new place', join(home, 'deleted', 'node'))
  spawnSync('gio', ['launch', autostartFile()])
  expect(await hear()).toEqual(['--own', HIDDEN_START])
})
