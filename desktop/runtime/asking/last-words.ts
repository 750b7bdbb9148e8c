import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { startDetached } from '../../processes/start-detached.ts'
import { system32 } from '../../processes/system32.windows.ts'

/**
 * Shows a text in a window of the system; false when it can't. Players who start the program from a menu don't see what
 * it prints.
 */
type ShowLastWords = (text: string) => Promise<boolean>

const ways: Partial<Record<NodeJS.Platform, ShowLastWords>> = {
  win32: (text) => {
    const script = fileURLToPath(new URL('last-words.windows.js', import.meta.url))
    return startDetached(join(system32, 'wscript.exe'), ['//E:JScript', script, text])
  },
  linux: (text) => startDetached('notify-send', ['--app-name=Kestova', '--urgency=critical', '--', 'Kestova', text]),
}

/** Tells the player why the program ends. Needs no window of ours, and stays open after the program's end. */
export const showLastWords: ShowLastWords = ways[process.platform] ?? (async () => false)
