import { mediaAddress } from '../../../../shared/media-url.ts'
import type { LibraryClip } from '../../../../shared/records/library.ts'

/** A file and the seconds that it holds of what plays. */
export interface PlayedFile {
  src: string
  fromSec: number
  untilSec: number
}

/** A stream may have been recorded in several files; they play as one. */
export function playedFiles({ mediaUrl, vod }: LibraryClip): readonly PlayedFile[] {
  const [first, ...others] = vod?.files ?? []
  // The last file that is left of a longer recording keeps its place there.
  if (!vod || (others.length === 0 && !first?.fromSec))
    return [{ src: mediaAddress(mediaUrl), fromSec: 0, untilSec: Infinity }]
  return vod.files.map(({ mediaUrl: url, ...range }) => ({ src: mediaAddress(url), ...range }))
}

/** The place of the file that holds a time. */
export const fileIndexAt = (files: readonly PlayedFile[], sec: number) =>
  Math.max(
    0,
    files.findLastIndex(({ fromSec }) => fromSec <= sec),
  )
