/*
 * Joins four kinds of clip source into one list and keeps it current while folders change. A
 * folder change runs `refreshAndTell`, which lists the clips again, renews the watched paths and
 * then reports the change. Missing durations are looked up on the side and reported one by one as
 * they are found. The step that prepares a listing gets the same `watch` and `refreshAndTell`, so
 * it can start them itself.
 */
import { existsSync } from 'node:fs'
import { oneAtATime } from '../../../shared/turns.ts'
import { newestFirst, type LibraryCore } from '../library-core.ts'
import type { ClipRewrites } from '../rewrites/clip-rewrites.ts'
import type { KeptOriginals } from '../rewrites/kept-originals.ts'
import { createPutRight } from '../rewrites/put-right.ts'
import { createClipFiles } from '../sources/clip-files.ts'
import { discordClipsSource } from '../sources/discord-clips.ts'
import { medalClipsSource, type MedalPlaces } from '../sources/medal/medal-clips.ts'
import { ownClipsSource } from '../sources/own-clips.ts'
import type { FileFacts } from '../sources/video-files.ts'
import { vodClipsSource, type StreamVods } from '../sources/vod-clips.ts'
import { type ClipList, createClipList } from './clip-list.ts'
import { createFolderWatchers } from './folder-watchers.ts'
import { createFollowClips } from './follow-clips.ts'
import type { ProcessingJobs } from './processing.ts'

interface Parts {
  originals: KeptOriginals
  rewrites: ClipRewrites
  processing: ProcessingJobs
  facts: FileFacts
  /**
   * Called each time the watchers are set, so another folder counts from the next `watch` on.
   */
  screenshotsFolder: () => string
  vods: StreamVods
  medalPlaces: MedalPlaces | undefined
  locale: string | undefined
}

/** The clips of all sources, listed anew whenever something changes in their folders. */
export interface LibraryList extends Omit<ClipList, 'watchPaths'> {
  /** Like `refresh`, and tells the client. */
  refreshAndTell(): Promise<void>
  stopWatching(): void
}

export function createLibraryList(core: LibraryCore, parts: Parts): LibraryList {
  const { originals, rewrites, processing, facts, screenshotsFolder, vods, medalPlaces, locale } = parts
  const { folders, settings, tempFolder } = core
  const clipFiles = createClipFiles(folders.clips, facts)
  const watchers = createFolderWatchers({ onChange: () => void refreshAndTell() })

  // `watch` and `refreshAndTell` can be handed over here because function declarations are
  // hoisted, but `watch` reads `list` and so must not run before this call has returned.
  const list = createClipList(core, {
    sources: [
      ownClipsSource(core, originals, facts, clipFiles),
      medalClipsSource(() => settings.read().clipSourceFolders ?? [], facts, tempFolder, medalPlaces),
      discordClipsSource(() => settings.read().discordClipFolders ?? [], facts),
      vodClipsSource(vods, facts, locale),
    ],
    processing,
    isUnderWay: rewrites.isUnderWay,
    prepare: createPutRight(core, {
      rewrites,
      followClips: createFollowClips(core, originals, rewrites, clipFiles),
      watch,
      refresh: refreshAndTell,
    }),
  })

  function watch() {
    return watchers.watch(async () => [screenshotsFolder(), ...(await list.watchPaths())].filter(existsSync))
  }

  /** For films that don't say how long they are, newest first. The list doesn't wait for this. */
  const findLengths = oneAtATime(async () => {
    // `toSorted` makes a copy, so the loop keeps its order even if the clips are replaced while it
    // awaits a duration.
    for (const clip of core.clips.all.toSorted(newestFirst))
      if (!clip.durationSec && !clip.vod && (await core.durationOf(clip))) core.changed()
  })

  async function refresh() {
    await list.refresh()
    void findLengths()
    await watch() // new folders too
  }

  // If the refresh fails, nothing is told.
  async function refreshAndTell() {
    await refresh()
    core.changed()
  }

  // `refresh` must come after the spread, or callers would get the plain one, which neither looks
  // up lengths nor renews the watchers.
  return { ...list, refresh, refreshAndTell, stopWatching: watchers.stop }
}
