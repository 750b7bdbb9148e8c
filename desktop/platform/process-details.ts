export interface ProcessDetails {
  pid: number
  /** The file name of what runs, such as "Game.exe" for a Windows game under Wine. */
  executable: string
  path: string
  isGame: boolean
  /** It runs as administrator and we don't: the system lets us hear none of the keys pressed in it. */
  hasMoreRights?: boolean
}

/** The sample game that comes with this program. */
export const SAMPLE_GAME = 'kestova-sample-game'

export const isSampleGame = (executable: string) => executable.replace(/\.exe$/i, '') === SAMPLE_GAME

const side =
  process.platform === 'win32' ? import('./process-details.windows.ts') : import('./process-details.linux.ts')

/** What is known of a running process; undefined once it has ended. */
export const describeProcess = async (pid: number): Promise<ProcessDetails | undefined> =>
  (await side).describeProcess(pid)

/** When it began, as the wall clock shows it; now for one that has ended. */
export const processStart = async (pid: number): Promise<number> => (await side).processStart(pid)
