/*
 * Checks the picture of a form by its presence, declared type and size, in this order, before
 * `keepPicture` reads its content and stores it.
 */
import { Refusal } from '../http/refusal.ts'
import type { createUploads } from './uploads.ts'
import type { Player } from '../people/records.ts'

const MEGABYTE = 1024 * 1024
const TYPES = new Set(['image/png', 'image/jpeg', 'image/gif', 'image/webp'])

/** Stores the picture in the form's field "file", and returns its name. */
export async function takePicture(
  uploads: ReturnType<typeof createUploads>,
  player: Player,
  form: FormData,
  { maxMegabytes = 20, ...keeping }: { maxMegabytes?: number; folder?: string; mostPixels?: number } = {},
) {
  const file = form.get('file')
  if (!(file instanceof File)) throw new Refusal(400, 'INVALID', 'A picture is needed')
  // This is only the type that the sender declares. The ending of the stored file comes from the
  // content.
  if (!TYPES.has(file.type)) throw new Refusal(415, 'UNSUPPORTED', 'Only PNG, JPG, GIF and WebP pictures are taken')
  // Exactly the limit still passes: by default 20 × 1,048,576 = 20,971,520 bytes.
  if (file.size > maxMegabytes * MEGABYTE) {
    throw new Refusal(413, 'TOO_LARGE', `The picture is larger than ${maxMegabytes} MB`)
  }
  return uploads.keepPicture(player, file, keeping)
}
