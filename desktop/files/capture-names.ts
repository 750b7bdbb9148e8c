import { existsSync } from 'node:fs'
import { extname, join } from 'node:path'
import { RENDERED_NAME } from '../../shared/rendered-names.ts'
import { cutName, fittingName } from './name-length.ts'

const MAX_CHARACTERS = 60
/** Two such names, a time and what edits add still make one name for the disk. */
const MAX_LENGTH = 100

/** Windows takes these for devices, whatever follows their first dot. */
const DEVICE_NAME = /^(?:con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i

/** A game's or window's name without what file systems refuse. */
export function safeCaptureName(text: string): string {
  const name = text
    .replace(/[<>:"/\\|?*]|(?!\s)\p{Cc}/gu, '')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[. ]+$/, '')
    .replace(DEVICE_NAME, '$&_')
  return cutName([...name].slice(0, MAX_CHARACTERS).join(''), MAX_LENGTH) || 'Capture'
}

const two = (value: number) => String(value).padStart(2, '0')

/** Local time as "2026-04-30_21-05-09". */
export function captureTimestamp(date: Date): string {
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join('-')
  return `${day}_${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join('-')}`
}

export const screenshotFileName = (game: string, date: Date) => `${safeCaptureName(game)}_${captureTimestamp(date)}.png`

/** A path that no file uses yet; a taken name gets "-2", "-3" and so on before its ending. */
export function freePath(folder: string, fileName: string, exists: (path: string) => boolean = existsSync): string {
  const ending = RENDERED_NAME.exec(fileName)?.[0] ?? extname(fileName)
  const stem = fileName.slice(0, fileName.length - ending.length)
  let path = join(folder, fileName)
  for (let number = 2; exists(path); number += 1) path = join(folder, fittingName(stem, `-${number}${ending}`))
  return path
}
