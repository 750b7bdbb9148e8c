import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { system32 } from '../../processes/system32.windows.ts'
import type { Registration } from './registration.ts'
import { runProgram } from './run-program.ts'

const CLASSES_KEY = String.raw`HKCU\Software\Classes`
const RUN_KEY = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Run`

/** One argument as Windows programs read their command line. */
const quoteForWindows = (argument: string) =>
  `"${argument.replaceAll(/(\\*)"/g, String.raw`$1$1\"`).replace(/(\\+)$/, '$1$1')}"`

export const commandLine = (command: readonly string[]) => command.map(quoteForWindows).join(' ')

/** The same start without a console window: closing that would end the program. */
const unseen = (command: readonly string[]) => {
  const script = fileURLToPath(new URL('start-unseen.windows.js', import.meta.url))
  return [join(system32, 'wscript.exe'), '//B', '//E:JScript', script, ...command]
}

const setValue = (key: string, name: string[], value: string) =>
  runProgram('reg.exe', ['add', key, ...name, '/t', 'REG_SZ', '/d', value, '/f'])

export function createRegistration(givenCommand: readonly string[], openedHidden: boolean): Registration {
  const startCommand = unseen(givenCommand)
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
