import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { downloadChecked, type DownloadControls, type DownloadProgress, type ExpectedFile } from './download-checked.ts'
import { hashFile } from './hash-file.ts'

/** A file that never changes where it is published. */
export interface PublishedFile extends ExpectedFile {
  /** Its path below our folder. */
  file: string
  /** Where its publisher has it. */
  address?: string | undefined
}

/** How a build tells the file from a forged or damaged one. */
export const fileDigest = z.strictObject({
  sha256: z.string().regex(/^[\da-f]{64}$/),
  /** Needed only for another file than the published one. */
  bytes: z.int().positive().optional(),
})

/** Copies of published files that are fetched when somebody needs them. */
export interface PublishedFiles {
  pathOf(file: PublishedFile): string
  /** Whether a file of that size is there. Quick, for it is not read. */
  isThere(file: PublishedFile): Promise<boolean>
  /** Whether the file is there, whole and unchanged. */
  verify(file: PublishedFile): Promise<boolean>
  /** Downloads the file when it is missing or damaged. Whoever asks meanwhile shares the download. */
  ensure(file: PublishedFile, controls?: DownloadControls): Promise<string>
}

interface SharedDownload {
  done: Promise<unknown>
  stop: AbortController
  listeners: Set<(progress: DownloadProgress) => void>
}

export function createPublishedFiles({
  folder,
  baseUrl,
}: {
  folder: string
  /** A server of our own that has all of them, under the same paths. Without it, each comes from its publisher. */
  baseUrl?: string | undefined
}): PublishedFiles {
  /** Digests that matched, by path, size and time of the file. */
  const matched = new Map<string, Promise<boolean>>()
  const downloads = new Map<string, SharedDownload>()
  const pathOf = ({ file }: PublishedFile) => join(folder, file)

  async function verify(wanted: PublishedFile) {
    const path = pathOf(wanted)
    const found = await stat(path).catch(() => undefined)
    if (found?.size !== wanted.bytes) return false
    const key = `${path}|${found.size}|${found.mtimeMs}|${wanted.sha256}`
    const checking = matched.get(key) ?? hashFile(path).then((digest) => digest === wanted.sha256)
    matched.set(key, checking)
    const isSame = await checking.catch(() => false)
    if (!isSame) matched.delete(key)
    return isSame
  }

  function addressOf({ file, address }: PublishedFile) {
    if (baseUrl) return `${baseUrl.replace(/\/$/, '')}/${file.split('/').map(encodeURIComponent).join('/')}`
    if (address) return address
    throw new Error(`nobody publishes ${file}`)
  }

  function startDownload(wanted: PublishedFile): SharedDownload {
    const stop = new AbortController()
    const listeners: SharedDownload['listeners'] = new Set()
    const onProgress = (progress: DownloadProgress) => {
      for (const listener of listeners) listener(progress)
    }
    const done = downloadChecked(addressOf(wanted), pathOf(wanted), wanted, { signal: stop.signal, onProgress })
    const download = { done, stop, listeners }
    const forget = () => {
      if (downloads.get(wanted.file) === download) downloads.delete(wanted.file)
    }
    done.then(forget, forget)
    downloads.set(wanted.file, download)
    return download
  }

  async function runningDownload(wanted: PublishedFile) {
    let download = downloads.get(wanted.file)
    while (download?.stop.signal.aborted) {
      await download.done.catch(() => {}) // it still cleans up after itself
      download = downloads.get(wanted.file)
    }
    return download ?? startDownload(wanted)
  }

  /** Waits with the others; when the last of them leaves, the download ends. */
  async function shareDownload(wanted: PublishedFile, { signal, onProgress = () => {} }: DownloadControls) {
    const download = await runningDownload(wanted)
    const listener = (progress: DownloadProgress) => onProgress(progress)
    const waiting = new AbortController()
    download.listeners.add(listener)
    const left = new Promise<never>((_, reject) => {
      const leave = () => reject(new Error('the download was cancelled'))
      if (signal?.aborted) leave()
      signal?.addEventListener('abort', leave, { signal: waiting.signal })
    })
    try {
      await Promise.race([download.done, left])
    } finally {
      waiting.abort()
      download.listeners.delete(listener)
      if (download.listeners.size === 0) download.stop.abort()
    }
  }

  return {
    pathOf,
    isThere: async (wanted) => (await stat(pathOf(wanted)).catch(() => undefined))?.size === wanted.bytes,
    verify,
    async ensure(wanted, controls = {}) {
      if (!(await verify(wanted))) await shareDownload(wanted, controls)
      return pathOf(wanted)
    },
  }
}
