import { copyFile, mkdtemp, readdir, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'

/** Titles by path, with forward slashes and in lower case. */
export type MedalTitles = ReadonlyMap<string, string>

export const titleKey = (path: string) => path.replaceAll('\\', '/').toLowerCase()

/** The word "title" as a key of the packed record: a text (type 7) of five bytes. */
const TITLE_KEY = Buffer.from('\x57title', 'latin1')
const TEXT_TYPE = 7
const LONG_TEXT = 0xc7

/** Finds a clip's title in the packed record that Medal stores about it. */
export function titleInMetadata(metadata: Uint8Array): string | undefined {
  const bytes = Buffer.from(metadata.buffer, metadata.byteOffset, metadata.byteLength)
  const key = bytes.indexOf(TITLE_KEY)
  if (key < 0) return undefined
  const at = key + TITLE_KEY.length
  const head = bytes[at] ?? 0
  const isLong = head === LONG_TEXT
  if (!isLong && ((head & 0x0f) !== TEXT_TYPE || head >> 4 >= 12)) return undefined
  const length = isLong ? (bytes[at + 1] ?? 0) : head >> 4
  const start = at + (isLong ? 2 : 1)
  return bytes.toString('utf8', start, start + length).trim() || undefined
}

const QUERY = 'SELECT video_path AS v, metadata AS m FROM contents WHERE video_path IS NOT NULL'

/** Even reading a database creates files beside it, so a copy is opened, together with its log of recent changes. */
async function readCopy(path: string, tempFolder: string): Promise<MedalTitles> {
  const folder = await mkdtemp(join(tempFolder, 'titles-'))
  try {
    const copy = join(folder, 'titles.db')
    await copyFile(path, copy)
    await copyFile(`${path}-wal`, `${copy}-wal`).catch(() => {}) // only there while Medal runs
    return await readDatabase(copy)
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {}) // the next start clears the folder
  }
}

async function readDatabase(path: string): Promise<MedalTitles> {
  // Loaded only for players of Medal; the reader is compiled for each machine and may be missing.
  const { default: Database } = await import('better-sqlite3')
  const database = new Database(path, { readonly: true, fileMustExist: true })
  try {
    const titles = new Map<string, string>()
    for (const row of database.prepare<[], { v: unknown; m: unknown }>(QUERY).iterate()) {
      const metadata = typeof row.m === 'string' ? Buffer.from(row.m, 'utf8') : row.m
      const title = metadata instanceof Uint8Array ? titleInMetadata(metadata) : undefined
      if (title && typeof row.v === 'string' && !titles.has(titleKey(row.v))) titles.set(titleKey(row.v), title)
    }
    return titles
  } finally {
    database.close()
  }
}

const DATABASE = /^medal-.*\.db$/i
const isGuest = (name: string) => /guest/i.test(name)

/** Reads the titles that players gave their clips in Medal. A database is opened only when it has changed. */
export function createMedalTitlesReader(tempFolder: string): (folder: string | undefined) => Promise<MedalTitles> {
  const known = new Map<string, { stamp: string; titles: MedalTitles }>()

  async function read(path: string): Promise<MedalTitles> {
    const last = known.get(path)
    const stats = await stat(path).catch(() => undefined)
    const stamp = `${stats?.size}:${stats?.mtimeMs}`
    if (!stats || last?.stamp === stamp) return last?.titles ?? new Map()
    const titles = await readCopy(path, tempFolder).catch((error: unknown) => {
      console.warn('[media] the titles of another program’s clips could not be read', error)
      return last?.titles ?? new Map<string, string>()
    })
    known.set(path, { stamp, titles })
    return titles
  }

  return async (folder) => {
    const names = folder ? await readdir(folder).catch(() => []) : []
    const databases = names
      .filter((name) => DATABASE.test(name))
      .toSorted((a, b) => Number(isGuest(a)) - Number(isGuest(b)) || a.localeCompare(b))
    const titles = new Map<string, string>()
    for (const name of databases)
      for (const [path, title] of await read(join(folder ?? '', name))) if (!titles.has(path)) titles.set(path, title)
    return titles
  }
}
