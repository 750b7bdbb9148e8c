import { gamePrograms } from '../../shared/game-events/programs.ts'
import { plainPath, runsBesideGames } from './companions.ts'

/** Where game launchers put the games. */
const GAME_FOLDERS = [
  '/steamapps/common/',
  '/epic games/',
  '/gog galaxy/games/',
  '/gog games/',
  '/games/heroic/',
  '/riot games/',
  '/rockstar games/',
  '/xboxgames/',
  '/itch/apps/',
  '/ea games/',
  '/origin games/',
  '/ubisoft game launcher/games/',
  '/amazon games/library/',
  '/hoyoplay/games/',
  '/starcraft ii/versions/',
  '/fivem.app/data/cache/subprocess/',
]

const knownPrograms = Object.values(gamePrograms)

/** Whether a program is a game by where it lies, or by its name. */
export function isGameProgram(program: string): boolean {
  if (runsBesideGames(program)) return false
  const path = plainPath(program)
  return GAME_FOLDERS.some((folder) => path.includes(folder)) || knownPrograms.some((known) => known.test(path))
}
