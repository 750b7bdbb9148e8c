import { join } from 'node:path'
import { findMediaTool } from './media-tool.ts'
import { createNewerMediaTool } from './newer-media-tool.ts'

const TRY_AGAIN_MS = 5 * 60_000

/** The tool that was installed, and on Windows a newer one as soon as it has been fetched. */
export interface MediaTools {
  /** The best first. */
  find(): readonly string[]
  /**
   * Whether they may read films from others. Such a film can use the faults of an old tool, so on Windows it waits for
   * the newer one.
   */
  areSafe(): boolean
  /** Tries again later when it does not come, as at a login before there is a network. */
  fetchNewer(): Promise<void>
}

export function createMediaTools({ userData }: { userData: string }): MediaTools {
  const installed = findMediaTool()
  const newer = process.platform === 'win32' ? createNewerMediaTool(join(userData, 'media-tool')) : undefined

  /** Waits much longer after each failure, because the download is large. */
  async function fetchNewer(waitMs = TRY_AGAIN_MS) {
    await newer?.fetch()
    if (newer && !newer.path()) setTimeout(() => void fetchNewer(waitMs * 4), waitMs).unref()
  }

  return {
    find: () => [newer?.path(), installed].filter((path) => path !== undefined),
    areSafe: () => newer === undefined || newer.path() !== undefined,
    fetchNewer: () => fetchNewer(),
  }
}
