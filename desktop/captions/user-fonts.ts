/*
 * Keeps a folder of font files in step with the fonts that the service holds for the player. A
 * sync asks for the list, reuses or downloads each file, writes the catalogue, and then deletes
 * the files that the catalogue does not name. Uploads and removals go to the service first and
 * reach the disk through a sync. `list` looks only at the catalogue and the disk, so it needs no
 * request.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, readdir, rm } from 'node:fs/promises'
import { basename, extname, join } from 'node:path'
import { z } from 'zod'
import type { FontUploadProblem } from '../../shared/bridge/captions.ts'
import { parseJson } from '../../shared/parse-json.ts'
import { createJsonFile } from '../files/json-file.ts'
import { replaceFile } from '../files/replace-file.ts'
import type { Failure, ServiceApi } from '../service/service-api.ts'

/**
 * A record without an id, family name or digest is unusable, whereas the last two fields fall back
 * and do not cost the player the font.
 */
const fontRecord = z.object({
  id: z.string(),
  familyName: z.string(),
  sha256: z.string(),
  originalFilename: z.string().catch(''),
  sizeBytes: z.number().catch(0),
})
type FontRecord = z.infer<typeof fontRecord>
/**
 * `file` is the full path of the copy on disk.
 */
const fontEntry = fontRecord.extend({ sha256: z.string().catch(''), file: z.string() })
/** A font that the player has uploaded, with its copy on this machine. */
type UserFont = z.infer<typeof fontEntry>

/** The player's own fonts for captions. The service keeps them; this machine has a copy of each, to draw with. */
export interface UserFonts {
  /** The copies that are here; none while signed out. */
  list(): readonly UserFont[]
  /** Brings the copies up to date with the service, and lists them. */
  sync(): Promise<readonly UserFont[]>
  add(font: {
    bytes: Uint8Array
    fileName: string
    licensed: boolean
  }): Promise<{ ok: true } | { ok: false; reason: FontUploadProblem }>
  remove(id: string): Promise<boolean>
}

const CATALOGUE = 'catalog.json'
/**
 * The id becomes part of a file name, so dots and slashes must stay out: `a-1` passes, `../a` does
 * not.
 */
const isFontId = (id: string) => /^[A-Za-z0-9-]{1,64}$/.test(id)
/**
 * Whatever is not `.otf` counts as `.ttf`, even a name without an ending.
 */
const endingOf = (fileName: string) => (extname(fileName).toLowerCase() === '.otf' ? '.otf' : '.ttf')

const REASON_OF_CODE: Readonly<Record<string, FontUploadProblem>> = {
  LIMIT_REACHED: 'limit',
  TOO_LARGE: 'too-large',
  BAD_EXTENSION: 'not-a-font-file',
  UNREADABLE: 'unreadable',
  EMPTY: 'unreadable',
  NO_FAMILY: 'bad-name',
  BAD_FAMILY_NAME: 'bad-name',
}
const REASON_OF_STATUS: Readonly<Record<number, FontUploadProblem>> = {
  401: 'signed-out',
  413: 'too-large',
  429: 'rate-limited',
}

/** Holds the code, which comes with a text. */
const REFUSAL_LENGTH = 2000

function readRefusal({ status, message }: Failure) {
  // Not every failure comes from the service itself.
  const code = z.object({ code: z.string() }).safeParse(parseJson(message)).data?.code
  // `Object.hasOwn` keeps a code like `constructor` from finding an inherited property.
  const known = code !== undefined && Object.hasOwn(REASON_OF_CODE, code) ? REASON_OF_CODE[code] : undefined
  // The code is more exact than the status, so it goes first: 413 with `LIMIT_REACHED` is `limit`,
  // 413 alone is `too-large`.
  return { code, reason: known ?? REASON_OF_STATUS[status] ?? 'failed' }
}

export function createUserFonts({ userData, api }: { userData: string; api: ServiceApi }): UserFonts {
  const folder = join(userData, 'user-fonts')
  const catalogue = createJsonFile<readonly UserFont[]>({
    path: join(folder, CATALOGUE),
    // Entries are checked one by one, so a broken one is dropped and the others stay. Only a
    // catalogue that is not an array fails as a whole.
    parse: (stored) =>
      z
        .array(z.unknown())
        .parse(stored)
        .flatMap((value) => fontEntry.safeParse(value).data ?? []),
    empty: () => [],
    warn: (message, error, during) => console.warn(`[fonts] failed to ${during} the catalogue:`, message, error),
  })
  let syncing: Promise<readonly UserFont[]> | undefined

  // A copy whose file has vanished is not listed. `localCopy` searches this list too, so the next
  // sync downloads it again.
  const list = () => (api.isSignedIn() ? catalogue.current.filter(({ file }) => existsSync(file)) : [])

  async function download(font: FontRecord): Promise<UserFont | undefined> {
    const response = await api.file('GET /api/fonts/:fontId/file', { fontId: font.id })
    if (!response?.ok) return undefined
    const bytes = new Uint8Array(await response.arrayBuffer())
    // Checked before anything is written, so bytes that do not match leave no file behind.
    if (createHash('sha256').update(bytes).digest('hex') !== font.sha256) {
      console.warn('[fonts] a downloaded font did not match its digest', font.id)
      return undefined
    }
    const file = join(folder, font.id + endingOf(font.originalFilename))
    await replaceFile(file, bytes)
    return { ...font, file }
  }

  async function localCopy(font: FontRecord) {
    if (!isFontId(font.id)) {
      console.warn('[fonts] skipped a font whose id is not a plain identifier')
      return undefined
    }
    // The digest must match as well as the id; a font whose content has changed is downloaded
    // again.
    const kept = list().find(({ id, sha256 }) => id === font.id && sha256 === font.sha256)
    return (
      kept ?? download(font).catch((error: unknown) => void console.warn('[fonts] a font could not be kept', error))
    )
  }

  async function prune(kept: readonly UserFont[]) {
    const names = new Set([CATALOGUE, ...kept.map(({ file }) => basename(file))])
    const strays = (await readdir(folder).catch(() => [])).filter((name) => !names.has(name))
    // The next sync tries again.
    await Promise.all(strays.map((name) => rm(join(folder, name), { force: true }).catch(() => {})))
  }

  async function syncNow() {
    // A record that does not fit turns into null and is skipped below, instead of spoiling the
    // whole answer.
    const answer = await api.call('GET /api/fonts', {}, { answer: z.array(fontRecord.nullable().catch(null)) })
    // Without an answer nothing is pruned, and the copies that are here stay in use.
    if (!answer.ok) return list()
    await mkdir(folder, { recursive: true })
    const fonts: UserFont[] = []
    for (const font of answer.body) {
      const copy = font && (await localCopy(font))
      if (copy) fonts.push(copy)
    }
    // Files are deleted only after the new catalogue is stored; otherwise the old one could name
    // files that are gone.
    if (await catalogue.write(fonts)) await prune(fonts)
    return fonts
  }

  // Callers that come during a sync share its promise. It is cleared on success and on failure, so
  // a failed sync does not block the next.
  const sync = () => (syncing ??= syncNow().finally(() => (syncing = undefined)))

  return {
    list,
    sync,
    async add({ bytes, fileName, licensed }) {
      if (!api.isSignedIn()) {
        console.warn('[fonts] upload skipped: not signed in')
        return { ok: false, reason: 'signed-out' }
      }
      const contentType = endingOf(fileName) === '.otf' ? 'font/otf' : 'font/ttf'
      const form = { file: { name: fileName, contentType, bytes }, licensed: licensed ? 'true' : 'false' } as const
      const answer = await api.call('POST /api/fonts', { form }, { excerpt: REFUSAL_LENGTH })
      // Status 0 is taken as no answer at all, so there is no refusal to read a reason from.
      if (!answer.ok && answer.status === 0) {
        console.warn('[fonts] upload could not reach the server')
        return { ok: false, reason: 'offline' }
      }
      if (!answer.ok) {
        const { code = 'none', reason } = readRefusal(answer)
        const { status, message } = answer
        // Quoting as JSON keeps line breaks in the body from splitting the log entry.
        const body = JSON.stringify(message.slice(0, 200))
        console.warn(`[fonts] upload refused: HTTP ${status}, code ${code}, reason ${reason}, body ${body}`)
        return { ok: false, reason }
      }
      // `ok` stands for the upload; a copy that could not be downloaded now is left to a later
      // sync.
      await sync()
      return { ok: true }
    },
    async remove(id) {
      const { ok } = await api.call('DELETE /api/fonts/:fontId', { fontId: id })
      // The service no longer lists the font, so the sync drops it from the catalogue and `prune`
      // deletes its file.
      if (ok) await sync()
      return ok
    },
  }
}
