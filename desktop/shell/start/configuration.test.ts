/*
 * Checks how the icon list from the environment is split, lowercased and validated; no other
 * variable is set, so the remaining configuration falls back to its defaults.
 */
import { expect, test } from 'vitest'
import { readConfiguration } from './configuration.ts'

const iconsOf = (list: string) => readConfiguration({ KESTOVA_GENERIC_ICONS: list }).genericIcons

test('generic icons are a list of digests, however it is written, and nothing else', () => {
  const [one, other] = ['a'.repeat(64), 'b'.repeat(64)]
  expect(iconsOf(`${one}, ${other.toUpperCase()},`)).toEqual([one, other])
  expect(() => iconsOf('icon.png')).toThrow('KESTOVA_GENERIC_ICONS does not name icons by their SHA-256: icon.png')
})
