import { Refusal } from '../http/refusal.ts'

export const START_BYTES = 192

/**
 * The first bytes of the videos and pictures that players send: MP4, Matroska, Ogg, Flash, MPEG streams, JPEG, PNG,
 * GIF, WebP.
 */
const MEDIA_START =
  /^(?:.{4}(?:ftyp|moov|mdat|free|skip|wide|pnot)|.E\xdf\xa3|OggS|FLV|G.{187}G|\xff\xd8\xff|\x89PNG|GIF8|RIFF.{4}WEBP)/s

/**
 * Refuses files that don't begin like a video or picture. Otherwise, somebody could upload a playlist as a video:
 * browsers play these, and load every address in them.
 */
export function checkStart(content: Uint8Array): void {
  if (!MEDIA_START.test(Buffer.from(content.subarray(0, START_BYTES)).toString('latin1')))
    throw new Refusal(415, 'UNSUPPORTED', 'This is not a picture or a video')
}
