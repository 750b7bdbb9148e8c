import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { basename, dirname } from 'node:path'
import { Readable } from 'node:stream'
import type { ReadableStream } from 'node:stream/web'
import { pipeline } from 'node:stream/promises'
import { byteCap } from './byte-cap.ts'
import { moveFile } from './move-file.ts'
import { pathWithEnding } from './name-length.ts'
import { steadyFetch } from './steady-fetch.ts'

/** The server says itself that a file is larger than what is taken. */
export class FileTooLarge extends Error {
  override name = 'FileTooLarge'
}

/** The server has no such file, or gives it to nobody. */
export class FileRefused extends Error {
  override name = 'FileRefused'
}

/** Downloads a file; under its name it is there whole or not at all. */
export async function fetchFile(url: string, path: string, signal?: AbortSignal, maxBytes = Infinity): Promise<void> {
  const part = pathWithEnding(path, '.part')
  try {
    const response = await steadyFetch(url, { signal: signal ?? null })
    const { ok, status } = response
    if (status >= 400 && status < 500) throw new FileRefused(`the storage answered ${status}`)
    if (!ok || !response.body) throw new Error(`the storage answered ${status}`)
    // Something before the storage gave it, such as a hotel's sign-in page.
    if (response.headers.get('content-type')?.includes('html')) {
      await response.body.cancel()
      throw new Error('a web page came in place of the file')
    }
    if (Number(response.headers.get('content-length')) > maxBytes) {
      await response.body.cancel()
      throw new FileTooLarge(`${basename(path)} is more than ${maxBytes} bytes`)
    }
    await mkdir(dirname(path), { recursive: true })
    const body = Readable.fromWeb(response.body as ReadableStream<Uint8Array>)
    await pipeline(body, byteCap(basename(path), maxBytes), createWriteStream(part))
    await moveFile(part, path)
  } finally {
    await rm(part, { force: true })
  }
}
