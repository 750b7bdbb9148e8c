/** Where game launchers put the games. */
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

export function isInGameFolder(path: string): boolean {
  const folders = `/${path.replace(/[\\/]+/g, '/').toLowerCase()}`
  return GAME_FOLDERS.some((folder) => folders.includes(folder))
}
