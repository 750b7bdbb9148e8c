import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { removeFolder } from '../../files/job-folders.ts'
import { createStreamReader, TICKS_PER_MS } from './transport-stream.ts'

/** After a window has changed its size, the next run of the tool begins within this time. */
const LONGEST_CHANGE_MS = 1_500

/** Enough for half a minute at the usual quality, so that nothing has to be written to the disk. */
const MEMORY_BYTES = 64 * 1024 * 1024

interface PictureRingOptions {
  /** For what does not fit into the memory. */
  folder: string
  keepMs: number
  memoryBytes?: number
}

interface PictureStart {
  /** In the bytes of its group. */
  at: number
  /** All that is shown before this time lies before it. */
  ms: number
}

/** A keyframe, and the pictures up to the next one. */
interface Group {
  startMs: number
  startTicks: number
  endMs: number
  /**
   * The latest time at which a clip can begin in this group: video players leave out pictures from before a clip's
   * beginning.
   */
  lastStartMs: number
  pictures: readonly PictureStart[]
  path: string
  /** The group's bytes while they aren't on the disk. They stay in memory if they can't be written. */
  data: Buffer | undefined
}

export interface PictureCut {
  /** A transport stream that begins somewhat before the cut. */
  parts: AsyncIterable<Buffer>
  /** Where in the stream's own clock the cut begins. */
  startTicks: number
  /** On the clock of the recording. */
  startMs: number
  /** Must be called once the parts have been read, or aren't needed any more. Until then, the ring deletes nothing. */
  release(): void
}

/** The last seconds of what was seen, as a transport stream. */
export interface PictureRing {
  /** Another tool goes on with the same recording. */
  beginStream(): void
  write(chunk: Buffer): void
  /** Whether that tool has brought no picture yet. */
  readonly isBeginning: boolean
  /** The first and last moment held; undefined before the first picture. */
  readonly span: { startMs: number; endMs: number } | undefined
  /**
   * All pictures between two times, including those that are added until `isComplete` settles. After a pause, it begins
   * with the first picture after that. Undefined when there is none in that time.
   */
  cut(startMs: number, endMs: number, isComplete: Promise<unknown>): PictureCut | undefined
  /** Changes how much is kept. */
  keep(ms: number): void
  clear(): Promise<void>
}

/** How much of a group is shown before a time; undefined for all of it. */
const bytesUntil = (endMs: number, pictures: readonly PictureStart[]) => pictures.find(({ ms }) => ms >= endMs)?.at

export function createPictureRing(options: PictureRingOptions): PictureRing {
  const { folder, memoryBytes = MEMORY_BYTES } = options
  let { keepMs } = options
  const stream = createStreamReader()
  const groups: Group[] = []
  const folderReady = mkdir(folder, { recursive: true })
  let groupCount = 0
  const cutsInUse = new Set<object>()
  let isDiskRefusing = false
  let current:
    | { startMs: number; startTicks: number; chunks: Buffer[]; bytes: number; pictures: PictureStart[] }
    | undefined
  let endMs = 0
  /** Where the stream before this one ended; undefined once this one has begun. */
  let gapFromMs: number | undefined

  function append(data: Buffer) {
    if (!current || data.length === 0) return
    current.chunks.push(data)
    current.bytes += data.length
  }

  function closeGroup(nextStartMs: number) {
    if (!current) return
    const { startMs, startTicks, chunks, pictures } = current
    const path = join(folder, `${String((groupCount += 1)).padStart(8, '0')}.ts`)
    const seenUntilMs = gapFromMs ?? nextStartMs
    const group: Group = {
      startMs,
      startTicks,
      endMs: nextStartMs - seenUntilMs > LONGEST_CHANGE_MS ? seenUntilMs : nextStartMs,
      lastStartMs: seenUntilMs - 1,
      pictures,
      path,
      data: Buffer.concat(chunks),
    }
    groups.push(group)
    void store(group)
    dropOld()
  }

  async function store(group: Group) {
    const inMemory = groups.reduce((bytes, { data }) => bytes + (data?.length ?? 0), 0)
    if (!group.data || inMemory <= memoryBytes) return
    try {
      await folderReady
      await writeFile(group.path, group.data)
      if (groups.includes(group)) group.data = undefined
      else await rm(group.path, { force: true })
      isDiskRefusing = false
    } catch (error) {
      await rm(group.path, { force: true }).catch(() => {}) // a full disk took some of it
      if (!isDiskRefusing) console.warn('[recorder] the replay buffer stays in memory for now', error)
      isDiskRefusing = true
    }
  }

  function dropOld() {
    if (cutsInUse.size > 0) return
    const firstKept = groups.findIndex((group) => group.endMs > endMs - keepMs)
    for (const { path, data } of groups.splice(0, Math.max(0, firstKept))) if (!data) void rm(path, { force: true })
  }

  function write(chunk: Buffer) {
    const { data, starts } = stream.read(chunk)
    let taken = 0
    for (const { offset, isTable, isKeyframe, ticks, ms, wholeUntilMs } of starts) {
      if (!isTable) endMs = wholeUntilMs
      current?.pictures.push({ at: current.bytes + offset - taken, ms: endMs })
      if (!isKeyframe) continue
      append(data.subarray(taken, offset))
      closeGroup(ms)
      gapFromMs = undefined
      taken = offset
      current = { startMs: ms, startTicks: ticks, chunks: [], bytes: 0, pictures: [{ at: 0, ms: endMs }] }
    }
    append(data.subarray(taken))
  }

  async function* readAll(chosen: readonly Group[], untilMs: number) {
    for (const { data, path, pictures } of chosen)
      yield (data ?? (await readFile(path))).subarray(0, bytesUntil(untilMs, pictures))
  }

  /** Indexes stay valid, because nothing is dropped while a cut is in use. */
  function from(first: number, untilMs: number) {
    const held = groups.slice(first)
    // What is still being written ends in the middle of a picture.
    const newest =
      current &&
      Buffer.concat(current.chunks).subarray(0, bytesUntil(untilMs, current.pictures) ?? current.pictures.at(-1)?.at)
    return { held, newest }
  }

  async function* read(held: readonly Group[], untilMs: number, end: Promise<ReturnType<typeof from>>) {
    yield stream.tables
    yield* readAll(held, untilMs)
    const { held: added, newest } = await end
    yield* readAll(added, untilMs)
    if (newest) yield newest
  }

  return {
    beginStream() {
      stream.restart()
      gapFromMs = endMs
    },
    write,
    get isBeginning() {
      return gapFromMs !== undefined
    },
    get span() {
      return current && { startMs: groups[0]?.startMs ?? current.startMs, endMs }
    },
    cut(wantedStartMs, untilMs, isComplete) {
      if (!current) return undefined
      const index = groups.findIndex((group) => group.endMs > wantedStartMs)
      const first = groups[index] ?? current
      if (first.startMs >= untilMs) return undefined
      const startMs = Math.max(first.startMs, Math.min(wantedStartMs, groups[index]?.lastStartMs ?? wantedStartMs))
      const startTicks = first.startTicks + (startMs - first.startMs) * TICKS_PER_MS
      const held = groups.length
      // The end is noted now, even if the reader begins much later.
      const end = isComplete.then(() => from(held, untilMs))
      const parts = read(index < 0 ? [] : groups.slice(index), untilMs, end)
      cutsInUse.add(parts)
      return { parts, startTicks, startMs, release: () => cutsInUse.delete(parts) }
    },
    keep: (ms) => void (keepMs = ms),
    async clear() {
      groups.length = 0
      current = undefined
      await folderReady.catch(() => {})
      await removeFolder(folder)
    },
  }
}
