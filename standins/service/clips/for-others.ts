import { Refusal } from '../http/refusal.ts'
import type { Service } from '../topics.ts'
import type { CloudClip } from './records.ts'

/** Browsers can't draw photos as phones store them. Their owner, too, sees the copy for others. */
export const isPhonePhoto = ({ file }: Pick<CloudClip, 'file'>) => /\.hei[cf]$/.test(file)

/**
 * Clips that can't be shown to others. Finding that out may take minutes, so it isn't repeated each time that somebody
 * opens the clip. It is after a while, as the computer may only have been too busy.
 */
const refusals = new WeakMap<CloudClip, { refusal: Refusal; until: number }>()
const REFUSED_MS = 3_600_000

/**
 * Returns the clip as others get it, without its location data. That is a copy: the player's own file must stay the
 * same, byte by byte, because the desktop recognises it by its hash. Refuses clips that are too large for this.
 */
export async function clipForOthers(
  { clips, shownMedia, uploads, now }: Pick<Service, 'clips' | 'shownMedia' | 'uploads' | 'now'>,
  clip: CloudClip,
): Promise<CloudClip> {
  const { file, ownerId, copy: known } = clip
  if (known?.isChecked && known.of === file) return withFile(clip, known.file)
  const refused = refusals.get(clip)
  if (refused && refused.until > now()) throw refused.refusal
  const copy = await shownMedia.copyOf(ownerId, file).catch((error: unknown) => {
    if (error instanceof Refusal) refusals.set(clip, { refusal: error, until: now() + REFUSED_MS })
    throw error
  })
  clips.change(clip, { copy: { of: file, file: copy, isChecked: true } })
  uploads.discardSoon({ copy: known }, { file: copy }) // the player may have deleted the clip meanwhile
  return withFile(clip, copy)
}

const withFile = (clip: CloudClip, copy: string): CloudClip => ({
  ...clip,
  file: copy,
  poster: clip.poster === clip.file ? copy : clip.poster,
})
