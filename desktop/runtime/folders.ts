import { randomUUID } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync } from 'node:fs'
import { homedir, userInfo } from 'node:os'
import { dirname, join } from 'node:path'
import type { AppIdentity } from './runtime.ts'

/** Where this user's programs keep their data. */
export function dataFolder() {
  if (process.platform === 'win32') return process.env['APPDATA'] ?? join(homedir(), 'AppData', 'Roaming')
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  return process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config')
}

/** Settings, indexes, caches and the log of this user. */
export const userDataFolder = () => process.env['KESTOVA_USER_DATA'] ?? join(dataFolder(), 'Kestova')

const USER_FOLDERS = {
  videos: { key: 'VIDEOS', usual: 'Videos' },
  pictures: { key: 'PICTURES', usual: 'Pictures' },
  downloads: { key: 'DOWNLOAD', usual: 'Downloads' },
  documents: { key: 'DOCUMENTS', usual: 'Documents' },
} as const

/** Systems let their users keep these folders at another place, and Linux names them in their language. */
async function userFolder(name: keyof typeof USER_FOLDERS) {
  const { key, usual } = USER_FOLDERS[name]
  const fallback = join(homedir(), usual)
  if (process.platform === 'win32') {
    // With another HOME than the user's own, as in tests, the folders below that one are meant.
    if (homedir() !== userInfo().homedir) return fallback
    const { findKnownFolder } = await import('./known-folders.windows.ts')
    // Clips wait for their drive. All else would be lost without it, and is kept in the usual folder meanwhile.
    return findKnownFolder(name, { evenIfAway: name === 'videos' }) ?? fallback
  }
  if (process.platform !== 'linux') return fallback
  try {
    const file = join(process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config'), 'user-dirs.dirs')
    const path = new RegExp(`^XDG_${key}_DIR="(.*)"$`, 'm').exec(readFileSync(file, 'utf8'))?.[1]
    return path?.replace('$HOME', homedir()) ?? fallback
  } catch {
    return fallback
  }
}

/**
 * The system's temporary folder is everybody's: others could read what lies there, and lay links where we are about to
 * write. Each start has a folder of its own, as the one before it may still be ending.
 */
export const tempFolderIn = (userData: string) => join(userData, 'temp', randomUUID())

function remove(folder: string) {
  try {
    rmSync(folder, { recursive: true, force: true, maxRetries: 2 })
  } catch (error) {
    console.warn(`[runtime] ${folder} stays until the next start`, error)
  }
}

/**
 * Makes the folder, and deletes those of earlier starts that were killed. Only for the one instance that runs in this
 * user-data folder.
 */
export function openTempFolder(folder: string) {
  remove(dirname(folder))
  mkdirSync(folder, { recursive: true })
  process.once('exit', () => remove(folder))
}

export async function findFolders(application: string): Promise<Omit<AppIdentity['folders'], 'temp'>> {
  return {
    userData: userDataFolder(),
    application,
    videos: await userFolder('videos'),
    pictures: await userFolder('pictures'),
    downloads: await userFolder('downloads'),
    documents: await userFolder('documents'),
  }
}

/** Beside, not inside, the user-data folder: the key of the secrets must not be copied together with them. */
export const keyFileFor = () =>
  process.platform === 'win32'
    ? join(process.env['LOCALAPPDATA'] ?? join(homedir(), 'AppData', 'Local'), 'Kestova Keys', 'secrets.key')
    : join(process.env['XDG_DATA_HOME'] || join(homedir(), '.local', 'share'), 'kestova-keys', 'secrets.key')
