import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { createSharedTasks } from '../../../shared/shared-tasks.ts'
import { fetchFile } from '../../files/fetch-file.ts'

/** Answers the file of a sound that templates play, which is downloaded once. Nothing when it cannot be had. */
export type DownloadStyleSound = (url: string) => Promise<string | undefined>

const MAX_BYTES = 4 * 2 ** 20

function nameOf(url: string) {
  const [last = ''] = new URL(url).pathname.split('/').slice(-1)
  // The service names its files after what they hold, so one of that name is the same sound.
  if (/^[a-z0-9][a-z0-9-]{0,140}\.m4a$/.test(last)) return last
  return `${createHash('sha256').update(url).digest('hex')}.m4a`
}

export function createStyleSounds(folder: string): DownloadStyleSound {
  const downloads = createSharedTasks<string | undefined>()

  return async (url) => {
    if (!URL.canParse(url)) return undefined
    const path = join(folder, nameOf(url))
    if (existsSync(path)) return path
    return downloads.share(path, async () => {
      try {
        await fetchFile(url, path, undefined, MAX_BYTES)
        return path
      } catch (error) {
        console.warn('[sounds] could not download a sound', error)
        return undefined
      }
    })
  }
}
