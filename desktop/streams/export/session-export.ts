/*
 * Makes an editing kit from all clips that belong to the same session as a chosen one.
 * `exportSession` gathers the members by key, turns each into sources with moments, plans the
 * subclips, asks for a folder and cuts into it. Afterwards it writes the timelines and a manifest
 * that leads each subclip back to its source. The planning comes before the question, so the
 * player is not asked for a folder when there is nothing to export.
 */
import { existsSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { VodRecord } from '../../../shared/records/vod.ts'
import { refused } from '../../../shared/refused.ts'
import { vodFiles } from '../../../shared/vod-timeline.ts'
import { captureTimestamp, safeCaptureName } from '../../files/capture-names.ts'
import { readDuration } from '../../media/clips/video-duration.ts'
import { cutSubclips, estimateBytes, type CutOptions } from './cut-subclips.ts'
import { SESSION_EXPORT_FILES, writeTexts } from './editor-files.ts'
import { hasRoomForExport, inNewFolder } from './export-folder.ts'
import type { ExportLibrary } from './export-library.ts'
import { isBeingMade, notedMoments } from './export-source.ts'
import { buildExportTimeline, timelineRateOf, type ExportSubclip, type ExportTimeline } from './export-timeline.ts'
import { createMediaFacts } from './media-facts.ts'
import { planSessionSubclips, type SessionSource } from './session-plan.ts'

/** Clips of one session of play; where none was noted, those of one game and day. */
function sessionKeyOf({ sessionId, game, capturedAt }: LibraryClip): string {
  // The prefix keeps the two kinds of key apart, so a session id can never equal a key made of
  // game and day.
  if (sessionId) return `session:${sessionId}`
  const at = new Date(capturedAt)
  // The mask serves only for its length: the first 10 characters of the timestamp are the day. A
  // date that cannot be read gives "unknown", so such clips of one game share a key.
  const day = Number.isNaN(at.getTime()) ? 'unknown' : captureTimestamp(at).slice(0, 'YYYY-MM-DD'.length)
  return `day:${game.trim() || 'unknown'}:${day}`
}

function sessionFolderName(game: string, startedAt: string | undefined): string {
  // An empty text gives an invalid date, whose time is NaN, so a missing start leads to "undated"
  // instead of an error.
  const at = new Date(startedAt ?? '')
  const time = Number.isNaN(at.getTime()) ? 'undated' : captureTimestamp(at).slice(0, 'YYYY-MM-DD_HH-MM'.length)
  return `${safeCaptureName(game)} session ${time.replace('_', ' ')}`
}

/** A recording's moments count over all of its files. Those files that hold none are left out: they are too long. */
function recordingSources(clip: LibraryClip, { segments }: VodRecord): SessionSource[] {
  // Markers move from recording time to file time. For a file from 600 to 1200 seconds, a marker
  // at 750 lands at 150, while one at exactly 1200 is no longer part of it. Files gone from the
  // disk are left out, but the others keep their place in time.
  return vodFiles(segments)
    .filter(({ path }) => existsSync(path))
    .map(({ path, fromSec, untilSec }) => ({
      clipId: clip.id,
      filePath: path,
      title: clip.title,
      capturedAt: new Date(segments.find((each) => each.path === path)?.t0Ms ?? clip.capturedAt).toISOString(),
      durationSec: untilSec - fromSec || undefined,
      muted: clip.muted,
      moments: (clip.markers ?? [])
        .filter(({ atSec }) => atSec >= fromSec && atSec < untilSec)
        .map((marker) => ({ ...marker, atSec: marker.atSec - fromSec })),
    }))
    .filter(({ moments }) => moments.length > 0)
}

/**
 * Goes into the manifest as it is. `key` is what grouped the clips, while `id` is null when the
 * clip had no session id and was grouped by game and day.
 */
interface SessionRecord {
  key: string
  id: string | null
  game: string
  startedAt: string | undefined
}

function compileExportManifest(timeline: ExportTimeline<ExportSubclip>, session: SessionRecord): string {
  const { name, rate, durationFrames, items } = timeline
  // Subclips without a manifest add nothing here. Several subclips can come from one clip, so
  // `sources` below keeps one manifest for each `clipBasename`, the last one found.
  const manifests = items.flatMap(({ file: { manifest } }) => manifest ?? [])
  const manifest = {
    exportVersion: 1,
    generatedAt: new Date().toISOString(),
    session,
    timeline: { name, ...rate, durationFrames },
    subclips: items.map(({ file, startFrame, durationFrames: frames }) => {
      // `fileName` is taken out so that it can appear as `file`; the remaining fields of the
      // source are passed on unchanged.
      const { clipId, fileName, ...from } = file.source
      return {
        rank: file.rank,
        file: basename(file.filePath),
        cut: file.cut,
        durationSec: file.durationSec,
        timelineStartFrame: startFrame,
        timelineDurationFrames: frames,
        source: { clipId, file: fileName, ...from },
        moments: file.moments.map(({ offsetSec, sourceAtSec, category, label, score, headline, context }) => ({
          atSec: offsetSec,
          sourceAtSec,
          category,
          label: label ?? null,
          score: score ?? null,
          headline,
          context,
        })),
      }
    }),
    sources: [...new Map(manifests.map((each) => [each.clipBasename, each])).values()],
  }
  // `JSON.stringify` omits fields that are undefined, so a missing context or start leaves no key,
  // whereas label and score are written as null.
  return `${JSON.stringify(manifest, null, 2)}\n`
}

export interface SessionExportOptions extends Pick<CutOptions, 'signal' | 'onProgress'> {
  library: ExportLibrary
  ffmpegPath: string | undefined
  /** Nothing when the player has changed their mind. */
  chooseFolder: () => Promise<string | undefined>
}

/** Makes an editing kit of a whole session: its best stretches as files, and a timeline of them for each editor. */
export async function exportSession(clipId: string, options: SessionExportOptions) {
  const { library, ffmpegPath, chooseFolder, signal, onProgress } = options
  const chosen = library.findClip(clipId)
  if (!chosen) return refused('no-clip')

  // A recording can give several sources, one for each file with moments, or none while it is
  // still being made. A plain clip gives exactly one.
  async function sourcesOf(clip: LibraryClip): Promise<SessionSource[]> {
    const vod = library.vodFor(clip.id)
    if (vod) return isBeingMade(vod) ? [] : recordingSources(clip, vod)
    const { id, filePath, title, capturedAt, muted, markers = [] } = clip
    const manifest = library.manifestOf(clip)
    // `||` also treats a noted duration of 0 as missing, and the file is then read for it.
    const durationSec = clip.durationSec || (await readDuration(filePath))
    // `??` lets an empty list from the manifest stand; the clip's own markers are used only when
    // there is no list at all.
    const moments = notedMoments(manifest) ?? markers
    return [{ clipId: id, filePath, title, capturedAt, durationSec, muted, manifest, moments }]
  }

  const key = sessionKeyOf(chosen)
  const members = library.getClips().filter((clip) => sessionKeyOf(clip) === key)
  const sources: SessionSource[] = []
  // The clips are read one after another, so the sources keep the order of the library and no two
  // files are opened for their duration at once.
  for (const clip of members) sources.push(...(await sourcesOf(clip)))
  const plans = planSessionSubclips(sources)
  if (plans.length === 0) return refused('no-clip')
  if (!ffmpegPath) return refused('no-ffmpeg')

  // Sorted as text, which is also the order in time for ISO timestamps in the same zone.
  const [earliest] = members.map(({ capturedAt }) => capturedAt).toSorted()
  // The start noted in the chosen clip's manifest comes first; if it is missing or empty, the
  // earliest capture among the members stands in.
  const startedAt = sources.find((source) => source.clipId === clipId)?.manifest?.session?.startedAt || earliest
  const parent = await chooseFolder()
  // Closing the folder dialog without a choice ends here, before anything has been written.
  if (!parent) return refused('cancelled')
  if (!hasRoomForExport(await estimateBytes(plans), parent)) return refused('no-space')

  const made = await inNewFolder(parent, sessionFolderName(chosen.game, startedAt), async (folder) => {
    const mediaFacts = createMediaFacts(ffmpegPath)
    const { readClip } = library
    const cut = await cutSubclips(plans, { folder, ffmpegPath, mediaFacts, readClip, signal, onProgress })
    // Without a single exported clip the result is undefined, which becomes the refusal "failed"
    // below.
    return cut.exported.length > 0 ? { folder, ...cut } : undefined
  })
  if (!made) return refused('failed')

  // From here on the folder stays, whatever happens: its clips are of use without the rest.
  const { folder, exported, skipped } = made
  // The first exported clip sets the frame rate of the timeline for all editors.
  const timeline = buildExportTimeline(basename(folder), exported, timelineRateOf(exported[0]?.fps))
  const session = { key, id: chosen.sessionId ?? null, game: chosen.game, startedAt }
  await writeTexts([
    ...SESSION_EXPORT_FILES.map(([name, write]) => ({ path: join(folder, name), text: write(timeline) })),
    { path: join(folder, 'manifest.json'), text: compileExportManifest(timeline, session) },
  ])
  // Counts moments in the clips that were really made, so those of skipped ones are not in the
  // sum.
  const moments = exported.reduce((total, subclip) => total + subclip.moments.length, 0)
  return { ok: true as const, folder, subclips: exported.length, moments, skipped }
}
