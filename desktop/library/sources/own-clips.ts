/*
 * Turns the video files of the clips folder into the records that the library lists. A scan takes
 * the files, pairs them with their index entries and lets read join each pair with the manifest,
 * the kept original and the file's stats. The source keeps no results between scans, so a later
 * scan asks its parts again.
 */
import { existsSync } from 'node:fs'
import { defined } from '../../../shared/defined.ts'
import { cleanGameTitle } from '../../../shared/game-title.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import { renderedSuffixOf } from '../../../shared/rendered-names.ts'
import { fileVersion, mediaUrl } from '../../files/media-url.ts'
import { OWN_SOURCE, UNTITLED, type LibraryCore } from '../library-core.ts'
import type { ClipEntry } from '../list/clip-index.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import type { ClipFile, ClipFiles } from './clip-files.ts'
import { pathId, type ClipSource } from './clip-source.ts'
import { readFiles, type FileFacts } from './video-files.ts'

/**
 * Ten digits or more after the prefix are taken as milliseconds since 1970:
 * kestova-clip-1700000000000 gives 2023-11-14T22:13:20.000Z.
 */
const TIME_IN_NAME = /^kestova-clip-(\d{10,})/
const DEFAULT_GAME = 'Kestova'

/**
 * A name without such digits becomes NaN, and digits beyond the range of Date an invalid date.
 * toISOString would throw for both, hence the check.
 */
function timeInName(stem: string): string | undefined {
  const date = new Date(Number(TIME_IN_NAME.exec(stem)?.[1] ?? Number.NaN))
  return Number.isNaN(date.getTime()) ? undefined : date.toISOString()
}

/**
 * A picked name is only trimmed, while another one is cleaned. The || lets a name that ends up
 * empty fall back to the default too, which ?? would not.
 */
const gameOf = ({ game, gamePicked }: ClipEntry) =>
  (gamePicked ? game?.trim() : game && cleanGameTitle(game)) || DEFAULT_GAME

/**
 * A camera burned into the picture counts only if it can come out again: the original must still
 * exist and be marked as free of it. If it is burned in and the original is gone, both facts are
 * false, even with the track's file in place.
 */
function cameraFacts(manifest: ClipManifest | undefined, entry: ClipEntry, hasOriginal: boolean) {
  const track = manifest?.tracks.facecam
  const burnedIn = manifest?.facecamBurnedIn === true
  const canComeOut = burnedIn && hasOriginal && entry.original?.cameraFree === true
  return {
    hasFacecam: Boolean(track && !track.fromFrame && (!burnedIn || canComeOut) && existsSync(track.file)),
    facecamInClip: canComeOut,
  }
}

export const ownClipId = (path: string) => pathId('clip-kestova-', path)

/** The clips folder of the player's own library. */
export function ownClipsSource(
  { folders, index, manifests }: Pick<LibraryCore, 'folders' | 'index' | 'manifests'>,
  originals: Pick<KeptOriginals, 'pathFor'>,
  facts: Pick<FileFacts, 'duration'>,
  clipFiles: Pick<ClipFiles, 'take'>,
): ClipSource {
  const roots = async () => (existsSync(folders.clips) ? [folders.clips] : [])

  async function read({ path, stem, picture, stats }: ClipFile, entry: ClipEntry): Promise<LibraryClip> {
    const manifest = manifests.read(path)
    const hasOriginal = existsSync(originals.pathFor(path))
    // Serves twice: as the last resort for capturedAt, and as renderedAt for names with a rendered
    // suffix.
    const fileTime = stats.mtime.toISOString()
    return defined({
      id: ownClipId(path),
      kind: 'clip' as const,
      filePath: path,
      mediaUrl: mediaUrl(path, fileVersion(stats)),
      thumbnailUrl: picture && mediaUrl(picture),
      game: gameOf(entry),
      title: entry.title ?? UNTITLED,
      capturedAt: entry.capturedAt ?? timeInName(stem) ?? fileTime,
      durationSec: await facts.duration(path, stats),
      fileSize: stats.size,
      sourceId: OWN_SOURCE,
      sourceName: 'Kestova',
      markers: entry.markers,
      captionCount: manifest?.captions.length,
      ...cameraFacts(manifest, entry, hasOriginal),
      hasIsolatedMic: manifest?.tracks.micStreamIndex !== undefined,
      micMixGain: manifest?.tracks.micMixGain,
      vodCut: manifest?.tracks.voiceInMix === true,
      match: entry.match,
      ugc: entry.ugc,
      sessionId: manifest?.session?.id,
      hasOriginal,
      muted: entry.muted === true,
      hidden: entry.hidden,
      renderedAt: renderedSuffixOf(path) && fileTime,
    })
  }

  return {
    id: OWN_SOURCE,
    displayName: 'Kestova',
    firstParty: true,
    folders: roots,
    watchPaths: roots,
    async scan() {
      // One reader serves the whole scan. A file without an entry is read with an empty one, and
      // so appears untitled and under the default game.
      const entryOf = index.reader()
      return readFiles(await clipFiles.take(), (file) => read(file, entryOf(file.path) ?? {}))
    },
  }
}
