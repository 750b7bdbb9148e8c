/*
 * Checks how typed colours are read, and that the conversion to HSV and back loses nothing.
 */
import { expect, test } from 'vitest'
import { hexToHsv, hsvToHex, normalizeHexColor, SUGGESTED_COLORS } from './color-values.ts'

test.each([
  [' #AbC ', '#AABBCC'],
  ['2cddb9', '#2CDDB9'],
  ['#abcd', undefined],
  ['red', undefined],
])('%j is read as %s', (text, color) => {
  expect(normalizeHexColor(text)).toBe(color)
})

// Black is included because its highest channel is 0, by which the saturation can't be divided.
test.each([...SUGGESTED_COLORS, '#000000', '#FF0000', '#123456'])(
  '%s stays the same when it is converted for the picker and back',
  (hex) => {
    expect(hsvToHex(hexToHsv(hex))).toBe(hex)
  },
)

test('a hue of 360 is 0, and negative hues count backwards', () => {
  expect(hexToHsv('#FF0000')).toEqual({ h: 0, s: 1, v: 1 })
  expect(hsvToHex({ h: 360, s: 1, v: 1 })).toBe('#FF0000')
  expect(hsvToHex({ h: -30, s: 1, v: 1 })).toBe(hsvToHex({ h: 330, s: 1, v: 1 }))
})
