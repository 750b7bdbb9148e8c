/*
 * Checks that only known shortcodes are replaced, while times, custom Discord emoji and unknown
 * names stay.
 */
import { expect, test } from 'vitest'
import { withEmoji } from './emoji.ts'

test('known shortcodes become emoji, everything else stays', () => {
  const text = 'Hi :wave::tada: at 10:30:45, <:wave:42> <a:wave:42> :torrib:'
  expect(withEmoji(text)).toBe('Hi 👋🎉 at 10:30:45, <:wave:42> <a:wave:42> :torrib:')
})
