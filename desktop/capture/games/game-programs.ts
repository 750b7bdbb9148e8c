import { win32 } from 'node:path'

/** How a clip's game became known: the player's own choice, the overlay, or the window in front. */
export type GameSource = 'player' | 'overwolf' | 'window'

/** Anti-cheat services, crash reporters and launchers run beside games; emulators and Java run many of them. */
const NEVER_A_GAME = [
  /easyanticheat/,
  /_eac(?:_eos)?\.exe$/,
  /^start_protected_game\.exe$/,
  /_be\.exe$/,
  /^(?:battleye|beservice)/,
  /crashreport|crashhandler|launcher/,
  /^javaw?\.exe$/,
  /^(?:duckstation|ppsspp|snes9x)/,
  /^(?:retroarch|dolphin|pcsx2(?:-qt)?|rpcs3|ryujinx|yuzu|suyu|sudachi|cemu|citra(?:-qt)?|lime3ds|azahar)\.exe$/,
  /^(?:xenia(?:_canary)?|xemu|mame(?:64)?|mgba|project64|melonds|vita3k|flycast|redream)\.exe$/,
]

const GAME_FOLDERS = [
  '/steamapps/common/',
  '/epic games/',
  '/gog galaxy/games/',
  '/gog games/',
  '/riot games/',
  '/xboxgames/',
  '/itch/apps/',
  '/ea games/',
  '/ubisoft game launcher/games/',
]

export function isExcludedExecutable(path: string): boolean {
  const fileName = win32.basename(path).toLowerCase()
  return NEVER_A_GAME.some((pattern) => pattern.test(fileName))
}

export function isInGameFolder(path: string): boolean {
  const folders = `/${path.replace(/[\\/]+/g, '/').toLowerCase()}`
  return GAME_FOLDERS.some((folder) => folders.includes(folder))
}

/** Under this form the player's choice of game is kept for a program. */
export const programKeyOf = (path: string) => path.trim().replaceAll('/', '\\').toLowerCase()
