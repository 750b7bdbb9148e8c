import { parseJson } from '../../../shared/parse-json.ts'

/** How Discord's programs talk on this machine: an opcode, a length and JSON text. */
export const Opcode = { handshake: 0, frame: 1, close: 2, ping: 3, pong: 4 } as const

const HEADER_BYTES = 8
const MAX_PAYLOAD_BYTES = 1_048_576

export interface Frame {
  opcode: number
  /** Undefined when it was not JSON. */
  payload: unknown
}

export function encodeFrame(opcode: number, payload: unknown): Buffer {
  const text = Buffer.from(JSON.stringify(payload))
  const header = Buffer.alloc(HEADER_BYTES)
  header.writeInt32LE(opcode, 0)
  header.writeInt32LE(text.length, 4)
  return Buffer.concat([header, text])
}

/** Takes bytes as they come and hands on whole frames. Throws at a length that no frame has. */
export function createFrameReader(onFrame: (frame: Frame) => void): (chunk: Buffer) => void {
  let pending: Buffer = Buffer.alloc(0)
  return (chunk) => {
    pending = Buffer.concat([pending, chunk])
    while (pending.length >= HEADER_BYTES) {
      const length = pending.readInt32LE(4)
      if (length < 0 || length > MAX_PAYLOAD_BYTES) throw new Error('Discord sent a corrupt frame')
      const end = HEADER_BYTES + length
      if (pending.length < end) return
      const frame = { opcode: pending.readInt32LE(0), payload: parseJson(pending.toString('utf8', HEADER_BYTES, end)) }
      pending = pending.subarray(end)
      onFrame(frame)
    }
  }
}
