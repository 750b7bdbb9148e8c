/*
 * Lists the videos in the folders that the player has chosen for Discord; there is no store to
 * consult, so names come from the file name and time, size and length from the file's facts. A
 * scan asks for the chosen folders afresh, walks those that exist, drops files met twice and hands
 * the rest to the reader, which builds the records. The source itself keeps nothing between scans.
 */
import { existsSync } from 'node:fs'
import { defined } from '../../../shared/defined.ts'
import { cleanGameTitle } from '../../../shared/game-title.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { mediaUrl } from '../../files/media-url.ts'
import { pathId, type ClipSource } from './clip-source.ts'
import { findVideos, readFiles, type FileFacts, type VideoFile } from './video-files.ts'

// "Valorant 2024-05-01 21-13-09": the day, perhaps with a time, at the end of a name.
const TRAILING_DATE = /[\s_-]+\d{4}[-_.]\d{2}[-_.]\d{2}(?:[\s_-]+\d{1,2}[-_.:]\d{2}(?:[-_.:]\d{2})?)?$/

/**
 * The title keeps the date and the game loses it: where cleaning changes nothing further,
 * "Valorant_2024-05-01" gives the title "Valorant 2024-05-01" and the game "Valorant".
 */
function discordNames(stem: string): { title: string; game: string } {
  const title = cleanGameTitle(stem.replace(/_+/g, ' ')) || stem
  return { title, game: cleanGameTitle(title.replace(TRAILING_DATE, '')) || title || 'Unknown' }
}

/** The folders into which Discord saves clips, as the player has named them. */
export function discordClipsSource(chosenFolders: () => readonly string[], facts: FileFacts): ClipSource {
  const folders = async () => chosenFolders().filter((folder) => existsSync(folder))

  async function read({ path, stem, picture }: VideoFile): Promise<LibraryClip | undefined> {
    const stats = facts.stats(path)
    if (!stats) return undefined
    return defined({
      id: pathId('clip-discord-', path),
      kind: 'clip' as const,
      filePath: path,
      mediaUrl: mediaUrl(path),
      thumbnailUrl: picture && mediaUrl(picture),
      ...discordNames(stem),
      capturedAt: stats.mtime.toISOString(),
      durationSec: await facts.duration(path, stats),
      fileSize: stats.size,
      sourceId: 'discord',
      sourceName: 'Discord',
      muted: false,
    })
  }

  return {
    id: 'discord',
    displayName: 'Discord',
    firstParty: false,
    folders,
    watchPaths: folders,
    async scan() {
      const files = new Map<string, VideoFile>()
      for (const folder of await folders())
        for (const file of await findVideos(folder)) {
          // A folder may be chosen twice, or spelt in another case, and then yields the same files
          // again; the first find stays.
          const key = file.path.toLowerCase()
          if (!files.has(key)) files.set(key, file)
        }
      return readFiles([...files.values()], read)
    },
  }
}
