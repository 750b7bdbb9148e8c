import { isAbsolute, join } from 'node:path'
import { findProgram, isProgram } from '../../processes/find-program.ts'

const NAMES = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'chrome']

function windowsPlaces(environment: NodeJS.ProcessEnv): string[] {
  const roots = [environment['ProgramFiles'], environment['ProgramFiles(x86)'], environment['LOCALAPPDATA']]
  const programs = ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe']
  return programs.flatMap((program) => roots.flatMap((root) => (root ? [join(root, program)] : [])))
}

/** Chromium, Chrome or Edge: the one that the setting names, else the first one that this machine has. */
export function findBrowser(environment: NodeJS.ProcessEnv = process.env): string | undefined {
  const onPath = (name: string) => findProgram(name, environment)

  const wanted = environment['KESTOVA_BROWSER']
  if (wanted) return isAbsolute(wanted) ? [wanted].find(isProgram) : onPath(wanted)
  if (process.platform === 'win32') return windowsPlaces(environment).find(isProgram)
  if (process.platform === 'darwin') {
    return ['Google Chrome', 'Chromium', 'Microsoft Edge']
      .map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
      .find(isProgram)
  }
  return NAMES.map(onPath).find((path) => path !== undefined)
}
