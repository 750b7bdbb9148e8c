import { readFileSync } from 'node:fs'
import { homedir, tmpdir } from 'node:os'
import { join } from 'node:path'
import type { AppIdentity } from './runtime.ts'

/** Where this user's programs keep their data. */
export function dataFolder(environment = process.env) {
  if (process.platform === 'win32') return environment['APPDATA'] ?? join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return environment['XDG_CONFIG_HOME'] || join(homedir(), '.config')
}

/** A Linux desktop lets its users name these folders, in their language or at another place. */
function userFolder(key: string, usual: string) {
  const fallback = join(homedir(), usual)
  if (process.platform !== 'linux') return fallback
  try {
    const file = join(process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config'), 'user-dirs.dirs')
    const path = new RegExp(`^XDG_${key}_DIR="(.*)"$`, 'm').exec(readFileSync(file, 'utf8'))?.[1]
    return path?.replace('$HOME', homedir()) ?? fallback
  } catch {
    return fallback
  }
}

export function findFolders(application: string, environment = process.env): AppIdentity['folders'] {
  return {
    userData: environment['KESTOVA_USER_DATA'] ?? join(dataFolder(environment), 'Kestova'),
    application,
    videos: userFolder('VIDEOS', 'Videos'),
    pictures: userFolder('PICTURES', 'Pictures'),
    downloads: userFolder('DOWNLOAD', 'Downloads'),
    temp: tmpdir(),
  }
}

/** Beside, not inside, the user-data folder: the key of the secrets must not be copied together with them. */
export const keyFileFor = (environment = process.env) =>
  process.platform === 'win32'
    ? join(environment['LOCALAPPDATA'] ?? join(homedir(), 'AppData', 'Local'), 'Kestova Keys', 'secrets.key')
    : join(environment['XDG_DATA_HOME'] || join(homedir(), '.local', 'share'), 'kestova-keys', 'secrets.key')
