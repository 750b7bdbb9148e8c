interface PlayedGame {
  pid?: number | undefined
}

export interface EndedSession {
  /** Epoch milliseconds. */
  startedAtMs: number
  endedAtMs: number
  clipPaths: readonly string[]
}

/** Follows what is played, so that the clips of a session can be offered for review once it is over. */
export interface PlaySessions {
  entered(game: PlayedGame): void
  playing(game: PlayedGame): void
  left(): void
  /** To be called when a clip is being taken. Returns a function that must be called with its path once it is saved. */
  clipTaken(): (path: string) => void
}

interface Session {
  startedAtMs: number
  game: PlayedGame
  gameSinceMs: number
  clipPaths: string[]
  clippedGame?: PlayedGame
  leftAtMs?: number | undefined
}

const RECHECK_MS = 2000

const isSameProcess = (a: PlayedGame | undefined, b: PlayedGame) => a?.pid !== undefined && a.pid === b.pid
const isOtherProcess = (a: PlayedGame | undefined, b: PlayedGame) => b.pid !== undefined && a?.pid !== b.pid

export function createPlaySessions({
  isProcessRunning,
  isCapturing,
  isInGame,
  onEnded,
}: {
  isProcessRunning: (pid: number) => boolean
  isCapturing: () => boolean
  isInGame: () => boolean
  onEnded: (session: EndedSession) => void
}): PlaySessions {
  let current: Session | undefined

  function check(session: Session) {
    const { leftAtMs, startedAtMs, clipPaths, clippedGame, game } = session
    if (session !== current || leftAtMs === undefined) return
    const { pid } = clippedGame ?? game
    // The game's window may only have gone behind another one.
    if (isCapturing() || (pid !== undefined && isProcessRunning(pid))) {
      setTimeout(() => check(session), RECHECK_MS).unref()
      return
    }
    current = undefined
    if (clipPaths.length > 0 && !isInGame()) onEnded({ startedAtMs, endedAtMs: leftAtMs, clipPaths })
  }

  return {
    entered(game) {
      const isBack =
        current?.leftAtMs !== undefined &&
        (isSameProcess(current.game, game) || isSameProcess(current.clippedGame, game))
      if (current && isBack) Object.assign(current, { leftAtMs: undefined, game })
      else current = { startedAtMs: Date.now(), game, gameSinceMs: Date.now(), clipPaths: [] }
    },
    playing(game) {
      if (!current || current.leftAtMs !== undefined) return
      if (isOtherProcess(current.game, game)) current.gameSinceMs = Date.now()
      current.game = game
    },
    left() {
      if (!current || current.leftAtMs !== undefined) return
      current.leftAtMs = Date.now()
      check(current)
    },
    clipTaken() {
      const session = current
      if (!session) return () => {}
      const { game, gameSinceMs } = session
      return (path) => {
        if (session.clippedGame && isOtherProcess(session.clippedGame, game)) {
          session.clipPaths = []
          session.startedAtMs = gameSinceMs
        }
        session.clippedGame = game
        if (!session.clipPaths.includes(path)) session.clipPaths.push(path)
      }
    },
  }
}
