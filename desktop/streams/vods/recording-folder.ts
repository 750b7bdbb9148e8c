import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { FoundRecording } from '../../../shared/records/vod.ts'
import { isWorkFile } from '../../files/video-names.ts'
import { isClipsFolder } from '../export/export-folder.ts'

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
