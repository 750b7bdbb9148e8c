import { expect, test } from 'vitest'
import {
  birthDigitsOnly,
  formatBirthDigits,
  isDiscordInvite,
  isHostAddress,
  isServerAddress,
  isWebLink,
  validateBirthDate,
  validateDisplayName,
} from './index.ts'

test.each([
  ['  ', { kind: 'empty' }],
  ['mir elle', { kind: 'whitespace' }],
  ['ab', { kind: 'tooShort', remaining: 1 }],
  ['a'.repeat(17), { kind: 'tooLong', over: 1 }],
  ['Admin', { kind: 'reserved' }],
  ['_Admin_', { kind: 'reserved' }],
  ['Kes_tovaSupport', { kind: 'reserved' }],
  ['ADM1N', { kind: 'reserved' }],
  ['K\u00E9stova', { kind: 'reserved' }],
  ['caf\u00E9', { kind: 'ok' }],
  ['mire\u200Blle', { kind: 'invalid' }],
  ['\u202Eellerim', { kind: 'invalid' }],
  ['\u3164\u3164\u3164', { kind: 'invalid' }],
  ['ミレル❤\uFE0F', { kind: 'ok' }],
  ['xX_r3t4rd_Xx', { kind: 'profanity' }],
  [' okto_9 ', { kind: 'ok' }],
])('the name "%s"', (name, expected) => {
  expect(validateDisplayName(name)).toEqual(expected)
})

test.each([
  ['', 'empty'],
  ['0229', 'partial'],
  ['13012000', 'invalid'],
  ['02302000', 'invalid'],
  ['06162026', 'future'],
  ['06151905', 'tooOld'],
  ['06162013', 'underage'],
  ['06152013', 'ok'],
])('born on %s, on 15 June 2026: %s', (digits, kind) => {
  expect(validateBirthDate(digits, 'MM/DD/YYYY', '2026-06-15').kind).toBe(kind)
})

test('a birth date is shown as it is typed', () => {
  const shown = ['0', '02', '022', '02 / 29', '02 / 29 / 20', '02 / 29 / 20001']
  expect(shown.map((text) => formatBirthDigits(birthDigitsOnly(text), 'MM/DD/YYYY'))).toEqual([
    '0',
    '02',
    '02 / 2',
    '02 / 29',
    '02 / 29 / 20',
    '02 / 29 / 2000',
  ])
  expect(formatBirthDigits('20000229', 'YYYY/MM/DD')).toBe('2000 / 02 / 29')
})

test.each([
  [isDiscordInvite, ['discord.gg/okto', 'https://www.Discord.com/invite/a-b_c/'], ['discord.gg/', 'discord.gg.evil/x']],
  [isWebLink, ['https://okto.example/a?b'], ['okto.example', 'javascript:alert(1)', 'https://me:pass@okto.example']],
  [isHostAddress, ['localhost:25565', '10.0.0.1'], ['-a.example', 'a.example:123456', 'a b']],
  [isServerAddress, ['play.okto.example.:25565'], ['localhost', 'play.example:70000', `${'a.'.repeat(130)}example`]],
])('%o takes only what it should', (check, good, bad) => {
  expect(good.filter((text) => !check(text))).toEqual([])
  expect(bad.filter((text) => check(text))).toEqual([])
})
