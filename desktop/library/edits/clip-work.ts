import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip, ProcessingStage } from '../../../shared/records/library.ts'
import type { LibraryCore } from '../library-core.ts'
import type { ProcessingJobs } from '../list/processing.ts'

/** What services need that draw into clips, read them for long or know more about them. */
export interface ClipWork {
  findClip(id: string): LibraryClip | undefined
  findClipAt(path: string): LibraryClip | undefined
  readManifest(clipPath: string): ClipManifest | undefined
  /**
   * Runs long work on a clip's file as it is now. The list shows the clip as busy meanwhile. Edits may go on beside the
   * work, and the signal ends it when the clip is deleted.
   */
  workOnClip<T>(
    clip: Pick<LibraryClip, 'id' | 'filePath'>,
    stage: ProcessingStage,
    work: (signal: AbortSignal) => Promise<T>,
  ): Promise<T>
}

export const createClipWork = (
  { clips, locks, manifests }: Pick<LibraryCore, 'clips' | 'locks' | 'manifests'>,
  processing: Pick<ProcessingJobs, 'run'>,
): ClipWork => ({
  findClip: clips.find,
  findClipAt: clips.findByPath,
  readManifest: manifests.read,
  workOnClip: ({ id, filePath }, stage, work) => processing.run(stage, { filePath }, () => locks.read(id, work)),
})
