/*
 * Checks that a clip whose target drive is absent at the start stays in the staging folder, moves
 * to the drive once that appears, and can be trimmed and restored there. The Videos folder is
 * pointed at drive E: in Wine's registry before the program starts, and the drive itself is added
 * only while the program runs. Both changes outlive the program, so they are undone at the end
 * even if a check fails.
 */
import { existsSync, mkdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { newTempFolder, OTHER_DRIVE } from '../../desktop/files/test/temp-folder.ts'
import { makeClip } from '../../desktop/media/test/clips.ts'
import { media } from '../../shared/bridge/media.ts'
import { driveC, runOnWindows, toWindows } from './wine.ts'
import { startOnWindows } from './windows-kestova.ts'

const PLACES = String.raw`HKCU\Software\Microsoft\Windows\CurrentVersion\Explorer\User Shell Folders`
const NAME = 'kestova-clip-1700000000000.mp4'

test('clips wait for a drive that comes after the start, and can be edited there', async () => {
  // Wine treats a link with this name in its dosdevices folder as drive E:, so making or removing
  // the link plugs the drive in or out.
  const letter = join(driveC, '..', 'dosdevices', 'e:')
  await runOnWindows('reg', ['add', PLACES, '/v', 'My Videos', '/d', String.raw`E:\Videos`, '/f'])
  const environment = { KESTOVA_TEST_HOME: '', KESTOVA_USER_DATA: '' } // only Wine's own player has such places
  let waiting = ''
  const kestova = await startOnWindows({
    environment,
    // The home folder is known only here, so the settings path is filled into the same object that
    // was passed as the environment. The clip must also be in staging before the program starts.
    async prepare(home) {
      environment.KESTOVA_USER_DATA = toWindows(join(home, 'settings'))
      const staging = join(home, 'settings', '.staging')
      mkdirSync(staging, { recursive: true })
      waiting = makeClip(join(staging, NAME), { colors: ['red', 'blue', 'lime'] })
    },
  })
  try {
    // Without the drive nothing may be listed, and the waiting file must not be lost either.
    expect((await kestova.ask(media.scan)).totalClips).toBe(0)
    expect(existsSync(waiting)).toBe(true)
    symlinkSync(newTempFolder('drive', OTHER_DRIVE), letter)
    await kestova.ask(media.scan)
    const [clip] = await kestova.ask(media.getClips)
    expect(clip?.filePath).toBe(`E:\\Videos\\Kestova\\Clips\\${NAME}`)
    const id = clip?.id ?? ''
    expect(await kestova.ask(media.trimClip, id, 1, 2)).toEqual({ ok: true, clipId: id })
    expect(await kestova.ask(media.revertClip, id)).toEqual({ ok: true, clipId: id })
  } finally {
    // The program stops first, so that it no longer uses the drive when the link goes. The
    // registry belongs to the Windows session that the other flows share.
    await kestova.stop()
    rmSync(letter, { force: true })
    await runOnWindows('reg', ['delete', PLACES, '/v', 'My Videos', '/f'])
  }
})
