/*
 * Checks that a Windows virtual key, with its flag for the second of two keys, ends up under the
 * code whose name the bindings use.
 */
import { expect, test } from 'vitest'
import { keyNames } from './key-names.ts'
import { keycodeOf } from './virtual-keys.ts'

// 0x24 shows both ways: alone it is NumpadHome, and as a second key it loses the prefix and
// becomes Home.
test.each([
  ['F7', 0x76, false, 'F7'],
  ['F13', 0x7c, false, 'F13'],
  ['Z, which lies elsewhere on a German keyboard', 0x5a, false, 'Z'],
  ['7 of the number pad', 0x67, false, 'Numpad7'],
  ['the same without Num Lock', 0x24, false, 'NumpadHome'],
  ['Home', 0x24, true, 'Home'],
  ['the number pad’s Enter', 0x0d, true, 'NumpadEnter'],
  ['the number pad’s division', 0x6f, true, 'NumpadDivide'],
  ['the right Ctrl', 0x11, true, 'CtrlRight'],
  ['Print', 0x2c, true, 'PrintScreen'],
])('Windows’ key for %s has the code that bindings know', (_, key, isSecond, name) =>
  expect(keyNames.get(keycodeOf(key, isSecond) ?? 0)).toBe(name),
)
