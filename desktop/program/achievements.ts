/*
 * Builds one achievement tracker and connects it to the rest of the program: its record functions
 * are subscribed to news from capture, library, streams and styles, so those parts need not know
 * it.
 */
import { type AchievementTracker, createAchievementTracker } from '../shell/achievements/achievement-tracker.ts'
import { countLibraryDeeds } from '../shell/achievements/library-credit.ts'
import type { CapturePart } from './capture.ts'
import type { Host } from './host.ts'
import type { LibraryPart } from './library.ts'
import type { StreamsPart } from './streams.ts'
import type { StylesPart } from './styles.ts'

/** Counts what the player does in the other parts. */
export function createAchievements(
  { runtime, tokens }: Host,
  { folders, library, service }: LibraryPart,
  capture: CapturePart,
  streams: StreamsPart,
  styles: StylesPart,
): AchievementTracker {
  const achievements = createAchievementTracker({
    folder: runtime.app.folders.userData,
    service,
    accountKey: tokens.accountKey,
    // A function, so that clips, snips and styles are counted when the tracker asks and not while
    // the parts are still being put together.
    credit: async () =>
      countLibraryDeeds({
        clipsFolder: folders.clips,
        indexedClips: library.knownFileNames(),
        snips: library.screenshots.count(),
        hasOwnStyle: await styles.hasOwnStyle(),
      }),
  })
  // These functions are handed over without their object, so they must work without `this`.
  capture.onClipRecorded(achievements.recordClip)
  library.onSnipRecorded(achievements.recordSnip)
  streams.onVodExported(achievements.recordVodExported)
  styles.onStyleSaved(achievements.recordStyleSaved)
  styles.onStyledRender(achievements.recordStyledRender)
  return achievements
}
