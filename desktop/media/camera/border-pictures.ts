/*
 * Checks border pictures that come as bytes, from a local file or from a URL, and keeps them in
 * one folder under names made from their content. The file and download routes limit the size
 * first and then end in storeBorderPicture, which sniffs the type, hashes the bytes and has ffmpeg
 * measure the transparency before a picture gets its final name. Callers hold on to that name:
 * borderPicturePath turns it back into a path, and borderPicturePreview into a data URL.
 */
import { createHash, randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import type { ReadableStream } from 'node:stream/web'
import { byteCap } from '../../files/byte-cap.ts'
import { moveFile } from '../../files/move-file.ts'
import { argList } from '../tool/arg-list.ts'
import { runFfmpeg } from '../tool/run-ffmpeg.ts'
import { MAX_BORDER_BYTES, sniffBorderImage, type BorderPictureProblem } from './border-picture-check.ts'

type BorderPictureResult = { ok: true; image: string } | { ok: false; problem: BorderPictureProblem }

/** The pictures that players put around their camera, each kept once under the digest of its bytes. */
export interface BorderPictures {
  storeBorderPicture(bytes: Buffer): Promise<BorderPictureResult>
  /** Takes in a file that the player chose. */
  readBorderPictureFile(path: string): Promise<BorderPictureResult>
  /** Takes in the picture of a style pack. */
  downloadBorderPicture(url: string): Promise<BorderPictureResult>
  borderPicturePath(name: string): string | undefined
  /** The picture as a data URL. */
  borderPicturePreview(name: string): Promise<string | undefined>
}

const TIMEOUT_MS = 15_000
const THUMBNAIL_SIDE = 32
/** A border that hides nearly all of the camera is a mistake. */
const MIN_TRANSPARENT_SHARE = 0.1

const refused = (problem: BorderPictureProblem) => ({ ok: false, problem }) as const

export function createBorderPictures({
  folder,
  ffmpegPath,
  serviceUrl = '',
}: {
  folder: string
  ffmpegPath: () => string | undefined
  /** Pictures may come from this service over http, too; from all others only over https. */
  serviceUrl?: string
}): BorderPictures {
  const pathOf = (name: string) => join(folder, name)
  const serviceOrigin = URL.canParse(serviceUrl) ? new URL(serviceUrl).origin : undefined

  // An address that does not parse is refused. When serviceUrl does not parse, serviceOrigin is
  // undefined and equals no origin, so https alone passes. An origin includes the port, so http on
  // another port of the service's host is refused too.
  function isTrusted(address: string) {
    const url = URL.canParse(address) ? new URL(address) : undefined
    return url?.protocol === 'https:' || (url !== undefined && url.origin === serviceOrigin)
  }

  function borderPicturePath(name: string) {
    // The name becomes part of a path, so a slash or a parent folder in it must not get as far as
    // the disk.
    const isName = /^[a-f0-9]{64}\.(?:png|webp)$/.test(name)
    return isName && existsSync(pathOf(name)) ? pathOf(name) : undefined
  }

  async function storeBorderPicture(bytes: Buffer): Promise<BorderPictureResult> {
    const check = sniffBorderImage(bytes)
    if (!check.ok) return check
    const image = `${createHash('sha256').update(bytes).digest('hex')}.${check.ext}`
    if (existsSync(pathOf(image))) return { ok: true, image }
    // The random part keeps two stores of the same picture from writing to one file. A name of
    // this form does not match the pattern in borderPicturePath, so a half-checked picture can't
    // be looked up.
    const part = `${pathOf(image)}.${randomUUID()}.part.${check.ext}`
    try {
      await mkdir(folder, { recursive: true })
      await writeFile(part, bytes)
      const transparent = await transparentShare(part)
      if (transparent === undefined) return refused('unreadable')
      if (transparent < MIN_TRANSPARENT_SHARE) return refused('opaque')
      await moveFile(part, pathOf(image))
      return { ok: true, image }
    } finally {
      // Runs after refusals and errors as well; force keeps a part file that was moved or never
      // written from raising an error.
      await rm(part, { force: true })
    }
  }

  // Shrinks the alpha channel of the first frame to 32 by 32 grey pixels of one byte each, 1024
  // bytes in all, and counts those below 128. With 103 of them the share is about 0.1006 and
  // passes the minimum; with 102 it is about 0.0996 and does not. Undefined means that nothing
  // could be measured, also when there is no ffmpeg.
  async function transparentShare(path: string) {
    const tool = ffmpegPath()
    if (!tool) return undefined
    const filter = `format=rgba,alphaextract,scale=${THUMBNAIL_SIDE}:${THUMBNAIL_SIDE}`
    const args = argList`-v error -i ${path} -frames:v 1 -vf ${filter} -f rawvideo -pix_fmt gray pipe:1`
    const maxBytes = THUMBNAIL_SIDE ** 2
    const run = await runFfmpeg(tool, args, TIMEOUT_MS, 'border alpha', { maxBytes }).catch(() => undefined)
    if (run?.stdout.length !== maxBytes) return undefined
    return run.stdout.filter((alpha) => alpha < 128).length / maxBytes
  }

  return {
    storeBorderPicture,
    borderPicturePath,

    async readBorderPictureFile(path) {
      try {
        const { size } = await stat(path)
        // The size is checked before the file is loaded into memory. The await keeps a failed
        // store inside this try, so it becomes a refusal.
        return size > MAX_BORDER_BYTES ? refused('too-large') : await storeBorderPicture(await readFile(path))
      } catch (error) {
        console.warn('[facecam] could not read a border picture', error)
        return refused('unreadable')
      }
    },

    async downloadBorderPicture(url) {
      if (!isTrusted(url)) return refused('unreadable')
      try {
        const response = await fetch(url, { signal: AbortSignal.timeout(TIMEOUT_MS) })
        if (!response.ok || !response.body) return refused('unreadable')
        // A missing header counts as 0 and an odd one as NaN; neither exceeds the limit, so the
        // byte cap below has to decide.
        if (Number(response.headers.get('content-length')) > MAX_BORDER_BYTES) return refused('too-large')
        const body = Readable.fromWeb(response.body as ReadableStream<Uint8Array>)
        const cap = byteCap('border picture', MAX_BORDER_BYTES)
        const bytes = await buffer(body.compose(cap)).catch(() => undefined)
        return bytes ? await storeBorderPicture(bytes) : refused('too-large')
      } catch (error) {
        console.warn('[facecam] could not download a pack’s border picture', error)
        return refused('unreadable')
      }
    },

    async borderPicturePreview(name) {
      const path = borderPicturePath(name)
      const bytes = path && (await readFile(path).catch(() => undefined))
      return bytes
        ? `data:image/${name.endsWith('.webp') ? 'webp' : 'png'};base64,${bytes.toString('base64')}`
        : undefined
    },
  }
}
