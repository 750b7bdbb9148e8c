import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isVideoFile } from '../../files/video-names.ts'
import type { Deeds } from './deeds.ts'

const FOLDER_LEVELS = 3
const OWN_CLIP = /^kestova-clip-\d{10,}\.[^.]+$/
const STYLED_RENDER = /^kestova-clip-\d{10,}(-[0-9a-f]{8})?(-\d+)?-styled\.[^.]+$/

async function videoNames(folder: string, levelsBelow: number): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return [] // nothing was captured yet
    throw error
  })
  const names = entries.flatMap((entry) => (entry.isFile() && isVideoFile(entry.name) ? entry.name : []))
  // Below a dot lies work in progress, and each clip as it was before its first edit.
  const folders = levelsBelow > 0 ? entries.filter((entry) => entry.isDirectory() && !entry.name.startsWith('.')) : []
  const below = await Promise.all(folders.map(({ name }) => videoNames(join(folder, name), levelsBelow - 1)))
  return [...names, ...below.flat()]
}

/** Counts the deeds of which the library still holds the result. */
export async function countLibraryDeeds(library: {
  clipsFolder: string
  /** The names of all clips that the index knows, also of those that have been deleted. */
  indexedClips: readonly string[]
  /** Screenshots that were taken with Kestova. */
  snips: number
  hasOwnStyle: boolean
}): Promise<Omit<Deeds, 'vodExported'>> {
  const names = [...new Set([...library.indexedClips, ...(await videoNames(library.clipsFolder, FOLDER_LEVELS))])]
  return {
    clips: names.filter((name) => OWN_CLIP.test(name)).length,
    styledRenders: names.filter((name) => STYLED_RENDER.test(name)).length,
    snips: library.snips,
    styleSaved: library.hasOwnStyle,
  }
}
