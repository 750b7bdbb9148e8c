/** Programs that run beside games, often started by the same launcher: guards against cheats, crash reporters, launchers. */
const companions = [
  /easyanticheat/,
  /_eac(?:_eos)?\.exe$/,
  /^start_protected_game\.exe$/,
  /_be\.exe$/,
  /^(?:battleye|beservice)/,
  /crashreport|crashhandler|launcher/,
  /^(?:steam|steamwebhelper|lutris|heroic|gamescope|explorer\.exe)$/,
]

/** Takes the name of a program's file. */
export const runsBesideGames = (executable: string) =>
  companions.some((pattern) => pattern.test(executable.toLowerCase()))
