import type { Service } from '../topics.ts'
import type { CloudClip } from './records.ts'

/**
 * The clip as others get it, without its place. The player's own file keeps its bytes, by which it is told from others
 * on their disk. Refuses a clip that is too large for others.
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
