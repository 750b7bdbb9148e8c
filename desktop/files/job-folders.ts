import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** Makes a folder for each job inside one of their own. What a crash has left there of the last run is gone at once. */
export function createJobFolders(folder: string): () => Promise<string> {
  const cleaned = rm(folder, { recursive: true, force: true }).catch(() => {})
  return async () => {
    await cleaned
    await mkdir(folder, { recursive: true })
    return mkdtemp(join(folder, 'job-'))
  }
}
