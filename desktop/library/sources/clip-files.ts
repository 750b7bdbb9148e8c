import type { Stats } from 'node:fs'
import { findVideos, readFiles, type FileFacts, type VideoFile } from './video-files.ts'

export interface ClipFile extends VideoFile {
  stats: Stats
}

/** The files of the clips folder. A scan asks twice, to follow clips that moved and to list them, but reads once. */
export interface ClipFiles {
  read(): Promise<readonly ClipFile[]>
  /** Returns what was read last, once; after that the folder is read anew. */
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
