import type { ForegroundInfo } from '../../platform/sidecar-protocol.ts'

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
    Pick<ForegroundInfo, 'fullscreen' | 'clientWidth' | 'clientHeight' | 'monitorDevice' | 'monitorLeft' | 'monitorTop'>
  >

const plain = (name: string | undefined) => name?.trim().toLowerCase() || undefined

/** Whether two executables are named alike; two missing names are not. */
export const isSameProgram = (one: string | undefined, other: string | undefined) =>
  plain(one) !== undefined && plain(one) === plain(other)

/** What is remembered of a game is kept under this key. */
export const gameKeyOf = (game: Pick<GameProcess, 'pid' | 'executable'> | undefined) =>
  game?.pid === undefined ? plain(game?.executable) : `pid:${game.pid}`
