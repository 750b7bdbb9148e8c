import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { VodRecord } from '../../../shared/records/vod.ts'

/** What exports ask of the player's clips. */
export interface ExportLibrary {
  getClips(): readonly LibraryClip[]
  findClip(id: string): LibraryClip | undefined
  /** Clips of other programs have none. */
  manifestOf(clip: LibraryClip): ClipManifest | undefined
  /** The recording that is listed as this clip. */
  vodFor(clipId: string): VodRecord | undefined
  /** Reads a clip's files for long; the signal ends that when the clip is deleted. */
  readClip<T>(id: string, read: (signal: AbortSignal) => Promise<T>): Promise<T>
}
