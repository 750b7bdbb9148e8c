import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'

const folders: string[] = []
afterAll(() => {
  for (const folder of folders.splice(0)) rmSync(folder, { recursive: true, force: true })
})

/** A drive that most Linux systems have beside the one for temporary files. */
export const OTHER_DRIVE = '/dev/shm'

/** An empty folder that goes once the test file has ended. */
export function newTempFolder(name: string, drive = tmpdir()): string {
  const folder = mkdtempSync(join(drive, `kestova-${name}-`))
  folders.push(folder)
  return folder
}
