import { readdir, stat } from 'node:fs/promises'
import { join, parse } from 'node:path'
import type { FoundRecording } from '../../../shared/records/vod.ts'
import { isWorkFile } from '../../files/video-names.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { isClipsFolder } from '../export/export-folder.ts'

const SAME_LENGTH_SEC = 0.5
const RECORDING = /\.(?:mkv|mp4|mov|flv|ts|m4v)$/i

/** The videos in a folder of recordings and right below it, without the clips that were exported there. */
export async function videosIn(folder: string, depth = 2): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  const names = entries.map(({ name }) => name)
  const found = entries.map((entry) => {
    const path = join(folder, entry.name)
    if (entry.isDirectory()) return depth > 1 && !isClipsFolder(entry.name, names) ? videosIn(path, depth - 1) : []
    return entry.isFile() && RECORDING.test(entry.name) && !isWorkFile(entry.name) ? [path] : []
  })
  return (await Promise.all(found)).flat()
}

/** Nothing for a file that is gone or empty. */
export async function describeRecording(path: string): Promise<FoundRecording | undefined> {
  const stats = await stat(path).catch(() => undefined)
  if (!stats?.size) return undefined
  const modifiedMs = Math.floor(stats.mtimeMs)
  return { path, sizeBytes: stats.size, createdMs: Math.floor(stats.birthtimeMs) || modifiedMs, modifiedMs }
}

/**
 * Whether a video is one of these in another container: streaming programs can copy each recording once it is finished.
 * What Kestova made of the same recording may have a number behind its name.
 */
export async function isCopyOfAny(path: string, others: readonly string[]): Promise<boolean> {
  const { dir, name } = parse(path)
  const stem = join(dir, name)
  const named = others.filter((other) => other.startsWith(stem) && /^(?:-\d+)?\.\w+$/.test(other.slice(stem.length)))
  if (named.length === 0) return false
  const [ownSec = Number.NaN, ...otherSecs] = await Promise.all([path, ...named].map(readDuration))
  return otherSecs.some((otherSec = Number.NaN) => Math.abs(otherSec - ownSec) < SAME_LENGTH_SEC)
}
