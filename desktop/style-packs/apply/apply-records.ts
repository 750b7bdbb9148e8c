import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readdir, readFile, rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { z } from 'zod'
import type { ApplyStatus } from '../../../shared/bridge/overlays.ts'
import { parseCaptionStyle } from '../../../shared/captions/caption-style.ts'
import { defined } from '../../../shared/defined.ts'
import { normalizeFacecamCrop, normalizeFacecamLayout, readFacecamBox } from '../../../shared/facecam-layout.ts'
import { parseJson } from '../../../shared/parse-json.ts'
import { clipSchema, PACK_FORMATS } from '../../../shared/style-packs/pack.ts'
import type { FilePrint } from '../../files/file-print.ts'
import { createJsonFile, type JsonFile } from '../../files/json-file.ts'
import { clipName, type MediaFolders } from '../../files/media-folders.ts'
import { fittingName } from '../../files/name-length.ts'
import type { LocalWork } from './local-work.ts'

/** A sound that the template plays. */
export interface StyledSound {
  file: string
  startSec: number
  durationSec: number
  gain: number
}

/** A template that is being laid over a clip. */
export interface ApplyRecord extends LocalWork {
  applyId: string
  /** The account for which the service makes the films. It gives them to no other. */
  account?: string | undefined
  packId: string
  /** The clip's file for which the template was planned. All times belong to that one. */
  clipFile?: FilePrint | undefined
  /** How many films will come. */
  expected: number
  /** In the order of the films; empty when it isn't known which job makes which film. */
  jobs: { jobId: string; startSec: number }[]
  /** The numbers of films that will never come. */
  lost: number[]
  /** Epoch milliseconds. */
  startedAt: number
  /** Length of all films. */
  renderSec: number
  sounds: StyledSound[]
}

export interface StagedOverlay {
  file: string
  startSec: number
  overlayIndex: number
}

/**
 * One record for each clip, in a folder with its finished films. Clips are given by their paths. Records of other
 * accounts stay on the disk, but can't be seen until their player signs in again.
 */
export interface ApplyRecords {
  read(clip: string): ApplyRecord | undefined
  /** Writes a record in place of the earlier one. */
  write(clip: string, record: Omit<ApplyRecord, 'account'>): Promise<boolean>
  noteLost(clip: string, applyId: string, lost: readonly number[]): Promise<void>
  /** By their start. */
  staged(clip: string): Promise<StagedOverlay[]>
  /** Where a film belongs, without its ending. */
  overlayStem(clip: string, overlayIndex: number): string
  status(clip: string): Promise<ApplyStatus>
  /** Which of these clips have a record, and the folders of all others. */
  among<Clip extends { filePath: string }>(clips: readonly Clip[]): Promise<{ clips: Clip[]; others: string[] }>
  /** Forgets the record with its films; of one apply alone when that is named. */
  remove(clip: string, applyId?: string): Promise<void>
}

export const NO_APPLY: ApplyStatus = {
  staged: 0,
  expected: null,
  lost: 0,
  packId: null,
  startedAt: null,
  renderSec: null,
}

const FILM = /^(\d{3,})\.webm$/
const seconds = z.number().min(0)
const flag = z.literal(true).optional().catch(undefined)
const optional = <T>(read: (value: unknown) => T | undefined) => z.unknown().optional().transform(read)
const list = <T>(entry: z.ZodType<T>) =>
  z
    .array(entry.optional().catch(undefined))
    .catch([])
    .transform((entries) => entries.filter((each) => each !== undefined))

const facecam = z
  .object({
    layout: z.unknown().optional().transform(normalizeFacecamLayout),
    box: optional(readFacecamBox),
    crop: optional(normalizeFacecamCrop),
    shows: list(z.object({ startSec: seconds, endSec: z.number() })).transform((shows) =>
      shows.filter(({ startSec, endSec }) => endSec > startSec),
    ),
    asBefore: flag,
  })
  .refine(({ shows }) => shows.length > 0)
  .transform(defined)

const recordSchema = (soundsFolder: string) =>
  z
    .object({
      applyId: z.string().catch(''),
      account: z.string().optional().catch(undefined),
      packId: z.string(),
      clipFile: z.object({ size: z.number(), mtimeMs: z.number() }).optional().catch(undefined),
      format: z.enum(PACK_FORMATS).catch('source'),
      clipBox: optional((box) => clipSchema.safeParse({ box }).data?.box),
      expected: z.int().min(0),
      jobs: list(z.object({ jobId: z.string(), startSec: seconds })),
      lost: list(z.int().min(0)),
      startedAt: z.number().catch(0),
      renderSec: seconds.catch(0),
      captions: optional(parseCaptionStyle),
      keepUncaptioned: flag,
      captionsMicOnly: flag,
      captionsLayer: z.literal('under-camera').optional().catch(undefined),
      facecam: facecam.optional().catch(undefined),
      facecamHidden: flag,
      sounds: list(
        z.object({
          file: z.string().refine((file) => dirname(file) === soundsFolder && file.endsWith('.m4a')),
          startSec: seconds,
          durationSec: z.number().positive(),
          gain: seconds,
        }),
      ),
    })
    .transform((record) => defined(record) as ApplyRecord)

/** A name for the clip's folder that every disk takes, and that no other clip has. */
function folderNameOf(name: string) {
  const safe = name.replaceAll(/[^A-Za-z0-9._-]/g, '_') || 'clip'
  if (safe === name) return fittingName(safe, '')
  return fittingName(safe, `-${createHash('sha256').update(name).digest('hex').slice(0, 12)}`)
}

export interface ApplyRecordsOptions {
  folder: string
  soundsFolder: string
  folders: Pick<MediaFolders, 'clips'>
  /** Names the signed-in player. */
  accountKey(): string | undefined
}

export function createApplyRecords({ folder, soundsFolder, folders, accountKey }: ApplyRecordsOptions): ApplyRecords {
  const schema = recordSchema(soundsFolder)
  const files = new Map<string, JsonFile<ApplyRecord | undefined>>()

  const nameOf = (clip: string) => folderNameOf(clipName(folders, clip))
  const folderOf = (clip: string) => join(folder, nameOf(clip))

  function fileOf(clip: string) {
    const path = join(folderOf(clip), 'plan.json')
    const known = files.get(path)
    if (known) return known
    const file = createJsonFile<ApplyRecord | undefined>({
      path,
      parse: (stored) => schema.safeParse(stored).data,
      format: (record) => record ?? null,
      empty: () => undefined,
      warn: (message, error) => console.warn(`[overlays] ${message}`, error),
    })
    files.set(path, file)
    return file
  }

  const stored = (clip: string) => (existsSync(folderOf(clip)) ? fileOf(clip).current : undefined)
  function read(clip: string) {
    const record = stored(clip)
    const player = record?.account && accountKey()
    return player && player !== record.account ? undefined : record
  }

  async function staged(clip: string) {
    const names = await readdir(folderOf(clip)).catch(() => [])
    const films = names.flatMap((name) => FILM.exec(name)?.[1] ?? [])
    const found = await Promise.all(
      films.map(async (stem) => {
        const path = join(folderOf(clip), stem)
        const facts = parseJson(await readFile(`${path}.json`, 'utf8').catch(() => ''))
        const { data } = z.object({ startSec: seconds }).safeParse(facts)
        return data ? [{ file: `${path}.webm`, startSec: data.startSec, overlayIndex: Number(stem) }] : []
      }),
    )
    return found.flat().toSorted((a, b) => a.startSec - b.startSec || a.overlayIndex - b.overlayIndex)
  }

  return {
    read,
    write: (clip, record) => fileOf(clip).write({ ...record, account: accountKey() }),
    async noteLost(clip, applyId, lost) {
      if (read(clip)?.applyId !== applyId) return // another template has come for the clip, or another player
      const all = (known: readonly number[]) => [...new Set([...known, ...lost])].toSorted((a, b) => a - b)
      await fileOf(clip).update((now) => (now?.applyId === applyId ? { ...now, lost: all(now.lost) } : now))
    },
    staged,
    overlayStem: (clip, overlayIndex) => join(folderOf(clip), String(overlayIndex).padStart(3, '0')),
    async status(clip) {
      const record = read(clip)
      if (!record) return NO_APPLY
      const { expected, lost, packId, startedAt, renderSec, captions, sounds } = record
      const changesCamera = record.facecamHidden ?? (record.facecam && !record.facecam.asBefore)
      return {
        staged: (await staged(clip)).length,
        expected,
        lost: lost.length,
        packId,
        startedAt,
        renderSec,
        ...(captions && { captions: true }),
        ...(changesCamera && { facecam: true }),
        ...(sounds.length > 0 && { sounds: true }),
      }
    },
    async among(clips) {
      const others = new Set(await readdir(folder).catch(() => []))
      const found = others.size > 0 ? clips.filter(({ filePath }) => others.delete(nameOf(filePath))) : []
      return {
        clips: found.filter(({ filePath }) => read(filePath)),
        others: [...others].map((name) => join(folder, name)),
      }
    },
    async remove(clip, applyId) {
      if (applyId !== undefined && stored(clip)?.applyId !== applyId) return
      await rm(folderOf(clip), { recursive: true, force: true }).catch((error: unknown) =>
        console.warn('[overlays] the films of a clip could not be deleted', error),
      )
    },
  }
}
