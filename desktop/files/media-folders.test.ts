import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { mediaFolders } from './media-folders.ts'

test.runIf(process.platform === 'linux')(
  'clips wait beside the settings while nothing can be written to theirs',
  () => {
    const userData = join(tmpdir(), 'kestova')
    const stagingFor = (videos: string) => mediaFolders({ videos, pictures: userData, userData }).staging
    expect(stagingFor('/dev/shm/Videos')).toBe('/dev/shm/Videos/Kestova/Clips/.staging')
    expect(stagingFor('/dev/null/Videos')).toBe(join(userData, '.staging'))
  },
)
