import { open, type FileHandle } from 'node:fs/promises'
import { matroskaDuration } from './matroska.ts'
import { readMp4Duration } from './mp4-boxes.ts'

/** A clip's length in seconds as its file tells it, whatever the name ends with; nothing when it does not. */
export const readDuration = async (path: string): Promise<number | undefined> =>
  (await readMp4Duration(path)) ?? (await readMatroskaDuration(path))

async function readMatroskaDuration(path: string) {
  let file: FileHandle | undefined
  try {
    file = await open(path)
    return await matroskaDuration(file, (await file.stat()).size)
  } catch {
    return undefined // the caller lists the clip without a length
  } finally {
    await file?.close()
  }
}
