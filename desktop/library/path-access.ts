import { realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import { pathInside } from '../files/folders.ts'
import { isPrivatePath } from '../files/media-folders.ts'

/** Which files the client may play, edit and send. */
export interface PathAccess {
  /** Replaces the folders that the last scan found. */
  setRoots(folders: Iterable<string>): void
  /** A file inside the screenshots folder or a folder of clips, and no work in progress. */
  isAllowed(path: string): Promise<boolean>
  isPlayable(path: string): Promise<boolean>
  /** Lets one kept original be played. */
  allowOriginal(path: string): void
}

/** Where the path really leads counts, also over links. */
export async function isInside(path: string, folder: string) {
  try {
    const [root, file] = await Promise.all([realpath(folder), realpath(path)])
    return pathInside(root, file) !== undefined
  } catch {
    return false // not there, or not readable
  }
}

export function createPathAccess({ screenshotsFolder }: { screenshotsFolder: () => string }): PathAccess {
  let roots: readonly string[] = []
  const playableOriginals = new Set<string>()

  async function isAllowed(path: string) {
    const full = resolve(path)
    if (path === '' || isPrivatePath(full)) return false
    for (const root of [screenshotsFolder(), ...roots]) if (await isInside(full, root)) return true
    return false
  }

  return {
    setRoots: (folders) => (roots = [...new Set(folders)]),
    isAllowed,
    isPlayable: async (path) => playableOriginals.has(resolve(path)) || isAllowed(path),
    allowOriginal: (path) => playableOriginals.add(resolve(path)),
  }
}
