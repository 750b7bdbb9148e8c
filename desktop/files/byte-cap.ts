import { Transform } from 'node:stream'

/** Passes a stream through. Fails when more than `maximum` bytes have come. */
export function byteCap(label: string, maximum: number): Transform {
  let total = 0
  return new Transform({
    transform(chunk: Buffer, _encoding, done) {
      total += chunk.length
      if (total > maximum) done(new Error(`${label} exceeded ${maximum} bytes`))
      else done(null, chunk)
    },
  })
}
