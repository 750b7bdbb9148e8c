import { readFileSync } from 'node:fs'
import { readFile, readlink } from 'node:fs/promises'
import { basename } from 'node:path'
import { runsBesideGames } from './companions.ts'
import { isGameProgram } from './game-folders.ts'
import { isSampleGame, type ProcessDetails } from './process-details.ts'

/** Programs that run other programs; what they run is named by their command line. */
const interpreters = /^(node|python|java|mono|wine|qemu)[\w.-]*$/i

/** Variables that game launchers set for the games that they start, and only for those. */
const launcherMarks = /^(SteamAppId|SteamGameId|LUTRIS_GAME_UUID|HEROIC_APP_NAME|GOGDL_APP_ID)=(?!0?$)/

const entries = (text: string) => text.split('\0').filter(Boolean)

export async function describeProcess(pid: number): Promise<ProcessDetails | undefined> {
  const read = (file: string) => readFile(`/proc/${pid}/${file}`, 'utf8').catch(() => '')
  const [program, commandLine, environment] = await Promise.all([
    readlink(`/proc/${pid}/exe`).catch(() => ''),
    read('cmdline').then(entries),
    read('environ').then(entries),
  ])
  const started = commandLine.find((part) => /\.exe$/i.test(part)) ?? commandLine[0] ?? ''
  const path = program && !interpreters.test(basename(program)) ? program : started || program
  if (!path) return undefined
  const executable = path.split(/[\\/]/).at(-1) ?? path
  const isGame =
    isSampleGame(executable) ||
    isGameProgram(path) ||
    (!runsBesideGames(path) && environment.some((variable) => launcherMarks.test(variable)))
  return { pid, executable, path, isGame }
}

/** The kernel counts a process's start in hundredths of a second since the machine came up. */
export async function processStart(pid: number) {
  const stat = await readFile(`/proc/${pid}/stat`, 'utf8').catch(() => '')
  // The fields follow the program's name in brackets, which may hold blanks itself.
  const started = Number(stat.slice(stat.lastIndexOf(')') + 2).split(' ')[19])
  // Read synchronously, so that no pause comes between the two clocks.
  const ageMs = Number(readFileSync('/proc/uptime', 'utf8').split(' ')[0]) * 1000 - started * 10
  return Date.now() - (Number.isFinite(ageMs) ? ageMs : 0)
}
