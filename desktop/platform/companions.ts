/**
 * Programs that run beside games, often started by the same launcher: guards against cheats, crash reporters,
 * launchers.
 */
const companions = [
  /easyanticheat/,
  /_eac(?:_eos)?\.exe$/,
  /^start_protected_game\.exe$/,
  /_be\.exe$/,
  /^(?:battleye|beservice)/,
  /crashreport|crashhandler|launcher|launchhelper|^playgtav/,
  /prereq|redist|setup|^unins\d/,
  /^(?:riot ?client|leagueclient)/,
  /^(?:steam|steamwebhelper|lutris|heroic|gamescope|explorer\.exe)$/,
]

/** Folders among the games in which launchers keep themselves and other programs. */
const companionFolders = [
  '/epic games/launcher/',
  '/epic games/ue_',
  '/riot games/riot client/',
  '/rockstar games/launcher/',
  '/rockstar games/social club/',
  '/steamapps/common/aseprite/',
  '/steamapps/common/blender/',
  '/steamapps/common/borderless gaming/',
  '/steamapps/common/crosshair x/',
  '/steamapps/common/lossless scaling/',
  '/steamapps/common/obs studio/',
  '/steamapps/common/soundpad/',
  '/steamapps/common/steamvr/',
  '/steamapps/common/steamworks shared/',
  '/steamapps/common/vtube studio/',
  '/steamapps/common/wallpaper_engine/',
]

/** In small letters, with plain slashes and one in front. */
export const plainPath = (path: string) => `/${path.replaceAll(/[\\/]+/g, '/').toLowerCase()}`

/** Takes the path of a program, or the name of its file. */
export function runsBesideGames(program: string): boolean {
  const path = plainPath(program)
  const executable = path.slice(path.lastIndexOf('/') + 1)
  return (
    companions.some((pattern) => pattern.test(executable)) || companionFolders.some((folder) => path.includes(folder))
  )
}
