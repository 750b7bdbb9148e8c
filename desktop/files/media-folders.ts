import { statSync } from 'node:fs'
import { basename, dirname, join, parse, sep } from 'node:path'
import { pathInside } from './folders.ts'

const STAGING = '.staging'
const ORIGINALS = '.originals'

/** Where captures are kept. Folders that begin with a dot hold work in progress and are never listed. */
export interface MediaFolders {
  readonly clips: string
  /**
   * Captures on their way into the library, and copies being made. On the drive of the clips, but where it can be not
   * among them: a cloud's program would hold each new file there to send it.
   */
  readonly staging: string
  /** Where another start may have left such files. */
  readonly formerStaging: string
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
  const isOneDrive = driveOf(userData) === driveOf(clips)
  return {
    clips,
    staging: isOneDrive ? besideSettings : amongClips,
    formerStaging: isOneDrive ? amongClips : besideSettings,
    originals: join(clips, ORIGINALS),
    vods: join(videos, 'Kestova', 'VODs'),
    screenshots: join(pictures, 'Kestova', 'Screenshots'),
  }
}

/** Tells the drive of a folder that need not be there yet. */
function driveOf(folder: string): string {
  const { root } = parse(folder)
  try {
    return `${root}${statSync(folder).dev}`
  } catch {
    return folder === root ? root : driveOf(dirname(folder))
  }
}

/** What tells a clip from all others: its path below the clips folder, written alike on every system. */
export function clipName({ clips }: Pick<MediaFolders, 'clips'>, path: string): string {
  // Most lie in the folder itself, and every scan asks for thousands of names.
  const below = dirname(path) === clips ? undefined : pathInside(clips, path)
  return below?.replaceAll(sep, '/') ?? basename(path)
}

/** Whether a path leads through a folder that is never listed. */
export const isPrivatePath = (path: string) =>
  path.split(/[/\\]/).some((name) => [STAGING, ORIGINALS].includes(name.toLowerCase()))
