import { EventEmitter } from 'node:events'
import type { DesktopWindows } from '../runtime/windows/desktop.ts'
import { isRunning } from '../processes/is-running.ts'
import { describeProcess, processStart, type ProcessDetails } from './process-details.ts'

const LOOK_EVERY_MS = 1_000

export interface RunningGame extends ProcessDetails {
  windowId: number
  /** What its window was called when it was first seen. */
  title: string
  startedAtMs: number
}

interface GameLaunchEvents {
  launched: [game: RunningGame]
  /** The player is in another of the running games than before. */
  played: [game: RunningGame]
  exited: [game: RunningGame]
}

/** Notices games that open a window, which of them is played, and their end. */
export interface GameLaunches {
  /** The game that the player is in, or was in last. */
  readonly played: RunningGame | undefined
  on<Name extends keyof GameLaunchEvents>(name: Name, listener: (...details: GameLaunchEvents[Name]) => void): void
  start(): void
  stop(): void
}

export function watchGameLaunches({ desktop }: { desktop: DesktopWindows }): GameLaunches {
  const events = new EventEmitter<GameLaunchEvents>()
  const games = new Map<number, RunningGame>()
  /** Asked once for each process; most are no games. */
  const known = new Set<number>()
  let played: RunningGame | undefined
  let timer: NodeJS.Timeout | undefined
  let looking = false
  let complained = false

  /** `windows` has the one on top first. */
  async function findPlayed(windows: readonly { pid: number | undefined }[]) {
    const front = await desktop.foreground()
    const candidates = [front, played, ...windows]
    return candidates.flatMap((each) => (each?.pid && games.get(each.pid)) || [])[0]
  }

  async function look() {
    const windows = await desktop.list()
    for (const { id, pid } of windows) {
      if (!pid || known.has(pid)) continue
      known.add(pid)
      const details = await describeProcess(pid)
      const window = details?.isGame && (await desktop.read(id))
      if (!details || !window) continue
      const game = { ...details, windowId: id, title: window.title, startedAtMs: await processStart(pid) }
      if (!timer) return // stopped meanwhile
      games.set(pid, game)
      events.emit('launched', game)
    }
    const owners = new Set(windows.map(({ pid }) => pid))
    for (const pid of known) if (!owners.has(pid) && !games.has(pid)) known.delete(pid)
    const ended: RunningGame[] = []
    for (const [pid, game] of games) {
      // A game often opens with a small window that gives way to the real one.
      if (!windows.some(({ id }) => id === game.windowId))
        game.windowId = windows.find((window) => window.pid === pid)?.id ?? game.windowId
      if (isRunning(pid)) continue
      games.delete(pid)
      known.delete(pid)
      ended.push(game)
    }
    const now = await findPlayed(windows)
    if (!timer) return
    const isOther = now !== played
    played = now
    for (const game of ended) events.emit('exited', game)
    if (isOther && now) events.emit('played', now)
  }

  return {
    get played() {
      return played
    },
    on: (name, listener) => void (events as EventEmitter).on(name, listener),
    start() {
      timer ??= setInterval(() => {
        if (looking) return
        looking = true
        look()
          .then(
            () => (complained = false),
            (error: Error) => {
              if (!complained) console.warn(`[games] could not look for games: ${error.message}`)
              complained = true
            },
          )
          .finally(() => (looking = false))
      }, LOOK_EVERY_MS)
    },
    stop() {
      clearInterval(timer)
      timer = undefined
      played = undefined
      games.clear()
      known.clear()
    },
  }
}
