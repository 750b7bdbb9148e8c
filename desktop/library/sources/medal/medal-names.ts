import { basename, dirname, parse } from 'node:path'

/** What the folders and file names of Medal tell: the game, and which files are edits of others. */

export const WORK_FOLDERS: ReadonlySet<string> = new Set([
  '.thumbnails',
  'thumbnails',
  'editor',
  'video-editor',
  'projects',
  'temp',
  'reels',
  'screenshots',
])
const OTHER_FOLDERS = new Set(['medal', 'medaltv', 'clips', 'edits', 'imports'])
const MEDAL_FILE = /^MedalTV(.+?)\d{12,}/i
const EDIT_ENDING = /-(?:tr-)?(?:edit|trim|trimmed)(?:-\d+)?$/i
const NUMBER_ENDING = /-\d{6,}$/

const segments = (path: string) => path.split(/[/\\]/).filter(Boolean)
export const stemOf = (path: string) => parse(segments(path).at(-1) ?? '').name

export function isGameName(folder: string): boolean {
  const name = folder.trim().toLowerCase()
  return name !== '' && !WORK_FOLDERS.has(name) && !OTHER_FOLDERS.has(name)
}

/** The first folder after "Clips" that may name a game. */
export function gameFromPath(path: string): string | undefined {
  const folders = segments(path).slice(0, -1)
  const clips = folders.findIndex((folder) => folder.toLowerCase() === 'clips')
  return clips < 0 ? undefined : folders.slice(clips + 1).find(isGameName)
}

/** The first folder between a clips folder and the file that may name a game. */
export const gameBelow = (clipsFolder: string, path: string): string | undefined =>
  segments(path).slice(segments(clipsFolder).length, -1).find(isGameName)

export const gameFromFileName = (path: string): string | undefined =>
  MEDAL_FILE.exec(stemOf(path))?.[1]?.trim() || undefined
export const isMedalFile = (path: string) => MEDAL_FILE.test(stemOf(path))

export const isEdit = (path: string) =>
  EDIT_ENDING.test(stemOf(path)) || segments(dirname(path)).some((folder) => folder.toLowerCase() === 'edits')

/** Equal for a clip and its edits. */
export const baseKey = (path: string) => stemOf(path).replace(EDIT_ENDING, '').replace(NUMBER_ENDING, '').toLowerCase()

/** Paths of another program come in either slash and, on Windows, in any case. */
export function samePathKey(path: string): string {
  const unified = path.replaceAll('\\', '/')
  return process.platform === 'win32' ? unified.toLowerCase() : unified
}

export const folderName = (path: string) => basename(path)
