import { accessSync, closeSync, constants, openSync, readFileSync, statSync } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, dirname, join, parse, sep } from 'node:path'
import { pathInside } from './folders.ts'

const STAGING = '.staging'
const ORIGINALS = '.originals'

/** Where captures are kept. Folders that begin with a dot hold work in progress and are never listed. */
export interface MediaFolders {
  readonly clips: string
  /**
   * New captures before they enter the library, and unfinished copies. It lies on the drive of the clips, so that
   * moving a file is quick, but if possible outside of their folder: if that is synchronised with a cloud, the program
   * that does so would lock each new file. While nothing can be written there, new captures wait beside the settings.
   */
  readonly staging: string
  /** The other one of these two places. An earlier version, or a start with other drives, may have left files there. */
  readonly formerStaging: string
  /** Always there: for new captures whose drive has left since the start. */
  readonly spareStaging: string
  /** Clips as they were before their first edit. */
  readonly originals: string
  readonly vods: string
  /** Unless the player chose another folder. */
  readonly screenshots: string
}

export function mediaFolders({
  videos,
  pictures,
  userData,
}: Record<'videos' | 'pictures' | 'userData', string>): MediaFolders {
  const clips = join(videos, 'Kestova', 'Clips')
  const [besideSettings, amongClips] = [join(userData, STAGING), join(clips, STAGING)]
  const isOutside = driveOf(userData) === driveOf(clips) || !isWritable(clips)
  return {
    clips,
    staging: isOutside ? besideSettings : amongClips,
    formerStaging: isOutside ? amongClips : besideSettings,
    spareStaging: besideSettings,
    originals: join(clips, ORIGINALS),
    vods: join(videos, 'Kestova', 'VODs'),
    screenshots: join(pictures, 'Kestova', 'Screenshots'),
  }
}

/** Where edits write their files: on the drive of the clips, which may have come after the start. */
export const stagingOfEdits = ({ clips, staging, formerStaging }: MediaFolders): string =>
  driveOf(staging) === driveOf(clips) ? staging : formerStaging

/**
 * Tells the drive of a folder that need not be there yet. A drive that Linux shows in two places counts as two, as no
 * file can be moved from one to the other.
 */
function driveOf(folder: string): string {
  const { root } = parse(folder)
  try {
    return [root, statSync(folder).dev, mountOf(folder)].join('|')
  } catch {
    return folder === root ? root : driveOf(dirname(folder))
  }
}

/** The number of the place at which Linux shows a folder's drive; nothing on other systems. */
function mountOf(folder: string): string | undefined {
  if (process.platform !== 'linux') return undefined
  let handle: number | undefined
  try {
    handle = openSync(folder, 'r')
    return /^mnt_id:\s*(\d+)/m.exec(readFileSync(`/proc/self/fdinfo/${handle}`, 'utf8'))?.[1]
  } catch {
    return undefined // not every container has /proc
  } finally {
    if (handle !== undefined) closeSync(handle)
  }
}

/** Whether files can be written to a folder that need not be there yet. Its drive may be unplugged. */
function isWritable(folder: string): boolean {
  try {
    accessSync(folder, constants.W_OK)
    return true
  } catch (error) {
    const parent = dirname(folder)
    return (error as NodeJS.ErrnoException).code === 'ENOENT' && parent !== folder && isWritable(parent)
  }
}

/**
 * The clips folder of an absent drive cannot be read, or was made anew with nothing but room for unfinished files: it
 * says nothing about the clips that were in it.
 */
export const isClipsDriveThere = ({ clips }: Pick<MediaFolders, 'clips'>): Promise<boolean> =>
  readdir(clips).then(
    (names) => names.some((name) => name !== STAGING),
    () => false,
  )

/** The key of a clip in all indexes: its path below the clips folder, with "/" on every system. */
export function clipName({ clips }: Pick<MediaFolders, 'clips'>, path: string): string {
  // Most lie in the folder itself, and every scan asks for thousands of names.
  const below = dirname(path) === clips ? undefined : pathInside(clips, path)
  return below?.replaceAll(sep, '/') ?? basename(path)
}

/** Whether a path leads through a folder that is never listed. */
export const isPrivatePath = (path: string) =>
  path.split(/[/\\]/).some((name) => [STAGING, ORIGINALS].includes(name.toLowerCase()))
