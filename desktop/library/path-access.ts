import { realpath } from 'node:fs/promises'
import { isAbsolute, relative, resolve } from 'node:path'
import { PRIVATE_FOLDERS } from './sources/video-files.ts'

const onWindows = process.platform === 'win32'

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

async function isInside(path: string, folder: string) {
  try {
    const [file, root] = await Promise.all([realpath(path), realpath(folder)])
    const inside = onWindows ? relative(root.toLowerCase(), file.toLowerCase()) : relative(root, file)
    return inside !== '' && !/^\.\.(?:[/\\]|$)/.test(inside) && !isAbsolute(inside)
  } catch {
    return false // not there, or not readable
  }
}

export function createPathAccess({ screenshotsFolder }: { screenshotsFolder: () => string }): PathAccess {
  let roots: readonly string[] = []
  const playableOriginals = new Set<string>()

  async function isAllowed(path: string) {
    const full = resolve(path)
    if (path === '' || full.split(/[/\\]/).some((segment) => PRIVATE_FOLDERS.has(segment.toLowerCase()))) return false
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
