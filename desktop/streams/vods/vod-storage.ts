import { existsSync } from 'node:fs'
import { unlink } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { VodSettings, VodStorage } from '../../../shared/bridge/vod.ts'
import type { VodRecord } from '../../../shared/records/vod.ts'
import { moveFile, whileLocked } from '../../files/move-file.ts'
import { pathWithEnding } from '../../files/name-length.ts'
import { filesOf, type VodIndex } from './vod-index.ts'

const DAY_MS = 24 * 3600 * 1000
/**
 * The name of a file that is about to be deleted. All files are renamed first, so that if one is locked, none is lost.
 */
const asideOf = (path: string) => pathWithEnding(path, '.deleting')

export function vodStorage(vods: readonly VodRecord[]): VodStorage {
  const segments = vods.flatMap((vod) => vod.segments)
  return {
    vodCount: vods.length,
    // The file that a segment was made from is about as large.
    bytes: segments.reduce((total, { sizeBytes, originalPath }) => total + sizeBytes * (originalPath ? 2 : 1), 0),
    folders: [...new Set(segments.map(({ path }) => dirname(path)))],
  }
}

async function deleteTogether(paths: readonly string[]) {
  const aside: string[] = []
  try {
    for (const path of paths) {
      await moveFile(path, asideOf(path))
      aside.push(path)
    }
    for (const path of paths) await whileLocked(() => unlink(asideOf(path)))
  } catch (error) {
    for (const path of aside) if (existsSync(asideOf(path))) await moveFile(asideOf(path), path)
    throw error
  }
}

/** Deletes a recording's files and its record; false when a file cannot go, which keeps everything. */
export async function deleteVod(index: Pick<VodIndex, 'remove'>, vod: VodRecord): Promise<boolean> {
  const files = [...filesOf([vod]), ...(vod.posterPath === undefined ? [] : [vod.posterPath])]
  try {
    await deleteTogether(files.filter(existsSync))
  } catch (error) {
    console.warn(`[vod] could not delete the files of ${vod.id}`, error)
    return false
  }
  return index.remove(vod.id)
}

/** An old recording that is imported today is kept as long as a new one. */
function keptSinceMs({ streamStartedMs, segments, importedAt }: VodRecord) {
  const startedMs = streamStartedMs ?? segments[0]?.t0Ms
  return startedMs === undefined ? undefined : Math.max(startedMs, Date.parse(importedAt ?? '') || 0)
}

/** The recordings that are older than the player would keep them. */
export function expiredVods(vods: readonly VodRecord[], keep: VodSettings['keepLocalVods'], now: number) {
  if (keep === 'forever') return []
  return vods.filter((vod) => {
    const sinceMs = keptSinceMs(vod)
    return vod.state === 'ready' && sinceMs !== undefined && now - sinceMs > keep * DAY_MS
  })
}

/** Deletes them. One in use waits for the next time. */
export async function pruneVods(options: {
  index: Pick<VodIndex, 'list' | 'remove'>
  keep: VodSettings['keepLocalVods']
  isInUse: (vod: VodRecord) => boolean
  now: number
}): Promise<number> {
  const { index, keep, isInUse, now } = options
  let pruned = 0
  for (const vod of expiredVods(index.list(), keep, now))
    if (!isInUse(vod) && (await deleteVod(index, vod))) pruned += 1
  if (pruned > 0) console.log(`[vod] pruned ${pruned} VOD(s) older than ${keep} days`)
  return pruned
}
