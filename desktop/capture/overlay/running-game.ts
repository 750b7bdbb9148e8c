import type { OverlayGameInfo } from '../../platform/game-platform.ts'
import { isSameProgram } from '../../processes/program-name.ts'
import type { GameProcess } from '../following/game-process.ts'

/** Games whose guard against cheats takes an overlay for a cheat. The overlay's ids may carry one more digit. */
const GUARDED_GAMES = new Set([10_760, 25_482])

/** The numbers that a game may be known by elsewhere. */
export const numbersOf = ({ id, classId }: OverlayGameInfo): readonly number[] =>
  [id, classId].flatMap((value) => (value !== undefined && value >= 0 ? [value, Math.floor(value / 10)] : []))

const isGuarded = (game: OverlayGameInfo) => numbersOf(game).some((number) => GUARDED_GAMES.has(number))

/** Why the overlay stays out of a game. */
export function exclusionOf(game: OverlayGameInfo): string | undefined {
  if (isGuarded(game)) return 'anti-cheat title, not injecting'
  return game.supported === false ? 'no overlay support, not injecting' : undefined
}

export const isLauncher = ({ type }: OverlayGameInfo) => type === 'Launcher'

export const describeGame = ({ name, id, classId, type }: OverlayGameInfo) =>
  `${name || 'unknown'} (id=${id ?? classId ?? '?'}${type ? `, ${type}` : ''})`

export function processOf(game: OverlayGameInfo): GameProcess | undefined {
  const { pid, fullPath } = game.processInfo ?? {}
  const executable = fullPath?.split(/[\\/]/).at(-1)
  if (pid === undefined && !executable) return undefined
  return {
    ...(pid !== undefined && { pid }),
    ...(executable && { executable }),
    injectionBlocked: exclusionOf(game) !== undefined,
    oopo: game.flags?.OOPO === true,
  }
}

/** False only when the two are surely different programs. */
export function mayBeSameProcess(one: GameProcess | undefined, other: GameProcess | undefined): boolean {
  if (one?.pid !== undefined && other?.pid !== undefined) return one.pid === other.pid
  if (one?.executable && other?.executable) return isSameProgram(one.executable, other.executable)
  return true
}
