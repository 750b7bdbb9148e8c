/*
 * Runs the log against real temporary folders with limits of a few bytes, so that a handful of
 * lines is enough to fill a file.
 */
import { mkdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createLogFile } from './log-file.ts'

test('the log goes on from start to start, and keeps the latest lines in two small files', () => {
  const path = join(newTempFolder('log'), 'of the player', 'kestova.log')
  for (let start = 0; start < 3; start += 1) {
    const log = createLogFile(path, 20)
    // Each line takes 9 bytes, and the size is checked before writing: 0, 9 and 18 are below 20,
    // so all three fit. The next start finds 27 and renames the file.
    for (let line = 0; line < 3; line += 1) log.write(`line ${start}.${line}`)
  }
  expect(readFileSync(`${path}.old`, 'utf8')).toBe('line 1.0\nline 1.1\nline 1.2\n')
  expect(readFileSync(path, 'utf8')).toBe('line 2.0\nline 2.1\nline 2.2\n')
})

test('a start that makes room leaves the older lines to the one that still runs', () => {
  const path = join(newTempFolder('log'), 'kestova.log')
  const running = createLogFile(path, 10)
  running.write('what happened')
  createLogFile(path, 10).write('start')
  // Its open handle followed the renamed file, which is full at 14 bytes. The file now at the path
  // has only 6, so it is joined, not renamed again.
  running.write('more')
  expect([`${path}.old`, path].map((file) => readFileSync(file, 'utf8'))).toEqual(['what happened\n', 'start\nmore\n'])
})

test('a log whose older file cannot be replaced stays small, too', () => {
  const path = join(newTempFolder('log'), 'kestova.log')
  // A folder in that place makes the rename fail, so the log is emptied once it reaches 40 bytes,
  // twice the limit.
  mkdirSync(`${path}.old`)
  const log = createLogFile(path, 20)
  for (let line = 0; line < 50; line += 1) log.write(`line ${line}`)
  expect(statSync(path).size).toBeLessThan(60)
  expect(readFileSync(path, 'utf8')).toContain('line 49')
})
