import { rm } from 'node:fs/promises'
import { isAbsolute, join, parse, sep } from 'node:path'
import { pathInside } from './folders.ts'
import { clipName, type MediaFolders } from './media-folders.ts'
import { fittingName } from './name-length.ts'

/** The recordings of the camera beside the clips: one file a clip, at the same place below a folder of their own. */
export interface CameraTracks {
  readonly folder: string
  pathFor(clip: string): string
  holds(path: string): boolean
  /**
   * The form in which manifests name a recording: relative to the folder, so that it still holds when the player's home
   * moves.
   */
  toStored(path: string): string
  /** Also reads the absolute paths of older manifests. Undefined for a file outside the folder. */
  fromStored(stored: string): string | undefined
  remove(clip: string): Promise<void>
}

const FOLDER = 'kestova-facecam-tracks'

export function cameraTracks({
  userData,
  folders,
}: {
  userData: string
  folders: Pick<MediaFolders, 'clips'>
}): CameraTracks {
  const folder = join(userData, FOLDER)
  const holds = (path: string) => pathInside(folder, path) !== undefined

  function pathFor(clip: string) {
    const { dir, name, base, ext } = parse(clipName(folders, clip))
    // "a.mkv" beside "a.mp4" has a camera of its own.
    return join(folder, dir, fittingName(ext.toLowerCase() === '.mp4' ? name : base, '.facecam.mp4'))
  }

  return {
    folder,
    pathFor,
    holds,
    toStored: (path) => (pathInside(folder, path) ?? path).replaceAll(sep, '/'),
    fromStored(stored) {
      const above = stored.lastIndexOf(FOLDER + sep)
      const name = above === -1 ? stored : stored.slice(above + FOLDER.length + 1)
      const path = join(folder, name)
      return !isAbsolute(name) && holds(path) ? path : undefined
    },
    remove: (clip) =>
      rm(pathFor(clip), { force: true }).catch((error: unknown) =>
        console.warn('[facecam] could not remove the facecam track', error),
      ),
  }
}
