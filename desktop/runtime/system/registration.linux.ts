import { mkdir, rm } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { replaceFile } from '../../files/replace-file.ts'
import { applicationFile, autostartFile, writeDesktopEntry } from './desktop-entry.ts'
import type { Registration } from './registration.ts'
import { runProgram } from './run-program.ts'

const quoteForShell = (argument: string) => `'${argument.replaceAll("'", String.raw`'\''`)}'`

/** Version managers keep each Node in a folder of its own, and delete it after an update. */
const launcherScript = ([node = '', ...args]: readonly string[]) => `# Starts Kestova for its links and at a login.
node=${quoteForShell(node)}
[ -x "$node" ] || node=node
exec "$node" ${args.map(quoteForShell).join(' ')} "$@"
`

export function createRegistration(
  startCommand: readonly string[],
  openedHidden: boolean,
  userData: string,
): Registration {
  const launcher = join(userData, 'start-kestova.sh')
  /**
   * The desktop's files name a script of ours, not the program: `xdg-open` would split a path with spaces. Each start
   * writes the script anew, so that they find a program that was moved.
   */
  const launch = ['/bin/sh', launcher]

  return {
    async registerLinkScheme(scheme) {
      await mkdir(userData, { recursive: true })
      await replaceFile(launcher, launcherScript(startCommand))
      const type = `x-scheme-handler/${scheme}`
      const file = applicationFile()
      await writeDesktopEntry(file, launch, { placeholder: '%u', lines: [`MimeType=${type};`] })
      return (await runProgram('xdg-mime', ['default', basename(file), type])).ok
    },
    loginItem: {
      openedHidden,
      async set(args) {
        if (args) await writeDesktopEntry(autostartFile(), [...launch, ...args])
        else await rm(autostartFile(), { force: true })
      },
    },
  }
}
