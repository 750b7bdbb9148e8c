import { readFileSync, realpathSync, statSync } from 'node:fs'
import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { findProgram, isProgram } from '../../processes/find-program.ts'
import names from './browser-names.json' with { type: 'json' }

function windowsPlaces(): string[] {
  const { env } = process
  const roots = [env['ProgramFiles'], env['ProgramFiles(x86)'], env['LOCALAPPDATA']]
  const programs = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']
  return programs.flatMap((program) => roots.flatMap((root) => (root ? [join(root, program)] : [])))
}

/** A longer file is a program, not a script that starts one. */
const LONGEST_SCRIPT_BYTES = 20_000

/**
 * Snaps start through links to the program `snap`. Ubuntu's `chromium-browser` is a script that starts the snap.
 */
export function isSnap(browser: string): boolean {
  if (process.platform !== 'linux') return false
  const path = realpathSync(browser)
  if (path.startsWith('/snap/') || path.endsWith('/snap')) return true
  return statSync(path).size < LONGEST_SCRIPT_BYTES && readFileSync(path, 'utf8').includes('/snap/bin/')
}

/**
 * The place of a browser's profile that should lie in this folder. A snap may not write outside of the home folder, nor
 * to hidden folders in it, so its profile lies below its own folder.
 */
export const profileFolderFor = (browser: string, folder: string): string =>
  isSnap(browser) ? join(homedir(), 'snap', 'chromium', 'common', folder) : folder

/** Chromium, Chrome or Edge: the one that the setting names, else the first one that this machine has. */
export function findBrowser(): string | undefined {
  const wanted = process.env['KESTOVA_BROWSER']
  if (wanted) return isAbsolute(wanted) ? [wanted].find(isProgram) : findProgram(wanted)
  if (process.platform === 'win32') return windowsPlaces().find(isProgram)
  if (process.platform === 'darwin') {
    return ['Google Chrome', 'Chromium', 'Microsoft Edge']
      .map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
      .find(isProgram)
  }
  const found = names.flatMap((name) => findProgram(name) ?? [])
  return found.find((browser) => !isSnap(browser)) ?? found[0]
}
