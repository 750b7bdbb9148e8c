import { createHash, createHmac, randomBytes, randomUUID, timingSafeEqual } from 'node:crypto'
import { createReadStream, createWriteStream, existsSync, readFileSync, statSync } from 'node:fs'
import { readdir, rm, stat, writeFile } from 'node:fs/promises'
import { dirname, extname, join, resolve, sep } from 'node:path'
import { Transform } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { moveFile } from '../../../desktop/files/move-file.ts'
import { makeFolder, writeWhole } from '../data/table.ts'
import { remaining } from '../http/body.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import { sendFile } from '../http/send-file.ts'
import { reply, route, type Route } from '../http/router.ts'
import { checkStart, START_BYTES } from './check-start.ts'

/**
 * The storage for the files of clips, posts and pictures. Files have names like `pictures/reach-1.webp`. Browsers get
 * signed addresses for them, which expire after a while.
 */
export interface Files {
  /** An address to read the file. It stays the same for a day, so that browsers can use their cache. */
  address(file: string): string
  /** An address that never expires, for texts that contain it. */
  lastingAddress(file: string): string
  /** An address to which exactly this file can be uploaded, until `expiresAt`. Nobody sees it before `admit`. */
  uploadAddress(file: string, contentType: string, sizeBytes: number, expiresAt: number): string
  /**
   * Lets in what was sent to the file's upload address, and returns its size; undefined if nothing has arrived. From
   * then on, nobody can exchange the file, even if its upload address is still valid.
   */
  admit(file: string): Promise<number | undefined>
  /** The file's path on this computer. */
  pathOf(file: string): string
  /** A new path for a file that is only needed for a moment. What a crash leaves there is deleted some hours later. */
  workPath(ending: string): string
  /** Lets `write` write a file at such a path, and moves it to its place once it is complete. */
  make(file: string, write: (work: string) => Promise<void>): Promise<void>
  sizeOf(file: string): Promise<number | undefined>
  hashOf(file: string): Promise<string>
  save(file: string, content: Uint8Array): Promise<void>
  remove(...names: readonly (string | undefined)[]): Promise<void>
  /** Deletes those that are not used any more by the time the records are written. */
  removeUnused(names: readonly (string | undefined)[], isUsed: (name: string) => boolean): Promise<void>
  /** Resolves when no file waits to be deleted. Otherwise, those that wait when the service ends would stay for ever. */
  removed(): Promise<unknown>
  routes: Route[]
}

interface FilesOptions {
  folder: string
  url: string
  now: () => number
  /** Resolves when a file that is made on demand exists. */
  whenMade: (file: string) => Promise<void>
  /** Resolves when the records are written. Otherwise, they could still name a deleted file after a crash. */
  recordsWritten: () => Promise<unknown>
}

/** Samples are shared by all players, so they are never deleted. */
export const isSample = (file: string) => /^(pictures|films)\//.test(file)

const DAY_MS = 24 * 3_600_000
/** No upload address is valid for so long. */
const LONGEST_WAIT_MS = 2 * 3_600_000
const PICTURES = join(import.meta.dirname, '..', 'pictures')

export function createFiles({ folder, url, now, whenMade, recordsWritten }: FilesOptions): Files {
  const root = makeFolder(join(folder, 'files'))
  const arrivals = makeFolder(join(folder, 'arrivals'))
  const secret = loadSecret(join(folder, 'storage-secret'))
  const sign = (...parts: readonly (string | number)[]) =>
    createHmac('sha256', secret).update(parts.join('\n')).digest('base64url')

  function pathOf(file: string) {
    const [base, name] = file.startsWith('pictures/') ? [PICTURES, file.slice('pictures/'.length)] : [root, file]
    const path = resolve(base, name)
    if (!path.startsWith(base + sep)) throw notFound('file')
    return path
  }

  const arrivalOf = (file: string) => join(arrivals, encodeURIComponent(file))

  /** Deletes uploads that nobody has asked for, and what a crash has left unfinished. */
  async function clearArrivals() {
    for (const name of await readdir(arrivals)) {
      const path = join(arrivals, name)
      const changedAt = (await stat(path).catch(() => undefined))?.mtimeMs ?? Infinity
      if (changedAt < Date.now() - LONGEST_WAIT_MS) await rm(path, { force: true })
    }
  }

  function checkSignature(query: URLSearchParams, ...signed: readonly string[]) {
    const expires = query.get('expires') ?? ''
    const given = Buffer.from(query.get('signature') ?? '')
    const expected = Buffer.from(sign(...signed, expires))
    if (given.length !== expected.length || !timingSafeEqual(given, expected)) {
      throw new Refusal(403, 'BAD_SIGNATURE', 'This address was not given out by Kestova')
    }
    if (Number(expires) < now()) throw new Refusal(403, 'ADDRESS_EXPIRED', 'This address has expired')
  }

  const addressOf = (file: string, query: Record<string, string | number>) =>
    `${url}/storage/${file.split('/').map(encodeURIComponent).join('/')}?` +
    new URLSearchParams(Object.entries(query).map(([key, value]): [string, string] => [key, String(value)])).toString()

  const readAddress = (file: string, expires: number) =>
    addressOf(file, { expires, signature: sign('GET', file, expires) })

  const removals = new Set<Promise<void>>()
  async function removeAfterRecords(names: readonly string[], isUsed: (name: string) => boolean) {
    await recordsWritten()
    for (const name of names)
      if (!isUsed(name)) for (const path of [pathOf(name), arrivalOf(name)]) await rm(path, { force: true })
  }

  const files: Omit<Files, 'routes'> = {
    address: (file) => readAddress(file, (Math.floor(now() / DAY_MS) + 2) * DAY_MS),
    lastingAddress: (file) => readAddress(file, Number.MAX_SAFE_INTEGER),
    uploadAddress(file, type, size, expires) {
      return addressOf(file, { type, size, expires, signature: sign('PUT', file, type, size, expires) })
    },
    async admit(file) {
      const size = await files.sizeOf(file)
      if (size !== undefined) return size
      await moveFile(arrivalOf(file), pathOf(file)).catch((error: NodeJS.ErrnoException) => {
        if (error.code !== 'ENOENT') throw error
      })
      return files.sizeOf(file)
    },
    pathOf,
    workPath: (ending) => join(arrivals, `${randomUUID()}${ending}`),
    async make(file, write) {
      const path = pathOf(file)
      const work = files.workPath(extname(path))
      try {
        await write(work)
        makeFolder(dirname(path))
        await moveFile(work, path)
      } finally {
        await rm(work, { force: true })
      }
    },
    sizeOf: async (file) => (await stat(pathOf(file)).catch(() => undefined))?.size,
    async hashOf(file) {
      const hash = createHash('sha256')
      await pipeline(createReadStream(pathOf(file)), hash)
      return hash.digest('hex')
    },
    save: (file, content) => files.make(file, (work) => writeFile(work, content, { flush: true })),
    remove: (...names) => files.removeUnused(names, () => false),
    async removeUnused(names, isUsed) {
      const gone = names.flatMap((name) => (name && !isSample(name) ? name : []))
      if (gone.length === 0) return
      const removal = removeAfterRecords(gone, isUsed)
      removals.add(removal)
      await removal.finally(() => removals.delete(removal))
    },
    removed: () => Promise.allSettled(removals),
  }

  const routes = [
    route('GET /storage/:file*', { access: 'anyone' }, async (call) => {
      const { file } = call.params
      checkSignature(call.query, 'GET', file)
      await whenMade(file)
      return sendFile(call, pathOf(file), { 'Cache-Control': 'private, max-age=86400' })
    }),
    route('PUT /storage/:file*', { access: 'anyone' }, async ({ params: { file }, query, request }) => {
      const [type, size] = [query.get('type') ?? '', query.get('size') ?? '']
      checkSignature(query, 'PUT', file, type, size)
      if (request.headers['content-type'] !== type) throw new Refusal(400, 'WRONG_TYPE', `This address takes ${type}`)
      await clearArrivals()
      const path = arrivalOf(file)
      const work = `${path}.part-${randomBytes(4).toString('hex')}`
      try {
        await pipeline(remaining(request), exactly(Number(size)), createWriteStream(work))
        checkStart(await startOf(work))
        await moveFile(work, path)
      } catch (error) {
        await rm(work, { force: true })
        throw error
      }
      return reply(200)
    }),
  ]

  return { ...files, routes }
}

const startOf = async (path: string) => Buffer.concat(await createReadStream(path, { end: START_BYTES - 1 }).toArray())

/** Passes this many bytes through, and fails if there are more or fewer. */
function exactly(size: number): Transform {
  const wrong = () => new Refusal(400, 'WRONG_SIZE', `This address takes ${size} bytes`)
  let received = 0
  return new Transform({
    transform(chunk, _encoding, done) {
      received += chunk.length
      done(received > size ? wrong() : null, chunk)
    },
    flush(done) {
      done(received === size ? null : wrong())
    },
  })
}

/** Creates a new secret if the file is missing or empty. */
function loadSecret(path: string): Buffer {
  if (!existsSync(path) || statSync(path).size === 0) writeWhole(path, randomBytes(32), 0o600)
  return readFileSync(path)
}
