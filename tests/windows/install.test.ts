/*
 * Installs, builds and starts the program as a newcomer would, with npm start in a fresh copy of
 * the project whose path has spaces and accents. The copy runs in Wine and writes to a text file,
 * in which the test finds the address of the program's control. Through that address it waits for
 * the tray icon and then quits the program from there, so a clean exit is checked as well.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import type { TestView } from '../../desktop/runtime/test-control.ts'
import { until } from '../kestova.ts'
import { driveC, startWine, toWindows } from './wine.ts'

const root = join(import.meta.dirname, '..', '..')
const home = join(driveC, 'users', 'Zoé Ünal')
const clone = join(home, 'Meine Spiele', 'Kestova')
/**
 * What a fresh clone would not have, or does not need. Copying the packages or the build would
 * hide a failure to make them.
 */
const NOT_CLONED = new Set(['.git', '.cache', 'dist', 'node_modules'])
/** On Wine, installing packages takes minutes. */
const PATIENCE_MS = 1_000_000

const npmSetting = (name: string) => execFileSync('npm', ['config', 'get', name], { encoding: 'utf8' }).trim()

/** This machine's npm settings: how to reach the registry, and the packages downloaded before. */
function npmSettings() {
  const certificates = process.env['NODE_EXTRA_CA_CERTS']
  // npm prints the word null for a setting that is not set, hence the comparison with text below.
  const authorities = npmSetting('cafile')
  return {
    npm_config_registry: npmSetting('registry'),
    npm_config_cache: toWindows(npmSetting('cache')),
    ...(authorities !== 'null' && { npm_config_cafile: toWindows(authorities) }),
    ...(certificates && { NODE_EXTRA_CA_CERTS: toWindows(certificates) }),
  }
}

test('a new player with spaces and accents in the folder names installs, builds and starts Kestova', async () => {
  // An earlier run that failed leaves its folder behind, since it is removed only after success.
  rmSync(home, { recursive: true, force: true })
  for (const name of readdirSync(root))
    if (!NOT_CLONED.has(name)) cpSync(join(root, name), join(clone, name), { recursive: true })
  const output = join(home, 'output.txt')
  const printed = () => readFileSync(output, 'utf8')
  // Port 0 lets the system choose a free one. The paths handed over are in Windows form, because
  // npm itself runs in Wine here.
  const start = startWine('wine', ['cmd', '/c', 'npm.cmd', 'start'], {
    folder: clone,
    home: toWindows(home),
    output,
    environment: {
      ...npmSettings(),
      WINEPATH: String.raw`C:\Program Files\nodejs`,
      KESTOVA_SERVICE_PORT: '0',
      KESTOVA_QA: '1',
    },
  })
  // Listens from the beginning, so that an exit during the long installation is not missed.
  const ended = once(start, 'exit')

  // Reads the whole output again on each try and takes what follows the marker at the start of a
  // line, up to the next space.
  const findControl = () => /^\[qa\] control (\S+)/m.exec(printed())?.[1]
  // An early exit wins the race with a list instead of a string. The test then fails at once, with
  // the output, and does not wait out its patience.
  const control = await Promise.race([until(findControl, 'Kestova to start', PATIENCE_MS), ended])
  if (typeof control !== 'string') throw new Error(`Kestova did not start:\n${printed()}`)
  const view = async () => (await (await fetch(`${control}/view`)).json()) as TestView
  await until(async () => (await view()).tray, 'its icon in the tray')
  await fetch(`${control}/tray`, { method: 'POST', body: JSON.stringify('Quit Kestova') })
  // Exit code 0 and no signal: the program ended by itself and was not killed.
  expect(await ended).toEqual([0, null])
  // The player's name is part of the home folder's path, and the log must not give it away.
  expect(readFileSync(join(home, 'AppData', 'Roaming', 'Kestova', 'kestova.log'), 'utf8')).not.toContain('Zoé')
  rmSync(home, { recursive: true })
})
