import type { ClipManifest, ManifestCaption } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip, ProcessingStage } from '../../../shared/records/library.ts'
import { isOwn, type LibraryCore } from '../library-core.ts'
import type { ProcessingJobs } from '../list/processing.ts'
import { cutCaptions } from '../manifests/cut-manifest.ts'
import type { ManifestChange } from '../manifests/manifest-store.ts'

/** For services outside the library that render clips, read them for long, or add to their manifests. */
export interface ClipWork {
  findClip(id: string): LibraryClip | undefined
  findClipAt(path: string): LibraryClip | undefined
  readManifest(clipPath: string): ClipManifest | undefined
  /** Makes sure that a clip has a manifest. False for clips of other programs, which get none. */
  prepareManifest(clip: LibraryClip): Promise<boolean>
  /** Waits for an edit that is putting another file in the clip's place. Nothing when the manifest stays as it was. */
  changeManifest(clip: Pick<LibraryClip, 'id' | 'filePath'>, change: ManifestChange): Promise<ClipManifest | undefined>
  /** The captions that were drawn into the clip's picture. The clip's own manifest no longer has them. */
  drawnCaptions(clipPath: string): readonly ManifestCaption[]
  /** Reads a clip's files for long. Edits may go on beside that, and the signal ends it when the clip is deleted. */
  readClip<T>(id: string, read: (signal: AbortSignal) => Promise<T>): Promise<T>
  /** Like `readClip`, for work that makes a new version of the clip: the list shows it as busy meanwhile. */
  workOnClip<T>(
    clip: Pick<LibraryClip, 'id' | 'filePath'>,
    stage: ProcessingStage,
    work: (signal: AbortSignal) => Promise<T>,
  ): Promise<T>
}

export function createClipWork(
  core: Pick<LibraryCore, 'changed' | 'clips' | 'durationOf' | 'index' | 'locks' | 'manifests'>,
  processing: Pick<ProcessingJobs, 'run'>,
): ClipWork {
  const { clips, index, locks, manifests } = core
  return {
    findClip: clips.find,
    findClipAt: clips.findByPath,
    readManifest: manifests.read,
    async prepareManifest(clip) {
      if (!isOwn(clip)) return false
      const { filePath, capturedAt } = clip
      if (manifests.read(filePath)) return true
      return Boolean(await manifests.seed(filePath, { capturedAt, durationSec: await core.durationOf(clip) }))
    },
    async changeManifest({ id, filePath }, change) {
      const stored = await manifests.patch(filePath, change)
      const captionCount = stored?.captions.length
      if (captionCount !== undefined && captionCount !== clips.find(id)?.captionCount) {
        clips.update(id, { captionCount })
        core.changed()
      }
      return stored
    },
    drawnCaptions(clipPath) {
      const { pixelsEdited, cutUnknown, window } = index.read(clipPath)?.original ?? {}
      const original = pixelsEdited && !cutUnknown && manifests.readParked(clipPath)
      if (!original) return []
      return window
        ? cutCaptions(original.captions, window.startSec, window.endSec - window.startSec)
        : original.captions
    },
    readClip: locks.read,
    workOnClip: ({ id, filePath }, stage, work) => processing.run(stage, { filePath }, () => locks.read(id, work)),
  }
}
