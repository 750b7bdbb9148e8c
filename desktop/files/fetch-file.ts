import { createWriteStream } from 'node:fs'
import { mkdir, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { Readable } from 'node:stream'
import type { ReadableStream } from 'node:stream/web'
import { pipeline } from 'node:stream/promises'
import { moveFile } from './move-file.ts'
import { pathWithEnding } from './name-length.ts'
import { steadyFetch } from './steady-fetch.ts'

/** Downloads a file; under its name it is there whole or not at all. */
export async function fetchFile(url: string, path: string, signal?: AbortSignal): Promise<void> {
  const part = pathWithEnding(path, '.part')
  try {
    const response = await steadyFetch(url, { signal: signal ?? null })
    if (!response.ok || !response.body) throw new Error(`the storage answered ${response.status}`)
    await mkdir(dirname(path), { recursive: true })
    await pipeline(Readable.fromWeb(response.body as ReadableStream<Uint8Array>), createWriteStream(part))
    await moveFile(part, path)
  } finally {
    await rm(part, { force: true })
  }
}
