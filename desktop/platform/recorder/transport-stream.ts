/** Just enough of MPEG transport streams to cut one where a picture can begin. */
export const PACKET_BYTES = 188
export const TICKS_PER_MS = 90
export const TICKS_WRAP = 2 ** 33

const VIDEO_PID = 0x100
const FIRST_TABLE_PID = 0x1000

export interface PacketStart {
  kind: 'video' | 'sound' | 'table'
  pid: number
  /** A picture that needs no earlier one. */
  keyframe: boolean
  /** The time of what begins here, in ticks that wrap; 0 for tables. */
  ticks: number
}

/** What begins in the packet at this offset; undefined when it goes on with something. */
export function readPacketStart(data: Buffer, offset: number): PacketStart | undefined {
  const second = data.readUInt8(offset + 1)
  if (!(second & 0x40)) return undefined
  const pid = ((second & 0x1f) << 8) | data.readUInt8(offset + 2)
  if (pid < VIDEO_PID || pid >= FIRST_TABLE_PID) return { kind: 'table', pid, keyframe: false, ticks: 0 }
  const adaptation = data.readUInt8(offset + 3) & 0x20 ? data.readUInt8(offset + 4) : -1
  const keyframe = pid === VIDEO_PID && adaptation > 0 && !!(data.readUInt8(offset + 5) & 0x40)
  const header = offset + 5 + adaptation
  return { kind: pid === VIDEO_PID ? 'video' : 'sound', pid, keyframe, ticks: readTicks(data, header + 9) }
}

/** A time of 33 bits, spread over five bytes with marker bits between. */
function readTicks(data: Buffer, offset: number) {
  const high = (data.readUInt8(offset) >> 1) & 0x07
  const middle = data.readUInt16BE(offset + 1) >> 1
  const low = data.readUInt16BE(offset + 3) >> 1
  return high * 2 ** 30 + middle * 2 ** 15 + low
}
