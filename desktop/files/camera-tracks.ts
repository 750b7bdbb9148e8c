import { rm } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { pathInside } from './folders.ts'
import { fittingName } from './name-length.ts'

/** The recordings of the camera beside the clips: one file a clip, in a folder of their own. */
export interface CameraTracks {
  readonly folder: string
  pathFor(clip: string): string
  holds(path: string): boolean
  remove(clip: string): Promise<void>
}

export function cameraTracks({ userData }: { userData: string }): CameraTracks {
  const folder = join(userData, 'kestova-facecam-tracks')
  const pathFor = (clip: string) => join(folder, fittingName(parse(clip).name, '.facecam.mp4'))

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
