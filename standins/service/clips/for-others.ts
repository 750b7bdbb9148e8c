import type { Files } from '../media/files.ts'
import type { Service } from '../topics.ts'
import type { CloudClip } from './records.ts'

/** Browsers can't draw photos as phones store them. Their owner, too, sees the copy for others. */
export const isPhonePhoto = ({ file }: Pick<CloudClip, 'file'>) => /\.hei[cf]$/.test(file)

/**
 * Returns the clip as others get it, without its location data. That is a copy: the player's own file must stay the
 * same, byte by byte, because the desktop recognises it by its hash. Refuses clips that are too large for this.
 */
export async function clipForOthers(
  { clips, files, shownMedia, uploads }: Pick<Service, 'clips' | 'files' | 'shownMedia' | 'uploads'>,
  clip: CloudClip,
): Promise<CloudClip> {
  const { file, ownerId, copy: known } = clip
  if (known?.isChecked && known.of === file) return withFile(files, clip, known.file)
  const copy = await shownMedia.copyOf(ownerId, file)
  clips.change(clip, { copy: { of: file, file: copy, isChecked: true } })
  const shown = await withFile(files, clip, copy)
  uploads.discardSoon({ copy: known }, { file: copy }) // the player may have deleted the clip meanwhile
  return shown
}

async function withFile(files: Files, clip: CloudClip, copy: string): Promise<CloudClip> {
  const { file, poster, sizeBytes } = clip
  if (copy === file) return clip
  return {
    ...clip,
    file: copy,
    poster: poster === file ? copy : poster,
    sizeBytes: (await files.sizeOf(copy)) ?? sizeBytes,
    contentHash: await files.hashOf(copy),
  }
}
