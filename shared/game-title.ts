const NOT_A_NAME = /[™®©]/g
const AFTER_SEPARATOR = /\s(?:[-–—|:])\s.*$/s
const TRAILING_BRACKETS = /\s*\(([^()]*)\)\s*$/
const BUILD_WORD =
  /^(?:(?:64|32)[\s-]?bits?|x64|x86|dx(?:9|1[0-2])|directx(?:\s*\d+)?|vulkan|opengl|cooked|shipping|development|editor|demo|beta|build\s*[\d.]+|v\s*\d+(?:\.\d+)*|\d+(?:\.\d+)+)$/i
const LAUNCHER_WORDS = new Set(['client', 'game', 'shipping', 'launcher', 'app', 'win32', 'win64', 'x64', 'x86'])

function dropBuildTags(title: string): string {
  const items = TRAILING_BRACKETS.exec(title)?.[1]?.split(/[,;|/]/)
  if (!items?.every((item) => BUILD_WORD.test(item.trim()))) return title
  return dropBuildTags(title.replace(TRAILING_BRACKETS, ''))
}

/** "Game" written together with the word before it belongs to the name: "MyGame_Client" is "My Game". */
const isLauncherWord = (word: string, isJoined: boolean) =>
  LAUNCHER_WORDS.has(word.toLowerCase()) && !(isJoined && word === 'Game')

function splitWord(title: string): string {
  const words = title
    .split(/[_-]+/)
    .filter(Boolean)
    .flatMap((part) => part.split(/(?<=[\p{Ll}\d])(?=\p{Lu})/u).map((word, index) => ({ word, isJoined: index > 0 })))
  for (let last = words.at(-1); words.length > 1 && last; last = words.at(-1)) {
    if (!isLauncherWord(last.word, last.isJoined)) break
    words.pop()
  }
  return words.map(({ word }) => word).join(' ')
}

/** A game's name as players write it, from the title of its window: "Rocket League® (64-bit, DX11)" → "Rocket League". */
export function cleanGameTitle(windowTitle: string): string {
  const title = dropBuildTags(windowTitle.replace(NOT_A_NAME, '').replace(AFTER_SEPARATOR, ''))
    .replace(/\s+/g, ' ')
    .trim()
  const oneWord = !title.includes(' ') && (/[_-]/.test(title) || /\p{Ll}\p{Lu}/u.test(title))
  return oneWord ? splitWord(title) : title
}

/** Two spellings of a game's name are the same when they agree in this form. */
export const nameKeyOf = (name: string) => name.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')

/** Names under which captures of no game are kept. */
const NO_GAMES = new Set(['desktop', 'unknown', 'kestova'])

export const isRealGameName = (name: string | null | undefined): name is string =>
  Boolean(name?.trim()) && !NO_GAMES.has(nameKeyOf(name ?? ''))

const MAX_NAME = 80

/** Tells a process "rocket_league.exe" as "Rocket League". */
const nameOfProcess = (processName: string) =>
  processName
    .replace(/\.exe$/i, '')
    .replace(/[_-]+/g, ' ')
    .trim()
    .replace(/(?<!\S)\S+/g, (word) => (/\p{Lu}/u.test(word) ? word : word.charAt(0).toUpperCase() + word.slice(1)))

/** What to call whatever is in front: the game by its window, else by its process; "Desktop" when it is no game. */
export function nameOfForeground(window: { isGame: boolean; title: string; processName: string }): string {
  const name = window.isGame && (cleanGameTitle(window.title) || nameOfProcess(window.processName))
  return (name || 'Desktop').slice(0, MAX_NAME)
}
