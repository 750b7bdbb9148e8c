import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { PACKET_BYTES, readPacketStart, TICKS_PER_MS, TICKS_WRAP } from './transport-stream.ts'

/** Sound is written a little after the picture that it belongs to, so a cut begins in the data this much earlier. */
const SOUND_LAG_MS = 400

/** The pictures from one that stands by itself up to the next such. */
interface Group {
  startMs: number
  startTicks: number
  endMs: number
  path: string
  /** Kept in memory while it isn't on the disk, for good when the disk refuses it. */
  data: Buffer | undefined
}

export interface ReplayCut {
  /** A transport stream that begins somewhat before the cut. */
  parts: AsyncIterable<Buffer>
  /** Where in the stream's own clock the cut begins. */
  startTicks: number
  /** On the clock of the recording. */
  startMs: number
  endMs: number
}

/** The last seconds of a recording that arrives as a transport stream. */
export interface ReplayRing {
  write(chunk: Buffer): void
  /** The first and last moment held; undefined before the first picture. */
  readonly span: { startMs: number; endMs: number } | undefined
  /** What was held from `startMs` on, at most all of it; undefined when nothing was recorded since. */
  cut(startMs: number): ReplayCut | undefined
  clear(): Promise<void>
}

export function createReplayRing({ folder, keepMs }: { folder: string; keepMs: number }): ReplayRing {
  const groups: Group[] = []
  const tables = new Map<number, Buffer>()
  const folderReady = mkdir(folder, { recursive: true })
  let groupCount = 0
  let cutsInReading = 0

  let unfinishedPacket: Buffer = Buffer.alloc(0)
  let current: { startMs: number; startTicks: number; chunks: Buffer[]; bytes: number; wholeBytes: number } | undefined
  let latest = { ms: 0, ticks: 0 }

  /** Ticks begin anew after 26 hours; milliseconds go on. */
  function follow(ticks: number) {
    const step = (ticks - latest.ticks + TICKS_WRAP) % TICKS_WRAP
    const forward = step > TICKS_WRAP / 2 ? step - TICKS_WRAP : step
    latest = { ms: latest.ms + forward / TICKS_PER_MS, ticks }
    return latest.ms
  }

  function append(data: Buffer) {
    if (!current || data.length === 0) return
    current.chunks.push(data)
    current.bytes += data.length
  }

  function closeGroup() {
    if (!current) return
    const { startMs, startTicks, chunks } = current
    const path = join(folder, `${String((groupCount += 1)).padStart(8, '0')}.ts`)
    const group: Group = { startMs, startTicks, endMs: latest.ms, path, data: Buffer.concat(chunks) }
    groups.push(group)
    void store(group)
    dropOld()
  }

  async function store(group: Group) {
    if (!group.data) return
    try {
      await folderReady
      await writeFile(group.path, group.data)
      if (groups.includes(group)) group.data = undefined
      else await rm(group.path, { force: true })
    } catch (error) {
      console.warn('[recorder] a second of the replay buffer stays in memory', error)
    }
  }

  function dropOld() {
    if (cutsInReading > 0) return
    const firstKept = groups.findIndex(({ endMs }) => endMs > latest.ms - keepMs - SOUND_LAG_MS)
    for (const { path } of groups.splice(0, Math.max(0, firstKept))) void rm(path, { force: true })
  }

  function write(chunk: Buffer) {
    const data = unfinishedPacket.length > 0 ? Buffer.concat([unfinishedPacket, chunk]) : chunk
    const end = data.length - (data.length % PACKET_BYTES)
    let taken = 0
    for (let offset = 0; offset < end; offset += PACKET_BYTES) {
      const start = readPacketStart(data, offset)
      if (!start) continue
      if (start.kind === 'table') tables.set(start.pid, Buffer.from(data.subarray(offset, offset + PACKET_BYTES)))
      else if (current) current.wholeBytes = current.bytes + offset - taken
      if (start.kind !== 'video') continue
      const ms = follow(start.ticks)
      if (!start.keyframe) continue
      append(data.subarray(taken, offset))
      closeGroup()
      taken = offset
      current = { startMs: ms, startTicks: start.ticks, chunks: [], bytes: 0, wholeBytes: 0 }
    }
    append(data.subarray(taken, end))
    unfinishedPacket = data.subarray(end)
  }

  async function* read(chosen: readonly Group[], newest: Buffer) {
    cutsInReading += 1
    try {
      yield Buffer.concat([...tables.values()])
      for (const { data, path } of chosen) yield data ?? (await readFile(path))
      yield newest
    } finally {
      cutsInReading -= 1
    }
  }

  return {
    write,
    get span() {
      return current && { startMs: groups[0]?.startMs ?? current.startMs, endMs: latest.ms }
    },
    cut(wantedStartMs) {
      if (!current || wantedStartMs >= latest.ms) return undefined
      const chosen = groups.filter(({ endMs }) => endMs > wantedStartMs - SOUND_LAG_MS)
      const first = chosen[0] ?? current
      const startMs = Math.max(wantedStartMs, first.startMs)
      // What is still being written ends in the middle of a picture or of a sound.
      const newest = Buffer.concat(current.chunks).subarray(0, current.wholeBytes)
      const startTicks = first.startTicks + (startMs - first.startMs) * TICKS_PER_MS
      return { parts: read(chosen, newest), startTicks, startMs, endMs: latest.ms }
    },
    async clear() {
      groups.length = 0
      current = undefined
      await folderReady.catch(() => {})
      await rm(folder, { recursive: true, force: true })
    },
  }
}
