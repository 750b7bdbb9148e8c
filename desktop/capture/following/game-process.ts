import type { ForegroundInfo } from '../../platform/sidecar-protocol.ts'
import { plainProgramName } from '../../processes/program-name.ts'

/** The running game, as far as the overlay knows it. */
export interface GameProcess {
  pid?: number
  /** The file's name. */
  executable?: string
  /** The platform cannot draw into this game. */
  injectionBlocked: boolean
  /** The platform draws over this game from a process of its own. */
  oopo: boolean
}

/** A window that may be recorded. */
export type CaptureWindow = Pick<ForegroundInfo, 'processName' | 'title'> &
  Partial<
    Pick<
      ForegroundInfo,
      'isGame' | 'fullscreen' | 'clientWidth' | 'clientHeight' | 'monitorDevice' | 'monitorLeft' | 'monitorTop'
    >
  >

/** What is remembered of a game is kept under this key. */
export const gameKeyOf = (game: Pick<GameProcess, 'pid' | 'executable'> | undefined) =>
  game?.pid === undefined ? plainProgramName(game?.executable) : `pid:${game.pid}`
