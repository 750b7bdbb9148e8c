import { mediaAddress } from '../../../../shared/media-url.ts'
import type { LibraryClip } from '../../../../shared/records/library.ts'

/** A file, and which part of the whole recording it contains. */
export interface PlayedFile {
  src: string
  fromSec: number
  untilSec: number
}

/** A stream may have been recorded into several files, which are played as one. */
export function playedFiles({ mediaUrl, vod }: LibraryClip): readonly PlayedFile[] {
  const [first, ...others] = vod?.files ?? []
  // If only one file of a longer recording is left, it still starts at its own time.
  if (!vod || (others.length === 0 && !first?.fromSec))
    return [{ src: mediaAddress(mediaUrl), fromSec: 0, untilSec: Infinity }]
  return vod.files.map(({ mediaUrl: url, ...range }) => ({ src: mediaAddress(url), ...range }))
}

/** The index of the file that contains this time. */
export const fileIndexAt = (files: readonly PlayedFile[], sec: number) =>
  Math.max(
    0,
    files.findLastIndex(({ fromSec }) => fromSec <= sec),
  )
