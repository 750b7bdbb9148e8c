import { frameBytesOf, type SoundFormat } from './even-sound.ts'

/** Formats of sound as Windows describes them, in a few bytes. */

export const SHORT_DESCRIPTION_BYTES = 18
const WHOLE_NUMBERS = 1
const FRACTIONS = 3
/** What kind of numbers it has stands further back. */
const LONG_DESCRIPTION = 0xfffe

export function describeWave({ rate, channels, name }: SoundFormat & { name: 's16le' }): Buffer {
  const frameBytes = frameBytesOf({ rate, channels, name })
  const description = Buffer.alloc(SHORT_DESCRIPTION_BYTES)
  description.writeUInt16LE(WHOLE_NUMBERS, 0)
  description.writeUInt16LE(channels, 2)
  description.writeUInt32LE(rate, 4)
  description.writeUInt32LE(rate * frameBytes, 8)
  description.writeUInt16LE(frameBytes, 12)
  description.writeUInt16LE(16, 14)
  return description
}

/** How long a description is of which the short part is known. */
export const descriptionBytes = (short: Buffer) => SHORT_DESCRIPTION_BYTES + short.readUInt16LE(16)

export function readWave(description: Buffer): SoundFormat {
  const kind = description.readUInt16LE(0)
  const numbers = kind === LONG_DESCRIPTION ? description.readUInt16LE(24) : kind
  const bits = description.readUInt16LE(14)
  const whole = { 16: 's16le', 24: 's24le', 32: 's32le' } as const
  const name = numbers === FRACTIONS && bits === 32 ? 'f32le' : whole[bits as keyof typeof whole]
  if (!name) throw new Error(`the media tool does not know its numbers of ${bits} bits`)
  return { name, rate: description.readUInt32LE(4), channels: description.readUInt16LE(2) }
}
