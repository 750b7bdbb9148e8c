import { statSync, type Stats } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join, parse } from 'node:path'
import { setImmediate as otherWork } from 'node:timers/promises'
import { isPrivatePath } from '../../files/media-folders.ts'
import { isVideoFile } from '../../files/video-names.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { probeStreams } from '../../media/tool/probe-streams.ts'
import { isInside } from '../path-access.ts'

const PICTURE_ENDINGS = ['.jpg', '.jpeg', '.png', '.webp']

export interface VideoFile {
  path: string
  /** The name without its ending. */
  stem: string
  folder: string
  /** A picture of the same name beside it. */
  picture?: string
}

const list = (folder: string) => readdir(folder, { withFileTypes: true }).catch(() => [])

/** Finds the picture that belongs to a clip among the names of a folder. */
export const pictureIn = (folder: string, names: ReadonlySet<string>, stem: string): string | undefined => {
  const ending = PICTURE_ENDINGS.find((each) => names.has(stem + each))
  return ending && join(folder, stem + ending)
}

export const namesIn = async (folder: string) => new Set((await list(folder)).map(({ name }) => name))

/**
 * The videos below a folder, which itself is at depth 0; folders at `depth` are not listed any more. What cannot be
 * read is passed over, and so are links to films elsewhere: they are not there to be edited and sent.
 */
export async function findVideos(
  folder: string,
  { depth = 4, skip = new Set() }: { depth?: number; skip?: ReadonlySet<string> } = {},
): Promise<VideoFile[]> {
  if (depth === 0) return []
  const entries = await list(folder)
  const names = new Set(entries.map(({ name }) => name))
  const found: VideoFile[] = []
  for (const entry of entries) {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) {
      if (!isPrivatePath(entry.name) && !skip.has(entry.name.toLowerCase()))
        found.push(...(await findVideos(path, { depth: depth - 1, skip })))
    } else if (isVideoFile(entry.name) && (!entry.isSymbolicLink() || (await isInside(path, folder)))) {
      const stem = parse(entry.name).name
      const picture = pictureIn(folder, names, stem)
      found.push({ path, stem, folder, ...(picture && { picture }) })
    }
  }
  return found
}

/** Reads what a list shows of a video file. A file that has not changed since is not opened again. */
export interface FileFacts {
  /** Nothing for empty files and for what is no file. */
  stats(path: string): Stats | undefined
  /** In seconds, as the file tells it. */
  duration(path: string, stats: Stats): Promise<number | undefined>
  /** The same, but asks the media tool if the file doesn't tell, as after a crash. That takes longer. */
  measuredDuration(path: string): Promise<number | undefined>
}

interface KnownDuration {
  size: number
  mtimeMs: number
  duration: number | undefined
  isMeasured?: true
}

function statsOf(path: string) {
  try {
    // Its folder was listed a moment ago, so this is quick, and several times quicker than the asynchronous call.
    const stats = statSync(path, { throwIfNoEntry: false })
    return stats?.isFile() && stats.size > 0 ? stats : undefined
  } catch {
    return undefined // not readable
  }
}

export function createFileFacts(ffmpegPath: () => string | undefined): FileFacts {
  const known = new Map<string, KnownDuration>()

  async function read(path: string, { size, mtimeMs }: Stats): Promise<KnownDuration> {
    const entry = known.get(path)
    if (entry?.size === size && entry.mtimeMs === mtimeMs) return entry
    const found = { size, mtimeMs, duration: await readDuration(path) }
    known.set(path, found)
    return found
  }

  return {
    stats: statsOf,
    duration: async (path, stats) => (await read(path, stats)).duration,
    async measuredDuration(path) {
      const stats = statsOf(path)
      const entry = stats && (await read(path, stats))
      const ffmpeg = ffmpegPath()
      if (!entry || entry.duration || entry.isMeasured || !ffmpeg) return entry?.duration
      const duration = (await probeStreams(ffmpeg, path))?.durationSec
      known.set(path, { ...entry, duration, isMeasured: true })
      return duration
    },
  }
}

const FILES_AT_ONCE = 16
/** The longest time for which reading may keep the program from answering keys and pages. */
const MAX_BUSY_MS = 8

/** Reads files side by side, in the order of the list; what gives nothing is left out. */
export async function readFiles<File, T>(
  files: readonly File[],
  read: (file: File) => Promise<T | undefined>,
): Promise<T[]> {
  const found: (T | undefined)[] = Array.from({ length: files.length })
  const queue = files.entries()
  let busySince = performance.now()
  const worker = async () => {
    for (const [index, file] of queue) {
      found[index] = await read(file)
      if (performance.now() - busySince < MAX_BUSY_MS) continue
      await otherWork()
      busySince = performance.now()
    }
  }
  await Promise.all(Array.from({ length: FILES_AT_ONCE }, worker))
  return found.filter((each) => each !== undefined)
}
