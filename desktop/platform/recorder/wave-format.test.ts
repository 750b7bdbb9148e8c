/*
 * Reads two descriptions given as hex bytes, then checks that what describeWave writes reads back
 * as the usual format.
 */
import { expect, test } from 'vitest'
import { USUAL_FORMAT } from './even-sound.ts'
import { describeWave, descriptionBytes, readWave } from './wave-format.ts'

test.each([
  [
    'of a headset over Bluetooth',
    'feff 0100 803e0000 00fa0000 0400 2000 1600 2000 04000000 0300 0000',
    'f32le',
    16_000,
    1,
  ],
  ['of a studio microphone', 'feff 0200 00ee0200 00941100 0600 1800 1600 1800 03000000 0100 0000', 's24le', 192_000, 2],
])('the own format %s is read', (_, hex, name, rate, channels) => {
  const description = Buffer.from(hex.replaceAll(' ', ''), 'hex')
  // The two bytes at 16 are 0x0016 in both samples, so the length is 18 + 22 = 40.
  expect([descriptionBytes(description), readWave(description)]).toEqual([40, { name, rate, channels }])
  expect(readWave(describeWave({ ...USUAL_FORMAT, name: 's16le' }))).toEqual(USUAL_FORMAT)
})
