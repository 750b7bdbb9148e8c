import { randomUUID } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { contentTypeOf, PLAIN_BYTES, uploadEndingOf } from '../../../shared/content-types.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { createTurns } from '../../../shared/turns.ts'
import { bytesOf, type Clips } from '../clips/clips.ts'
import type { CloudClip } from '../clips/records.ts'
import type { Store } from '../data/store.ts'
import { Refusal, forbidden, notFound } from '../http/refusal.ts'
import type { Player } from '../people/records.ts'
import type { Posts } from '../posts/posts.ts'
import type { PostMedia } from '../posts/records.ts'
import { checkStart, START_BYTES } from './check-start.ts'
import type { Files } from './files.ts'
import type { Companion, Upload } from './records.ts'
import { refuseHugePicture, type ShownMedia } from './shown-media.ts'

export const MAX_CLIP_BYTES = 500 * 1024 * 1024
const MAX_POSTER_BYTES = 20 * 1024 * 1024
/** The size of a player's cloud storage. Creators have more. */
export const STORAGE_BYTES = 10 * 1024 ** 3

const POSTER_PIXELS = 1920 * 1080

const ADDRESS_MS = 15 * 60_000
const UPLOAD_MS = 60 * 60_000
/** Of one player. When more are announced, the oldest are forgotten. */
const MOST_OPEN_UPLOADS = 100

/** The answer if the announced file was uploaded before. */
export const NOTHING_TO_SEND = {
  uploadId: undefined,
  uploadUrl: undefined,
  contentType: undefined,
  urlExpiresAt: undefined,
  expiresAt: undefined,
  posterUploadUrl: undefined,
  companionUploadUrls: undefined,
}

interface Announcement {
  purpose: Upload['purpose']
  filename: string
  contentType: string
  sizeBytes: number
  contentHash?: string | undefined
  posterSizeBytes?: number | undefined
  companions?: readonly Omit<Companion, 'file'>[] | undefined
  replacesCloudClipId?: string | undefined
}

interface Completion<Made> {
  purpose: Upload['purpose']
  contentHash?: string | undefined
  /** What was made of the upload before. */
  made: () => Made | undefined
  make: (upload: Upload) => Promise<Made>
}

type Discarded = Partial<CloudClip> | PostMedia | Upload

const filesOf = (item: Discarded) => [
  item.file,
  item.poster,
  'filmstrip' in item ? item.filmstrip : undefined,
  'copy' in item ? item.copy?.file : undefined,
  ...('companions' in item ? (item.companions ?? []).map(({ file }) => file) : []),
]

interface Keeping {
  folder?: string
  /** Larger pictures are reduced. */
  mostPixels?: number
}

interface UploadsOptions {
  store: Store
  files: Files
  clips: Clips
  posts: Posts
  storageBytes(player: Player): number
  shownMedia: ShownMedia
  now: () => number
}

/**
 * The file ending for a picture or video. Unusual kinds of videos are sent without a type, so they are recognised by
 * their names.
 */
function endingOf(contentType: string, fileName: string) {
  const isRarerVideo = contentType === PLAIN_BYTES && contentTypeOf(fileName).startsWith('video/')
  return isRarerVideo ? extname(fileName).toLowerCase() : uploadEndingOf(contentType)
}

/**
 * An upload has three steps: the client announces a file and gets an address, sends the file there, and tells what to
 * make from it.
 */
export function createUploads({ store, files, clips, posts, storageBytes, shownMedia, now }: UploadsOptions) {
  const uploads = store.table<Upload>('uploads', ({ uploadId }) => uploadId)
  /** A player's uploads end one after another, so that each one finds the storage as the last one has left it. */
  const inTurn = createTurns()

  /** Refuses a file for which the player's storage has no room. */
  function refuseFull(player: Player, added: Parameters<typeof bytesOf>[0]) {
    if (clips.usedBytes(player) + bytesOf(added) > storageBytes(player))
      throw new Refusal(507, 'STORAGE_FULL', 'Your storage is full')
  }

  function forgetOldest(player: Player) {
    const forgotten = uploads.filter(({ ownerId }) => ownerId === player.userId).slice(0, -MOST_OPEN_UPLOADS)
    if (forgotten.length === 0) return
    uploads.remove((upload) => forgotten.includes(upload))
    discardSoon(...forgotten)
  }

  function announce(
    player: Player,
    { purpose, filename, companions = [], posterSizeBytes = 0, ...announced }: Announcement,
  ) {
    const { contentType, sizeBytes } = announced
    const extension = endingOf(contentType, filename)
    if (!extension) throw new Refusal(400, 'UNSUPPORTED', `${contentType} is not a picture or a video`)
    const isTooLarge = [announced, ...companions].some((each) => each.sizeBytes > MAX_CLIP_BYTES)
    if (isTooLarge || posterSizeBytes > MAX_POSTER_BYTES) throw new Refusal(413, 'TOO_LARGE', 'The file is too large')
    refuseFull(player, { sizeBytes, companions })
    const uploadId = randomUUID()
    const base = `uploads/${player.userId}/${uploadId}`
    const urlExpiresAt = now() + ADDRESS_MS
    const upload = uploads.put({
      ...announced,
      uploadId,
      ownerId: player.userId,
      purpose,
      file: `${base}${extension}`,
      poster: posterSizeBytes ? `${base}-poster.jpg` : undefined,
      companions: companions.map((companion, index) => ({ ...companion, file: `${base}-companion-${index}.mp4` })),
      expiresAt: new Date(now() + UPLOAD_MS).toISOString(),
    })
    forgetOldest(player)
    const address = (file: string, type: string, size: number) => files.uploadAddress(file, type, size, urlExpiresAt)
    return {
      alreadyInLibrary: undefined,
      uploadId,
      uploadUrl: address(upload.file, contentType, sizeBytes),
      contentType,
      urlExpiresAt: new Date(urlExpiresAt).toISOString(),
      expiresAt: upload.expiresAt,
      posterUploadUrl: upload.poster ? address(upload.poster, 'image/jpeg', posterSizeBytes) : undefined,
      companionUploadUrls: Object.fromEntries(
        upload.companions.map((companion) => [
          companion.kind,
          address(companion.file, 'video/mp4', companion.sizeBytes),
        ]),
      ),
    }
  }

  /**
   * Ends an upload: `make` gets it with the files that have really arrived, which nobody can exchange any more. Clients
   * ask again when an answer was lost, so `made` looks first for what was made of it.
   */
  const complete = <Made>(player: Player, uploadId: string, { purpose, contentHash, made, make }: Completion<Made>) =>
    inTurn.take(player.userId, async () => {
      const known = made()
      if (known) return known
      const upload = uploads.get(uploadId)
      if (!upload || upload.purpose !== purpose) throw notFound('upload')
      if (upload.ownerId !== player.userId) throw forbidden('This upload is not yours')
      if (Date.parse(upload.expiresAt) < now()) throw new Refusal(410, 'UPLOAD_EXPIRED', 'The upload has expired')
      if (!(await files.admit(upload.file))) throw new Refusal(409, 'NOT_UPLOADED', 'The file has not arrived yet')
      try {
        const result = await make(await look(player, upload, contentHash))
        uploads.remove((each) => each === upload)
        return result
      } catch (error) {
        if (error instanceof Refusal) await discard(upload) // its files may be sent again
        throw error
      }
    })

  async function look(player: Player, upload: Upload, contentHash: string | undefined): Promise<Upload> {
    const actualHash = await files.hashOf(upload.file)
    for (const expected of [upload.contentHash, contentHash]) {
      if (expected && expected !== actualHash)
        throw new Refusal(422, 'HASH_MISMATCH', 'The file is not the one announced')
    }
    const sizes = await Promise.all(upload.companions.map(({ file }) => files.admit(file)))
    const companions = upload.companions.filter((_, index) => sizes[index])
    refuseFull(player, { ...upload, companions }) // others may have arrived since it was announced
    return { ...upload, contentHash: actualHash, poster: await posterOf(upload), companions }
  }

  /** Undefined if no preview picture was sent, or none that others could see. */
  async function posterOf({ ownerId, poster }: Upload) {
    if (!poster || !(await files.admit(poster))) return undefined
    try {
      const { content } = await shownMedia.picture(ownerId, await readFile(files.pathOf(poster)), {
        mostPixels: POSTER_PIXELS,
      })
      await files.save(poster, content)
      return poster
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      await files.remove(poster)
      return undefined
    }
  }

  /** Clients also cancel when only the answer to `complete` was lost. What was made by then stays. */
  const cancel = (player: Player, uploadId: string) =>
    inTurn.take(player.userId, async () => {
      const upload = uploads.get(uploadId)
      if (upload?.ownerId !== player.userId) throw notFound('upload')
      uploads.remove((each) => each === upload)
      await discard(upload)
    })

  /** Stores a picture that was sent with a form, by default in the player's own folder, as others may see it. */
  async function keepPicture(
    { userId }: Player,
    upload: File,
    { folder = `uploads/${userId}`, ...wanted }: Keeping = {},
  ) {
    refuseHugePicture(upload.size)
    const { ending, content } = await shownMedia.picture(userId, await upload.bytes(), wanted)
    const file = `${folder}/${randomUUID()}${ending}`
    await files.save(file, content)
    return file
  }

  /** Stores a film that was sent with a form. Others may only see what `shownMedia` makes of it. */
  async function keepFilm({ userId }: Player, upload: File) {
    const ending = endingOf(upload.type, upload.name)
    if (!ending) throw new Refusal(415, 'UNSUPPORTED', 'This is not a video')
    checkStart(await upload.slice(0, START_BYTES).bytes())
    const file = `uploads/${userId}/${randomUUID()}${ending}`
    await files.make(file, (work) => pipeline(Readable.fromWeb(upload.stream() as never), createWriteStream(work)))
    return file
  }

  /** Whether anything still shows the file. Posts, clips and friends' copies can share one. */
  const isUsed = (name: string) => clips.showsFile(name) || posts.showsFile(name)

  /** Deletes the files of an upload, or of something that was deleted, except those that are still used. */
  const discard = (...gone: readonly Discarded[]) => files.removeUnused(gone.flatMap(filesOf), isUsed)

  /** The same, but nobody waits for it. */
  function discardSoon(...gone: readonly Discarded[]) {
    discard(...gone).catch((error) => console.warn('[service] a file could not be deleted:', messageOf(error)))
  }

  return { announce, complete, cancel, refuseFull, keepPicture, keepFilm, discard, discardSoon }
}
