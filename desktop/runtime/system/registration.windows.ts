import { writeFile } from 'node:fs/promises'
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

/** The script host of Windows starts programs without a console window: closing that would end them. */
const runScript = (script: string, ...args: readonly string[]) =>
  `${commandLine([join(system32, 'wscript.exe')])} //B //E:JScript ${commandLine([script, ...args])}`

const startUnseen = fileURLToPath(new URL('start-unseen.windows.js', import.meta.url))

/** Windows ignores a longer command at a login; the folder of the program alone may be as long. */
const MAX_LOGIN_COMMAND = 260

/** A text in a script, with all characters outside of ASCII escaped, because the script host misreads them. */
const quoteForScript = (text: string) =>
  JSON.stringify(text).replaceAll(
    /[^\x20-\x7e]/g,
    (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

const loginScript = ([program = '', ...args]: readonly string[]) =>
  `// Starts Kestova when its player signs in to Windows.
new ActiveXObject('Shell.Application').ShellExecute(${quoteForScript(program)}, ${quoteForScript(commandLine(args))}, '', 'open', 0)
`

const setValue = (key: string, name: string[], value: string) =>
  runProgram('reg.exe', ['add', key, ...name, '/t', 'REG_SZ', '/d', value, '/f'])

export function createRegistration(
  startCommand: readonly string[],
  openedHidden: boolean,
  userData: string,
): Registration {
  async function startAtLogin(args: readonly string[]) {
    const script = join(userData, 'start-at-login.js')
    await writeFile(script, loginScript([...startCommand, ...args]))
    const command = runScript(script)
    if (command.length > MAX_LOGIN_COMMAND) throw new Error(`${userData} is too long a path for a start at login`)
    const { ok } = await setValue(RUN_KEY, ['/v', 'Kestova'], command)
    if (!ok) throw new Error('Windows takes no start entry')
  }

  return {
    async registerLinkScheme(scheme) {
      const root = `${CLASSES_KEY}\\${scheme}`
      const results = [
        await setValue(root, ['/ve'], `URL:${scheme}`),
        await setValue(root, ['/v', 'URL Protocol'], ''),
        // Browsers ask whether to open this. Without it, they would name the script host.
        await setValue(String.raw`${root}\Application`, ['/v', 'ApplicationName'], 'Kestova'),
        await setValue(
          String.raw`${root}\shell\open\command`,
          ['/ve'],
          `${runScript(startUnseen, ...startCommand)} "%1"`,
        ),
      ]
      return results.every(({ ok }) => ok)
    },
    loginItem: {
      openedHidden,
      async set(args) {
        if (args) await startAtLogin(args)
        else await runProgram('reg.exe', ['delete', RUN_KEY, '/v', 'Kestova', '/f'])
      },
    },
  }
}
