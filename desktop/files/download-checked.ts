/*
 * Downloads into a ".part" file beside the target and moves it to its real name once size and
 * checksum are right. The body runs through one pipeline that counts, hashes and reports progress
 * while it writes, so the file need not be read again. Failures come out as errors that say which
 * stage went wrong.
 */
import { createHash } from 'node:crypto'
import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { Readable } from 'node:stream'
import type { ReadableStream } from 'node:stream/web'
import { pipeline } from 'node:stream/promises'
import { messageOf } from '../../shared/message-of.ts'
import { moveFile } from './move-file.ts'
import { steadyFetch } from './steady-fetch.ts'

/** What a file must be before it gets its name. */
export interface ExpectedFile {
  bytes: number
  /** The exact size isn't known: `bytes` is then a maximum. */
  mayBeSmaller?: boolean
  /** Lower-case hexadecimal. */
  sha256: string
}

export interface DownloadProgress {
  receivedBytes: number
  totalBytes: number
  fraction: number
}

export interface DownloadControls {
  signal?: AbortSignal | undefined
  onProgress?: ((progress: DownloadProgress) => void) | undefined
}

/** Downloads a file and keeps it only when it is the expected one, to the byte. */
export async function downloadChecked(
  url: string,
  path: string,
  { bytes, mayBeSmaller, sha256 }: ExpectedFile,
  { signal, onProgress }: DownloadControls = {},
): Promise<void> {
  const part = `${path}.part`
  const file = basename(path)
  try {
    // The older file goes before the request is made, so a failed download does not leave it in
    // place.
    await Promise.all([path, part].map((old) => rm(old, { force: true })))
    await mkdir(dirname(path), { recursive: true })
    const body = await request(url, file, signal)
    const hash = createHash('sha256')
    let receivedBytes = 0
    const check = async function* (chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        receivedBytes += chunk.length
        // Checked before the chunk is passed on, so the excess does not reach the disk. With 100
        // bytes expected, chunks of 60 and 50 fail at 110 with at most 60 written.
        if (receivedBytes > bytes) throw new Error(`${file} is more than ${bytes} bytes`)
        hash.update(chunk)
        onProgress?.({ receivedBytes, totalBytes: bytes, fraction: receivedBytes / bytes })
        yield chunk
      }
    }
    // Ends when the file is fully written, and by then the count and the hash cover the whole
    // body. An abort by the signal also lands in this catch.
    await pipeline(body, check, createWriteStream(part), signal ? { signal } : {}).catch((error: unknown) => {
      throw new Error(`the download failed: ${messageOf(error)}`, { cause: error })
    })

    const received = hash.digest('hex')
    // Larger files have failed already, so this finds the ones cut short. With `mayBeSmaller` the
    // checksum alone decides.
    if (receivedBytes !== bytes && !mayBeSmaller)
      throw new Error(`${file} is ${receivedBytes} bytes, expected ${bytes}`)
    if (received !== sha256) throw new Error(`${file} did not match its checksum — expected ${sha256}, got ${received}`)
    await moveFile(part, path).catch((error: unknown) => {
      throw new Error(`could not install the downloaded file: ${messageOf(error)}`, { cause: error })
    })
  } finally {
    // Runs after success too, when the part may have been moved away; `force` lets a missing file
    // pass.
    await rm(part, { force: true })
  }
}

async function request(url: string, file: string, signal?: AbortSignal) {
  const response = await steadyFetch(url, signal ? { signal } : {}).catch((error: unknown) => {
    throw new Error(`could not reach the bucket: ${messageOf(error)}`, { cause: error })
  })
  if (!response.ok || !response.body) throw new Error(`the bucket answered ${response.status} for ${file}`)
  return Readable.fromWeb(response.body as ReadableStream<Uint8Array>)
}
