/*
 * Checks on Linux where unfinished files wait, depending on the drive of the clips and on whether
 * it can be written to.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { mediaFolders, stagingOfEdits } from './media-folders.ts'
import { newTempFolder } from './test/temp-folder.ts'

test.runIf(process.platform === 'linux')(
  'clips wait beside the settings while nothing can be written to theirs',
  () => {
    const userData = join(tmpdir(), 'kestova')
    const stagingFor = (videos: string) => mediaFolders({ videos, pictures: userData, userData }).staging
    expect(stagingFor('/dev/shm/Videos')).toBe('/dev/shm/Videos/Kestova/Clips/.staging')
    // A device is no folder, so the check fails with something other than ENOENT and does not go
    // on to the parent.
    expect(stagingFor('/dev/null/Videos')).toBe(join(userData, '.staging'))
  },
)

test.runIf(process.platform === 'linux')(
  'edits stay beside the clips where their disk is shown in two places',
  ({ skip }) => {
    const [userData, videos] = [newTempFolder('settings'), newTempFolder('videos')]
    const find = () => mediaFolders({ videos, pictures: userData, userData })
    const before = find()
    expect(stagingOfEdits(before)).toBe(join(userData, '.staging'))
    // A bind mount may keep the device number, but it has a mount number of its own, and no rename
    // crosses it.
    const { status } = spawnSync('mount', ['--bind', newTempFolder('disk'), videos])
    skip(status !== 0, 'only root may mount, and not in every container')
    try {
      const amongClips = join(videos, 'Kestova/Clips/.staging')
      // `before` keeps its paths, yet the drives are compared anew, so edits switch to its
      // `formerStaging`.
      expect([stagingOfEdits(before), find().staging]).toEqual([amongClips, amongClips])
    } finally {
      execFileSync('umount', [videos])
    }
  },
)
