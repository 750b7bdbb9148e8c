import type { Service } from '../topics.ts'
import type { CloudClip } from './records.ts'

/**
 * Returns the clip as others get it, without its location data. That is a copy: the player's own file must stay the
 * same, byte by byte, because the desktop recognises it by its hash. Refuses clips that are too large for this.
 */
export async function clipForOthers(
  { clips, files, shownMedia }: Pick<Service, 'clips' | 'files' | 'shownMedia'>,
  clip: CloudClip,
): Promise<CloudClip> {
  const { file, ownerId, poster } = clip
  const copy = clip.copy?.of === file ? clip.copy.file : await shownMedia.copyOf(ownerId, file)
  if (clip.copy?.of !== file) clips.change(clip, { copy: { of: file, file: copy } })
  if (copy === file) return clip
  return {
    ...clip,
    file: copy,
    poster: poster === file ? copy : poster,
    sizeBytes: (await files.sizeOf(copy)) ?? clip.sizeBytes,
    contentHash: await files.hashOf(copy),
  }
}
