import { join } from 'node:path'
import { findMediaTool } from './media-tool.ts'
import { createNewerMediaTool } from './newer-media-tool.ts'

/** The tool that was installed, and on Windows a newer one as soon as it has been fetched. */
export interface MediaTools {
  /** The best first. */
  find(): readonly string[]
  fetchNewer(): Promise<void>
}

export function createMediaTools({ userData }: { userData: string }): MediaTools {
  const installed = findMediaTool()
  const newer = process.platform === 'win32' ? createNewerMediaTool(join(userData, 'media-tool')) : undefined
  return {
    find: () => [newer?.path(), installed].filter((path) => path !== undefined),
    fetchNewer: async () => newer?.fetch(),
  }
}
