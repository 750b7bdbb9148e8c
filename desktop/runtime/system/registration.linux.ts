import { rm } from 'node:fs/promises'
import { basename } from 'node:path'
import { applicationFile, autostartFile, writeDesktopEntry } from './desktop-entry.ts'
import type { Registration } from './registration.ts'
import { runProgram } from './run-program.ts'

export function createRegistration(startCommand: readonly string[], openedHidden: boolean): Registration {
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
