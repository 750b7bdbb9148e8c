import { statSync } from 'node:fs'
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
  /** Nothing unless its file is there. */
  of(clip: Pick<LibraryClip, 'filePath'>): Original | undefined
  /** Only where the clip shows a known stretch of its picture, with nothing drawn over it. */
  samePictureOf(clip: Pick<LibraryClip, 'filePath'>): Original | undefined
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
    const file = pathFor(filePath)
    const stats = statSync(file, { throwIfNoEntry: false })
    if (!stats) return undefined
    const record = index.read(filePath)?.original ?? { savedAt: stats.mtime.toISOString(), cutUnknown: true }
    return { file, record }
  }

  return {
    pathFor,
    of,
    samePictureOf(clip) {
      const original = of(clip)
      const { cutUnknown, pixelsEdited, cameraFree } = original?.record ?? {}
      const { captionsBurnedIn, facecamBurnedIn } = manifests.read(clip.filePath) ?? {}
      const isOther = cutUnknown || pixelsEdited || captionsBurnedIn || (cameraFree && facecamBurnedIn)
      return isOther ? undefined : original
    },
    cameraFreeOf(clip) {
      const original = of(clip)
      return original?.record.cameraFree && manifests.read(clip.filePath)?.facecamBurnedIn ? original : undefined
    },
  }
}
