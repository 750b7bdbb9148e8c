import type { Stats } from 'node:fs'
import { findVideos, readFiles, type FileFacts, type VideoFile } from './video-files.ts'

export interface ClipFile extends VideoFile {
  stats: Stats
}

/** The files of the clips folder. A scan asks twice, to follow clips that moved and to list them, but reads once. */
export interface ClipFiles {
  read(): Promise<readonly ClipFile[]>
  /** What was read last; nobody else gets the same again. */
  take(): Promise<readonly ClipFile[]>
}

export function createClipFiles(folder: string, facts: Pick<FileFacts, 'stats'>): ClipFiles {
  let last: readonly ClipFile[] | undefined

  async function read() {
    last = await readFiles(await findVideos(folder), async (file) => {
      const stats = facts.stats(file.path)
      return stats && { ...file, stats }
    })
    return last
  }

  return {
    read,
    async take() {
      const files = last ?? (await read())
      last = undefined
      return files
    },
  }
}
