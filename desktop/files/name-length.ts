import { createHash } from 'node:crypto'
import { join, parse } from 'node:path'

/** What disks take for one name. Windows counts characters, all others bytes. */
const MAX_NAME_LENGTH = 255
const SUM_LENGTH = 16

const lengthOnDisk = (text: string) => (process.platform === 'win32' ? text.length : Buffer.byteLength(text))

/** The beginning of a name, as much as the disk takes for so many letters. */
export function cutName(name: string, maxLength: number): string {
  let length = 0
  let end = 0
  // Half a character would come back from the disk as another one.
  for (const character of name) {
    length += lengthOnDisk(character)
    if (length > maxLength) break
    end += character.length
  }
  return name.slice(0, end)
}

/** A name with its ending. One that is too long for the disk is cut, and told from others by a sum of the whole. */
export function fittingName(stem: string, ending: string): string {
  const room = MAX_NAME_LENGTH - lengthOnDisk(ending)
  if (lengthOnDisk(stem) <= room) return stem + ending
  const sum = createHash('sha1').update(stem).digest('hex').slice(0, SUM_LENGTH)
  return `${cutName(stem, room - SUM_LENGTH - 1)}-${sum}${ending}`
}

/** A file that belongs to another: beside it, under its name with one more ending. */
export function pathWithEnding(path: string, ending: string): string {
  const { dir, name, ext } = parse(path)
  return join(dir, fittingName(name, ext + ending))
}
