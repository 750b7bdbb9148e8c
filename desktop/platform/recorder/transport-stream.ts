/** Just enough of MPEG transport streams to cut one where a picture or a sound can begin. */
const PACKET_BYTES = 188
export const TICKS_PER_MS = 90
const TICKS_WRAP = 2 ** 33

/** Holds the names of the stream. Media tools that were built to run on any Linux crash on reading them. */
const NAMES_PID = 0x11
const PADDING_PID = 0x1fff
const FIRST_MEDIA_PID = 0x100
const FIRST_TABLE_PID = 0x1000

/** The beginning of a table, a picture or a piece of sound. */
interface PacketStart {
  offset: number
  pid: number
  isTable: boolean
  /** A picture that needs no earlier one. */
  isKeyframe: boolean
  /** The time of what begins here in the stream's ticks, which start again at 0 after 26 hours; 0 for tables. */
  ticks: number
  /** The same in milliseconds, without starting again. */
  ms: number
  /** Everything before this time has arrived. Pictures don't come in the order in which they are shown. */
  wholeUntilMs: number
}

/** Follows one stream as it arrives. */
export interface StreamReader {
  /** The whole packets so far, and what begins in them. */
  read(chunk: Buffer): { data: Buffer; starts: readonly PacketStart[] }
  /** Another stream follows on the same clock. The last packet of a tool that was killed may be cut short. */
  restart(): void
  /** What a cut must begin with to be readable. */
  readonly tables: Buffer
}

export function createStreamReader(): StreamReader {
  const tables = new Map<number, Buffer>()
  let unfinished: Buffer = Buffer.alloc(0)
  let latest = { ms: 0, ticks: 0 }

  /** Ticks begin anew after 26 hours. */
  function follow(ticks: number) {
    const step = (ticks - latest.ticks + TICKS_WRAP) % TICKS_WRAP
    const forward = step > TICKS_WRAP / 2 ? step - TICKS_WRAP : step
    latest = { ms: latest.ms + forward / TICKS_PER_MS, ticks }
    return latest.ms
  }

  return {
    read(chunk) {
      const all = unfinished.length > 0 ? Buffer.concat([unfinished, chunk]) : chunk
      const data = all.subarray(0, all.length - (all.length % PACKET_BYTES))
      unfinished = all.subarray(data.length)
      const starts: PacketStart[] = []
      for (let offset = 0; offset < data.length; offset += PACKET_BYTES) {
        const second = data.readUInt8(offset + 1)
        if (!(second & 0x40)) continue
        const pid = ((second & 0x1f) << 8) | data.readUInt8(offset + 2)
        if (pid === NAMES_PID) {
          data.writeUInt16BE(PADDING_PID, offset + 1)
          continue
        }
        const isTable = pid < FIRST_MEDIA_PID || pid >= FIRST_TABLE_PID
        if (isTable) {
          tables.set(pid, Buffer.from(data.subarray(offset, offset + PACKET_BYTES)))
          starts.push({ offset, pid, isTable, isKeyframe: false, ticks: 0, ms: latest.ms, wholeUntilMs: latest.ms })
          continue
        }
        const adaptation = data.readUInt8(offset + 3) & 0x20 ? data.readUInt8(offset + 4) : -1
        const isKeyframe = adaptation > 0 && !!(data.readUInt8(offset + 5) & 0x40)
        const header = offset + 5 + adaptation
        const ticks = readTicks(data, header + 9)
        const isAhead = !!(data.readUInt8(header + 7) & 0x40)
        const aheadBy = isAhead ? (ticks - readTicks(data, header + 14) + TICKS_WRAP) % TICKS_WRAP : 0
        const ms = follow(ticks)
        starts.push({ offset, pid, isTable, isKeyframe, ticks, ms, wholeUntilMs: ms - aheadBy / TICKS_PER_MS })
      }
      return { data, starts }
    },
    restart: () => void (unfinished = Buffer.alloc(0)),
    get tables() {
      return Buffer.concat([...tables.values()])
    },
  }
}

/** A time of 33 bits, spread over five bytes with marker bits between. */
function readTicks(data: Buffer, offset: number) {
  const high = (data.readUInt8(offset) >> 1) & 0x07
  const middle = data.readUInt16BE(offset + 1) >> 1
  const low = data.readUInt16BE(offset + 3) >> 1
  return high * 2 ** 30 + middle * 2 ** 15 + low
}
