import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { clipName } from '../../files/media-folders.ts'
import type { LibraryCore } from '../library-core.ts'
import type { KeptOriginal } from '../list/clip-index.ts'

export interface Original {
  file: string
  record: KeptOriginal
}

/** The clips as they were before their first edit: at the same place as the clip, below a folder of their own. */
export interface KeptOriginals {
  pathFor(clipPath: string): string
  /** Nothing unless both the file and its record are there. */
  of(clip: Pick<LibraryClip, 'filePath'>): Original | undefined
  /** The original of a clip that shows the camera, when it does not show it itself. */
  cameraFreeOf(clip: Pick<LibraryClip, 'filePath'>): Original | undefined
}

export function createKeptOriginals({
  folders,
  index,
  manifests,
}: Pick<LibraryCore, 'folders' | 'index' | 'manifests'>): KeptOriginals {
  const pathFor = (clipPath: string) => join(folders.originals, clipName(folders, clipPath))

  function of({ filePath }: Pick<LibraryClip, 'filePath'>) {
    const record = index.read(filePath)?.original
    const file = pathFor(filePath)
    return record && existsSync(file) ? { file, record } : undefined
  }

  return {
    pathFor,
    of,
    cameraFreeOf(clip) {
      const original = of(clip)
      return original?.record.cameraFree && manifests.read(clip.filePath)?.facecamBurnedIn ? original : undefined
    },
  }
}
