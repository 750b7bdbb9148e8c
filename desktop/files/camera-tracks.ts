import { rm } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { pathInside } from './folders.ts'
import { clipName, type MediaFolders } from './media-folders.ts'
import { fittingName } from './name-length.ts'

/** The recordings of the camera beside the clips: one file a clip, at the same place below a folder of their own. */
export interface CameraTracks {
  readonly folder: string
  pathFor(clip: string): string
  holds(path: string): boolean
  remove(clip: string): Promise<void>
}

export function cameraTracks({
  userData,
  folders,
}: {
  userData: string
  folders: Pick<MediaFolders, 'clips'>
}): CameraTracks {
  const folder = join(userData, 'kestova-facecam-tracks')

  function pathFor(clip: string) {
    const { dir, name, base, ext } = parse(clipName(folders, clip))
    // "a.mkv" beside "a.mp4" has a camera of its own.
    return join(folder, dir, fittingName(ext.toLowerCase() === '.mp4' ? name : base, '.facecam.mp4'))
  }

  return {
    folder,
    pathFor,
    holds: (path) => pathInside(folder, path) !== undefined,
    remove: (clip) =>
      rm(pathFor(clip), { force: true }).catch((error: unknown) =>
        console.warn('[facecam] could not remove the facecam track', error),
      ),
  }
}
