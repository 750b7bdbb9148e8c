import { win32 } from 'node:path'
import { runsBesideGames } from '../../platform/companions.ts'

/** How a clip's game became known: the player's own choice, the overlay, or the window in front. */
export type GameSource = 'player' | 'overwolf' | 'window'

/** Emulators and Java run many games. The names are without the ending that only Windows has. */
const RUNS_MANY_GAMES = [
  /^javaw?$/,
  /^(?:duckstation|ppsspp|snes9x)/,
  /^(?:retroarch|dolphin|pcsx2(?:-qt)?|rpcs3|ryujinx|yuzu|suyu|sudachi|cemu|citra(?:-qt)?|lime3ds|azahar)$/,
  /^(?:xenia(?:_canary)?|xemu|mame(?:64)?|mgba|project64|melonds|vita3k|flycast|redream)$/,
]

/** Whether a program's name and icon say nothing about the game that it shows. */
export function isExcludedExecutable(path: string): boolean {
  const fileName = win32.basename(path).toLowerCase()
  const name = fileName.replace(/\.exe$/, '')
  return runsBesideGames(path) || RUNS_MANY_GAMES.some((pattern) => pattern.test(name))
}

/** Under this form the player's choice of game is kept for a program. */
export const programKeyOf = (path: string) => path.trim().replaceAll('/', '\\').toLowerCase()
