/*
 * Plays four builds in a temporary folder, setting file times instead of waiting, and checks which
 * scripts are left after each later one.
 */
import { readdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../desktop/files/test/temp-folder.ts'
import { deleteReplaced } from './replaced-files.mjs'

const HOUR_MS = 3_600_000

test('a window that has been open for weeks finds its files for a day after an update', () => {
  const folder = newTempFolder('build')
  const start = Date.parse('2026-05-01T12:00:00Z')

  function build(name: string, atHour: number) {
    const begunMs = start + atHour * HOUR_MS
    const writtenAt = new Date(begunMs + 10_000)
    writeFileSync(join(folder, name), '')
    utimesSync(join(folder, name), writtenAt, writtenAt)
    deleteReplaced(folder, begunMs)
    return readdirSync(folder).filter((each) => each.endsWith('.js'))
  }
  build('first.js', 0)
  expect(build('second.js', 500)).toEqual(['first.js', 'second.js'])
  expect(build('third.js', 520)).toEqual(['first.js', 'second.js', 'third.js'])
  // `first.js` was replaced at hour 500, 30 hours ago, so it goes. `second.js` was replaced at
  // hour 520, and 10 hours are within the day, although it was written 30 hours ago.
  expect(build('fourth.js', 530)).toEqual(['fourth.js', 'second.js', 'third.js'])
})
