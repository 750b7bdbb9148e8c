import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { SETTINGS_FILE } from '../settings/settings-store.ts'

/**
 * True once, at the first start of a new installation. A marker file notes that; installations with settings but no
 * marker are older than the marker.
 */
export function noteFirstLaunch(userDataFolder: string): boolean {
  const marker = join(userDataFolder, 'first-launch-reported')
  if (existsSync(marker)) return false
  const isFresh = !existsSync(join(userDataFolder, SETTINGS_FILE))
  try {
    writeFileSync(marker, '')
  } catch {
    // Without the marker the next start asks again, and then finds the settings.
  }
  return isFresh
}
