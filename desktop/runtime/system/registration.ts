import { rm } from 'node:fs/promises'
import { basename } from 'node:path'
import type { SystemServices } from '../runtime.ts'
import { applicationFile, autostartFile, writeDesktopEntry } from './desktop-entry.ts'
import { runProgram } from './run-program.ts'

/** How the system starts this program: what it tells the system about links and about signing in to the machine. */
export type Registration = Pick<SystemServices, 'registerLinkScheme' | 'loginItem'>

const CLASSES_KEY = String.raw`HKCU\Software\Classes`
const RUN_KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`

/** One argument as Windows programs read their command line. */
const quoteForWindows = (argument: string) =>
  `"${argument.replaceAll(/(\\*)"/g, String.raw`$1$1\"`).replace(/(\\+)$/, '$1$1')}"`

export const commandLine = (command: readonly string[]) => command.map(quoteForWindows).join(' ')

const setValue = (key: string, name: string[], value: string) =>
  runProgram('reg.exe', ['add', key, ...name, '/t', 'REG_SZ', '/d', value, '/f'])

export function createRegistration(startCommand: readonly string[], startArguments: readonly string[]): Registration {
  const openedHidden = startArguments.includes('--hidden')

  if (process.platform === 'win32') {
    return {
      async registerLinkScheme(scheme) {
        const root = `${CLASSES_KEY}\\${scheme}`
        const results = [
          await setValue(root, ['/ve'], `URL:${scheme}`),
          await setValue(root, ['/v', 'URL Protocol'], ''),
          await setValue(String.raw`${root}\shell\open\command`, ['/ve'], `${commandLine(startCommand)} "%1"`),
        ]
        return results.every(({ ok }) => ok)
      },
      loginItem: {
        openedHidden,
        async set(args) {
          const { ok } = args
            ? await setValue(RUN_KEY, ['/v', 'Kestova'], commandLine([...startCommand, ...args]))
            : await runProgram('reg.exe', ['delete', RUN_KEY, '/v', 'Kestova', '/f'])
          if (args && !ok) throw new Error('Windows takes no start entry')
        },
      },
    }
  }

  return {
    async registerLinkScheme(scheme) {
      const type = `x-scheme-handler/${scheme}`
      const file = applicationFile()
      await writeDesktopEntry(file, startCommand, { placeholder: '%u', lines: [`MimeType=${type};`] })
      return (await runProgram('xdg-mime', ['default', basename(file), type])).ok
    },
    loginItem: {
      openedHidden,
      async set(args) {
        if (args) await writeDesktopEntry(autostartFile(), [...startCommand, ...args])
        else await rm(autostartFile(), { force: true })
      },
    },
  }
}
