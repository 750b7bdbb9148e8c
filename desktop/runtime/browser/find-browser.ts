import { isAbsolute, join } from 'node:path'
import { findProgram, isProgram } from '../../processes/find-program.ts'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chrome']

function windowsPlaces(): string[] {
  const { env } = process
  const roots = [env['ProgramFiles'], env['ProgramFiles(x86)'], env['LOCALAPPDATA']]
  const programs = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']
  return programs.flatMap((program) => roots.flatMap((root) => (root ? [join(root, program)] : [])))
}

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
  return NAMES.map((name) => findProgram(name)).find((path) => path !== undefined)
}
