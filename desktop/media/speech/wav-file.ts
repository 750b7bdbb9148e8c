/** Plain 16-bit sound. */
export interface PlainSound {
  bytes: Buffer
  /** Samples in a second, of each channel. */
  rate: number
  channels: number
}

/** Nothing for a file that holds any other sound. */
export function readWav(file: Buffer): PlainSound | undefined {
  if (file.toString('latin1', 0, 4) !== 'RIFF' || file.toString('latin1', 8, 12) !== 'WAVE') return undefined
  let sound: Omit<PlainSound, 'bytes'> | undefined
  for (let at = 12; at + 8 <= file.length;) {
    const type = file.toString('latin1', at, at + 4)
    const size = file.readUInt32LE(at + 4)
    const start = at + 8
    if (type === 'fmt ' && start + 16 <= file.length) {
      const [format, channels, bits] = [start, start + 2, start + 14].map((place) => file.readUInt16LE(place))
      const rate = file.readUInt32LE(start + 4)
      if (format !== 1 || bits !== 16 || !channels || rate < 100) return undefined
      sound = { rate, channels }
    }
    if (type === 'data') return sound && { ...sound, bytes: file.subarray(start, start + size) }
    at = start + size + (size % 2)
  }
  return undefined
}
