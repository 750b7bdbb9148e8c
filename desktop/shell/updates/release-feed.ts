import { createHash } from 'node:crypto'
import { createReadStream, createWriteStream } from 'node:fs'
import { chmod, mkdir, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import type { ReadableStream } from 'node:stream/web'
import { moveFile } from '../../files/move-file.ts'
import { steadyFetch } from '../../files/steady-fetch.ts'
import { feedFileOf, isSigned, signedRelease, type Release } from './release.ts'

const FEED_TIMEOUT_MS = 15_000
const PART = '.part'

interface DownloadWatch {
  signal: AbortSignal
  onPercent: (percent: number) => void
}

/** Where new versions come from. */
export interface ReleaseFeed {
  /** The release that is offered now. Rejects one that the release key has not signed. */
  latest(): Promise<Release>
  /** Downloads the release's file, or the rest of it after an earlier attempt, and checks the whole. */
  download(release: Release, watch: DownloadWatch): Promise<void>
  /** The path of the downloaded file; undefined when it is missing, or isn't exactly what was released. */
  fileOf(release: Release): Promise<string | undefined>
}

async function isWhole(path: string, { size, sha512 }: Release): Promise<boolean> {
  const file = await stat(path).catch(() => undefined)
  if (file?.size !== size) return false
  const hash = createHash('sha512')
  await pipeline(createReadStream(path), hash)
  return hash.digest('hex') === sha512
}

export function createReleaseFeed(options: {
  feedUrl: string
  publicKey: string
  /** Holds the one release that is on its way or ready. */
  folder: string
}): ReleaseFeed {
  const { feedUrl, publicKey, folder } = options
  const addressOf = (file: string) => `${feedUrl}/${encodeURIComponent(file)}`

  async function latest() {
    const response = await fetch(addressOf(feedFileOf(process.platform)), {
      signal: AbortSignal.timeout(FEED_TIMEOUT_MS),
    })
    if (!response.ok) throw new Error(`the release feed answered ${response.status}`)
    const { data: offered } = signedRelease.safeParse(await response.json().catch(() => undefined))
    if (!offered) throw new Error('the release feed cannot be read')
    if (offered.platform !== process.platform || !isSigned(offered, publicKey))
      throw new Error(`version ${offered.version} is refused: its signature is not the release key's`)
    return offered
  }

  async function fetchInto(path: string, release: Release, { signal, onPercent }: DownloadWatch, from: number) {
    const headers = from > 0 ? { range: `bytes=${from}-` } : undefined
    const response = await steadyFetch(addressOf(release.file), { signal, ...(headers && { headers }) })
    if (!response.ok || !response.body) throw new Error(`the release server answered ${response.status}`)
    const continues = response.headers.get('content-range')?.startsWith(`bytes ${from}-`) ?? false
    let received = continues ? from : 0
    async function* measured(chunks: AsyncIterable<Uint8Array>) {
      for await (const chunk of chunks) {
        received += chunk.length
        if (received > release.size) throw new Error(`${release.file} is larger than the release`)
        onPercent(Math.round((received / release.size) * 100))
        yield chunk
      }
    }
    const body = Readable.fromWeb(response.body as ReadableStream<Uint8Array>)
    await pipeline(body, measured, createWriteStream(path, { flags: continues ? 'a' : 'w' }), { signal })
  }

  async function removeOthers({ file }: Release) {
    for (const name of await readdir(folder))
      if (name !== file && name !== file + PART) await rm(join(folder, name), { recursive: true, force: true })
  }

  return {
    latest,
    async download(release, watch) {
      const path = join(folder, release.file)
      const part = path + PART
      await mkdir(folder, { recursive: true })
      await removeOthers(release)
      if (await isWhole(path, release)) return

      const kept = (await stat(part).catch(() => undefined))?.size ?? 0
      const from = kept < release.size ? kept : 0
      await fetchInto(part, release, watch, from)
      // The part from an earlier attempt may belong to another file of the same name. Then all of it is fetched again.
      if (from > 0 && !(await isWhole(part, release))) await fetchInto(part, release, watch, 0)
      if (!(await isWhole(part, release))) {
        await rm(part, { force: true })
        throw new Error(`${release.file} is not the file that was released`)
      }
      await chmod(part, 0o755)
      await moveFile(part, path)
    },
    async fileOf(release) {
      const path = join(folder, release.file)
      return (await isWhole(path, release)) ? path : undefined
    },
  }
}
