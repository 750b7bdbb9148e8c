/*
 * Reads Medal's JSON lists of clips and turns their entries, whose fields go by many names, into
 * one plain shape. The file is parsed, the list inside it located, and the entries read one by
 * one; those without a path drop out. The other fields are optional: a value that is missing or
 * implausible becomes undefined, so that callers can fall back on the file, the database or the
 * folder names. The tolerant JSON reader and field lookups also serve the settings and the game
 * catalogue.
 */
import { existsSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { dirname, isAbsolute, join } from 'node:path'
import { cleanGameTitle } from '../../../../shared/game-title.ts'
import { isRecord } from '../../../../shared/is-record.ts'
import { gameFromFileName, gameFromPath } from './medal-names.ts'

type Stored = Readonly<Record<string, unknown>>

/** A clip as Medal's own list describes it. */
export interface MedalEntry {
  path: string
  /** The clip of which this one is an edit. */
  originalPath?: string | undefined
  title?: string | undefined
  game?: string | undefined
  categoryId?: string | undefined
  /** ISO time. */
  capturedAt?: string | undefined
  durationSec?: number | undefined
  picture?: string | undefined
  externalUrl?: string | undefined
  tags?: string[] | undefined
  width?: number | undefined
  height?: number | undefined
}

const MAX_DURATION_SEC = 86_400
/** A "duration" above this is in milliseconds. */
const MAX_SECONDS_VALUE = 7200
/**
 * Smaller numbers are taken as seconds. Read as milliseconds, this bound lies in 1973, well before
 * the earliest time accepted.
 */
const MILLISECONDS_FROM = 1e11
const EARLIEST_MS = Date.UTC(2000, 0, 1)
const DAY_MS = 86_400_000

/** The first of several names under which a value may be stored. */
const firstText = (stored: Stored, names: readonly string[]) => {
  // The order of the names decides, not the order in the record. Blank texts are skipped, and the
  // text found is returned untrimmed.
  const value = names.map((name) => stored[name]).find((each) => typeof each === 'string' && each.trim() !== '')
  return value as string | undefined
}
/**
 * Blank texts must go before the conversion, because Number('') is 0 and would pass as a real
 * value.
 */
const firstNumber = (stored: Stored, names: readonly string[]) =>
  names
    .map((name) => stored[name])
    .filter((value) => typeof value === 'number' || (typeof value === 'string' && value.trim() !== ''))
    .map(Number)
    .find(Number.isFinite)

export const firstOf = { text: firstText, number: firstNumber }

/**
 * A field that names milliseconds wins, even when it holds 0. Otherwise the size of the number
 * decides: 7,200 stays two hours, while 95,000 becomes 95 seconds.
 */
function durationOf(stored: Stored, content: Stored): number | undefined {
  const milliseconds = firstNumber(stored, ['durationMs', 'DurationMs', 'lengthMs', 'LengthMs'])
  const other =
    firstNumber(stored, ['duration', 'Duration', 'length', 'Length']) ?? firstNumber(content, ['videoLengthSeconds'])
  const seconds =
    milliseconds !== undefined
      ? milliseconds / 1000
      : other !== undefined && other > MAX_SECONDS_VALUE
        ? other / 1000
        : other
  // Missing, zero and overlong values all end as undefined, upon which the caller measures the
  // file itself.
  const rounded = Math.round(seconds ?? 0)
  return rounded >= 1 && rounded <= MAX_DURATION_SEC ? rounded : undefined
}

const TIME_FIELDS = ['TimeCreated', 'CreatedTimestamp', 'createdTimestamp', 'created', 'timestamp', 'recordedAt']

function capturedAtOf(stored: Stored): string | undefined {
  // The first field present decides; if its value is unusable, the later ones are not tried.
  const value = TIME_FIELDS.map((name) => stored[name]).find((each) => each !== undefined && each !== null)
  let ms = Number.NaN
  // 1,714,597,989 is below the bound and is multiplied by 1,000, giving 2024-05-01 21:13:09 UTC.
  if (typeof value === 'number' && value > 0) ms = value >= MILLISECONDS_FROM ? value : value * 1000
  else if (typeof value === 'string') ms = Date.parse(value)
  // NaN fails both comparisons, so a date that cannot be parsed never reaches toISOString, which
  // would throw. The two days allow for clocks that run ahead.
  return ms >= EARLIEST_MS && ms <= Date.now() + 2 * DAY_MS ? new Date(ms).toISOString() : undefined
}

const PICTURE_FIELDS = [
  'Image',
  'image',
  'ThumbnailLocation',
  'thumbnailLocation',
  'Thumbnail',
  'thumbnail',
  'ThumbnailPath',
  'previewImage',
  'originalThumbnailPath',
]

function pictureOf(stored: Stored, clipPath: string): string | undefined {
  const named = firstText(stored, PICTURE_FIELDS)
  // Web addresses are refused, as only local pictures are used. The scheme needs at least two
  // characters, so a drive letter such as "C:" is not mistaken for one.
  if (!named || /^[a-z][a-z\d+.-]+:\/\//i.test(named)) return undefined
  const path = isAbsolute(named) ? named : join(dirname(clipPath), named)
  return existsSync(path) ? path : undefined
}

const SHARE_FIELDS = ['ShareUrl', 'shareUrl', 'url', 'Url', 'PublicUrl', 'contentShareUrl']

function shareLinkOf(stored: Stored, content: Stored): string | undefined {
  const link = firstText(content, ['contentShareUrl', 'ContentShareUrl']) ?? firstText(stored, SHARE_FIELDS)
  if (!link || !URL.canParse(link)) return undefined
  const { protocol, hostname } = new URL(link)
  // The host must be medal.tv or end in ".medal.tv"; "notmedal.tv" fails for want of the dot.
  return protocol === 'https:' && /(?:^|\.)medal\.tv$/.test(hostname) ? link : undefined
}

const TITLE_FIELDS = ['ContentTitle', 'contentTitle', 'Title', 'title', 'name', 'clipName', 'GameTitle']

function titleOf(stored: Stored, content: Stored): string | undefined {
  const title = firstText(content, ['contentTitle', 'ContentTitle']) ?? firstText(stored, TITLE_FIELDS)
  // "Untitled" counts as no title, which leaves room for the one in the database or the file name.
  return title && title.trim().toLowerCase() !== 'untitled' ? cleanGameTitle(title) || undefined : undefined
}

function tagsOf(stored: Stored, content: Stored): string[] | undefined {
  // The first array found decides, even an empty one.
  const tags = [content['tags'], stored['tags']].find(Array.isArray) as unknown[] | undefined
  const texts = tags?.filter((tag) => typeof tag === 'string')
  return texts && texts.length > 0 ? texts : undefined
}

const PATH_FIELDS = ['FilePath', 'filePath', 'filepath', 'Location', 'location', 'Path', 'path', 'clipPath', 'file']

export function readMedalStoreEntry(stored: unknown): MedalEntry | undefined {
  if (!isRecord(stored)) return undefined
  const path = firstText(stored, PATH_FIELDS)
  if (!path) return undefined
  const content = [stored['Content'], stored['content']].find(isRecord) ?? {}
  const originalPath = firstText(stored, ['originalFilePath', 'OriginalFilePath', 'originalPath'])
  // A number or a text, made into text below to match the keys of the catalogue.
  const category = [stored['GameCategory'], stored['gameCategory'], stored['categoryId']].find(
    (value) => typeof value === 'number' || (typeof value === 'string' && value !== ''),
  )
  // For an edit the path of the original is asked for the game first, since the edit may lie in a
  // folder that names none.
  return {
    path,
    originalPath,
    title: titleOf(stored, content),
    game: (originalPath && gameFromPath(originalPath)) ?? gameFromPath(path) ?? gameFromFileName(path),
    categoryId: category === undefined ? undefined : String(category),
    capturedAt: capturedAtOf(stored),
    durationSec: durationOf(stored, content),
    picture: pictureOf(stored, path),
    externalUrl: shareLinkOf(stored, content),
    tags: tagsOf(stored, content),
    width: firstNumber(content, ['sourceWidth']) ?? firstNumber(stored, ['width']),
    height: firstNumber(content, ['sourceHeight']) ?? firstNumber(stored, ['height']),
  }
}

/**
 * JSON itself has no undefined, so this result always means failure, while a stored null comes
 * back as null.
 */
export async function readJson(path: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(path, 'utf8'))
  } catch {
    return undefined // not there, or written by another program at this very moment
  }
}

/** The clips that a file of Medal lists, in whichever of its forms. */
export async function readMedalStore(path: string): Promise<MedalEntry[]> {
  const stored = await readJson(path)
  if (!Array.isArray(stored) && !isRecord(stored)) return []
  const lists = isRecord(stored) ? ['clips', 'Clips', 'library', 'items'].map((name) => stored[name]) : [stored]
  // Without a known list the record's own values are taken as the clips, as when they are stored
  // by id; values that are no clips drop out for lack of a path.
  const entries = lists.find(Array.isArray) ?? Object.values(stored)
  return entries.map((entry: unknown) => readMedalStoreEntry(entry)).filter((entry) => entry !== undefined)
}
