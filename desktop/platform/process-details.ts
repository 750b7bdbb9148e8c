import { readFile, readlink } from 'node:fs/promises'
import { basename } from 'node:path'
import { runsBesideGames } from './companions.ts'

export interface ProcessDetails {
  pid: number
  /** The file name of what runs, such as "Game.exe" for a Windows game under Wine. */
  executable: string
  path: string
  isGame: boolean
}

/** The sample game that comes with this program. */
export const SAMPLE_GAME = 'kestova-sample-game'

/** Programs that run other programs; what they run is named by their command line. */
const interpreters = /^(node|python|java|mono|wine|qemu)[\w.-]*$/i

/** Variables that game launchers set for the games that they start, and only for those. */
const launcherMarks = /^(SteamAppId|SteamGameId|LUTRIS_GAME_UUID|HEROIC_APP_NAME|GOGDL_APP_ID)=(?!0?$)/
const gameFolders = /\/(steamapps\/common|GOG Games|Games\/Heroic)\//

const entries = (text: string) => text.split('\0').filter(Boolean)

/** What is known of a running process; undefined once it has ended. */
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
    executable === SAMPLE_GAME ||
    (!runsBesideGames(executable) &&
      (gameFolders.test(path) || environment.some((variable) => launcherMarks.test(variable))))
  return { pid, executable, path, isGame }
}
