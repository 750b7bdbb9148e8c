/*
 * Tries file moves under real waiting times, and across two drives where the machine has a second
 * one.
 */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { moveFilm, whileLocked } from './move-file.ts'
import { newTempFolder, OTHER_DRIVE } from './test/temp-folder.ts'

/** As many as are made in a second. */
const TRIES_IN_VAIN = 6

test.each([
  ['waited for with patience', { isPatient: true }, 'done'],
  ['else given up soon', {}, 'EBUSY'],
])('a file that others hold for a second is %s', async (_, patience, outcome) => {
  let tries = 0
  const attempt = async () => {
    tries += 1
    // Five impatient tries all fail. With patience the seventh succeeds, after 340 ms and two more
    // waits of 500 ms.
    if (tries <= TRIES_IN_VAIN) throw Object.assign(new Error('held'), { code: 'EBUSY' })
    return 'done'
  }
  expect(await whileLocked(attempt, patience).catch(({ code }: { code: string }) => code)).toBe(outcome)
})

test.skipIf(!existsSync(OTHER_DRIVE))('a film that goes to another drive is there once', async () => {
  const other = newTempFolder('drive', OTHER_DRIVE)
  const film = join(newTempFolder('film'), 'clip.mp4')
  writeFileSync(film, 'film')
  // The rename fails with EXDEV, so the film is copied beside its goal, renamed there and then
  // deleted here.
  await moveFilm(film, join(other, 'Clips', 'clip.mp4'))
  expect([existsSync(film), readFileSync(join(other, 'Clips', 'clip.mp4'), 'utf8')]).toEqual([false, 'film'])
})
