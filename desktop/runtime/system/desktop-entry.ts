import { mkdir, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { dirname, join } from 'node:path'

/** The files by which Linux desktops know programs. */

const configHome = () => process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config')
const dataHome = () => process.env['XDG_DATA_HOME'] || join(homedir(), '.local', 'share')

export const autostartFile = () => join(configHome(), 'autostart', 'kestova.desktop')
export const applicationFile = () => join(dataHome(), 'applications', 'kestova.desktop')

/**
 * Quotes an argument for the `Exec` line, and escapes the result for the file. Simple arguments stay as they are,
 * because `xdg-open` doesn't understand quotes.
 */
function quoteArgument(argument: string) {
  if (/^[\p{L}\p{M}\p{N}_./:@=+,-]+$/u.test(argument)) return argument
  const quoted = `"${argument.replaceAll(/["`$\\]/g, String.raw`\$&`).replaceAll('%', '%%')}"`
  return quoted.replaceAll('\\', '\\\\')
}

export async function writeDesktopEntry(
  path: string,
  command: readonly string[],
  extra: { placeholder?: '%u'; lines?: readonly string[] } = {},
) {
  const exec = [...command.map(quoteArgument), ...(extra.placeholder ? [extra.placeholder] : [])].join(' ')
  const lines = [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Kestova',
    `Exec=${exec}`,
    'Terminal=false',
    'StartupWMClass=Kestova',
    ...(extra.lines ?? []),
  ]
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, `${lines.join('\n')}\n`)
}
