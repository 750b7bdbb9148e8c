import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { join } from 'node:path'

/** What another program holds open, such as a virus scanner, stays until the next start. */
export const removeFolder = (folder: string): Promise<void> =>
  rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch((error: unknown) =>
    console.warn(`[files] ${folder} could not be removed`, error),
  )

/** Makes a folder for each job inside one of their own. What a crash has left there of the last run is gone at once. */
export function createJobFolders(folder: string): () => Promise<string> {
  const cleaned = removeFolder(folder)
  return async () => {
    await cleaned
    await mkdir(folder, { recursive: true })
    return mkdtemp(join(folder, 'job-'))
  }
}
