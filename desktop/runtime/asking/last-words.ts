import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startDetached } from '../../processes/start-detached.ts'
import { system32 } from '../../processes/system32.windows.ts'

/** Whoever starts the program from a menu, or with the machine, sees nothing of what it prints. */
type ShowLastWords = (text: string) => Promise<boolean>

const ways: Partial<Record<NodeJS.Platform, ShowLastWords>> = {
  win32: (text) => {
    const script = fileURLToPath(new URL('last-words.windows.js', import.meta.url))
    return startDetached(join(system32, 'wscript.exe'), ['//E:JScript', script, text])
  },
  linux: (text) => startDetached('notify-send', ['--app-name=Kestova', '--urgency=critical', '--', 'Kestova', text]),
}

/** Shows what ends the program in a way that needs no window of ours, and stays when the program has gone. */
export const showLastWords: ShowLastWords = ways[process.platform] ?? (async () => false)
