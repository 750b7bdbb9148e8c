import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import type { VodSegment } from '../../../shared/records/vod.ts'
import { fingerprint } from '../../files/file-print.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { videosIn } from './recording-folder.ts'
import type { VodIndex } from './vod-index.ts'

const SAME_LENGTH_SEC = 0.5

const isLost = ({ path, sizeBytes, durationSec }: VodSegment) =>
  sizeBytes > 0 && durationSec !== undefined && !existsSync(path)

/** Films in fragments don't tell their length; then it is enough that they have the same size. */
async function mayBeAsLong(path: string, { durationSec = 0 }: VodSegment) {
  const lengthSec = (await readDuration(path)) ?? durationSec
  return Math.abs(lengthSec - durationSec) < SAME_LENGTH_SEC
}

/** Where to look for what was in a folder: its own name may have changed too. */
function folderNow(path: string) {
  const folder = dirname(path)
  return existsSync(folder) ? folder : dirname(folder)
}

/**
 * Finds recordings again that were renamed, or moved to another folder that holds recordings. `usualFolders` are looked
 * through too: the player's videos may have moved as a whole.
 */
export async function followMovedRecordings(
  index: Pick<VodIndex, 'list' | 'update'>,
  usualFolders: readonly string[] = [],
): Promise<void> {
  const segments = index.list().flatMap((vod) => vod.segments)
  const lost = new Set(segments.filter(isLost))
  if (lost.size === 0) return
  const known = new Set(segments.flatMap(({ path, originalPath }) => [path, originalPath]))
  const folders = new Set([...segments.map(({ path }) => folderNow(path)), ...usualFolders])
  const files = new Set((await Promise.all([...folders].map((folder) => videosIn(folder)))).flat())

  for (const path of files) {
    const sizeBytes = known.has(path) ? undefined : fingerprint(path)?.size
    const match = [...lost].find((segment) => segment.sizeBytes === sizeBytes)
    if (!match || !(await mayBeAsLong(path, match))) continue
    lost.delete(match)
    const vod = index.list().find((each) => each.segments.some((segment) => segment.path === match.path))
    if (!vod) continue
    console.log(`[vod] ${match.path} is now ${path}`)
    await index.update(vod.id, (now) => ({
      segments: now.segments.map((each) => (each.path === match.path ? { ...each, path } : each)),
    }))
  }
}
