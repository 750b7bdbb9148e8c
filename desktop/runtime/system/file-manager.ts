import { stat } from 'node:fs/promises'
import { resolve } from 'node:path'
import type { SystemServices } from '../runtime.ts'

export type FileManager = Pick<SystemServices, 'reveal' | 'openFolder' | 'moveToTrash'>

const exists = (path: string) =>
  stat(path).then(
    () => true,
    () => false,
  )

const withPath = (act: (path: string) => Promise<boolean>) => async (path: string) => {
  const full = resolve(path)
  return (await exists(full)) && act(full)
}

/** The system's own, which answers false for what is not there. */
export async function findFileManager(): Promise<FileManager> {
  const side = process.platform === 'win32' ? import('./file-manager.windows.ts') : import('./file-manager.linux.ts')
  const { fileManager } = await side
  return {
    reveal: withPath(fileManager.reveal),
    openFolder: withPath(fileManager.openFolder),
    async moveToTrash(path) {
      try {
        return await withPath(fileManager.moveToTrash)(path)
      } catch (error) {
        console.warn('[runtime] could not move a file to the trash', error)
        return false
      }
    },
  }
}
