/*
 * Checks the start time that a recording log works out for a file, with a real one made during the
 * test.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { createRecordingLog } from './recording-log.ts'

test('a recording that had to wait for the stream begins with its file, not when OBS told of it', () => {
  const path = join(newTempFolder('recording'), 'late.mkv')
  writeFileSync(path, '')
  const now = Date.now()
  // Told 7 s before the file was made, less 2 s for encoding, gives now - 2000. A delay of 1 s is
  // too short to count.
  for (const [toldMs, startedMs] of [
    [now - 7000, now - 2000],
    [now - 1000, now - 1000],
  ] as const) {
    const [file] = createRecordingLog({ files: [{ path, t0Ms: toldMs }], pauses: [] }).filesUntil(now)
    expect(Math.abs((file?.t0Ms ?? 0) - startedMs)).toBeLessThan(500)
  }
})
