import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { moveFilm, whileLocked } from './move-file.ts'
import { newTempFolder } from './test/temp-folder.ts'

/** As many as are made in a second. */
const TRIES_IN_VAIN = 6

test.each([
  ['waited for with patience', { isPatient: true }, 'done'],
  ['else given up soon', {}, 'EBUSY'],
])('a file that others hold for a second is %s', async (_, patience, outcome) => {
  let tries = 0
  const attempt = async () => {
    tries += 1
    if (tries <= TRIES_IN_VAIN) throw Object.assign(new Error('held'), { code: 'EBUSY' })
    return 'done'
  }
  expect(await whileLocked(attempt, patience).catch(({ code }: { code: string }) => code)).toBe(outcome)
})

const OTHER_DRIVE = '/dev/shm'

test.skipIf(!existsSync(OTHER_DRIVE))('a film that goes to another drive is there once', async () => {
  const other = mkdtempSync(join(OTHER_DRIVE, 'kestova-'))
  const film = join(newTempFolder('film'), 'clip.mp4')
  writeFileSync(film, 'film')
  await moveFilm(film, join(other, 'Clips', 'clip.mp4'))
  expect([existsSync(film), readFileSync(join(other, 'Clips', 'clip.mp4'), 'utf8')]).toEqual([false, 'film'])
  rmSync(other, { recursive: true })
})
