import { join, parse } from 'node:path'
import { fittingName, pathWithEnding } from './name-length.ts'

const VIDEO_FILE = /\.(?:mp4|mkv|webm|mov)$/i
const WORK_FILE = /(?:\.trimming\.(?:mp4|mkv|webm|mov)|\.trimbak)$/i

/** Ends the name of a clip that has stepped aside for its new version. */
export const ASIDE_ENDING = '.trimbak'
export const asideOf = (clip: string) => pathWithEnding(clip, ASIDE_ENDING)

/** Files that an edit makes on its way; they are never clips. */
export const isWorkFile = (name: string) => WORK_FILE.test(name)

export const isVideoFile = (name: string) => VIDEO_FILE.test(name) && !isWorkFile(name)

/** The work file for a video, beside it. An edit that needs several tells them apart by their steps. */
export function workFileOf(path: string, step = ''): string {
  const { dir, name, ext } = parse(path)
  return join(dir, fittingName(name, `${step}.trimming${ext || '.mp4'}`))
}
