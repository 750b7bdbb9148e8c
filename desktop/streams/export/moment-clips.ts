/*
 * Cuts the chosen moments of a recording into clips and writes a timeline of them for an editor.
 * `clusterVodMoments` maps offsets in the whole recording to windows within single files,
 * `planMomentClips` turns the windows into named cutting plans, and `exportMomentClips` checks the
 * disk space, cuts, and writes the texts into a new folder. The checks that can refuse an export
 * come before that folder is made.
 */
import { basename, dirname, join } from 'node:path'
import type { ClipExportTarget, ExportSourceMoment, MomentChoice } from '../../../shared/bridge/exports.ts'
import { clamp } from '../../../shared/clamp.ts'
import { defined } from '../../../shared/defined.ts'
import { isMomentCategory } from '../../../shared/moments.ts'
import type { TrimSection } from '../../../shared/records/library.ts'
import { refused } from '../../../shared/refused.ts'
import { cutSubclips, estimateBytes, type CutOptions, type SubclipPlan } from './cut-subclips.ts'
import { MOMENT_CLIPS_OUTPUTS, subtitleFiles, writeTexts, type TextFile } from './editor-files.ts'
import { clipsFolderName, hasRoomForExport, inNewFolder } from './export-folder.ts'
import { gameOf, readExportSources, type ExportSource, type ReadSourceFile } from './export-source.ts'
import { buildExportTimeline, timelineRateOf, type ExportTimeline } from './export-timeline.ts'
import { filterMoments } from './handoff.ts'
import { handoffMarkerName } from './marker-names.ts'
import { createMediaFacts } from './media-facts.ts'
import { momentClipStems } from './moment-clip-names.ts'
import { momentWindows, type MomentWindow, type WindowMoment } from './moment-windows.ts'

/**
 * A moment as seen from one file, with `atSec` counted from the start of that file. The same
 * moment may appear in several files when its cut spans them.
 */
interface MomentInFile extends WindowMoment {
  moment: ExportSourceMoment
  /** False when only its cut reaches into the file. */
  isInside: boolean
}

/** Rounding may part cuts that touch, by less than this. */
const ROUNDING_SEC = 0.001
/** Less than a frame cannot be cut. */
const SHORTEST_CLIP_SEC = 0.05

/** From where to where the cuts reach that hold a moment. */
function cutAround({ offsetSec }: ExportSourceMoment, cuts: readonly TrimSection[]): TrimSection | undefined {
  // The end of a cut is exclusive: where one cut ends at 30 and the next starts at 30, a moment at
  // 30 belongs to the second alone. When cuts overlap around a moment, their outermost edges
  // count.
  const around = cuts.filter(({ startSec, endSec }) => startSec <= offsetSec && offsetSec < endSec)
  if (around.length === 0) return undefined
  return {
    startSec: Math.min(...around.map(({ startSec }) => startSec)),
    endSec: Math.max(...around.map(({ endSec }) => endSec)),
  }
}

/**
 * Groups the moments into clips, none of which reaches from one file into the next: a cut that does becomes a clip for
 * each file.
 */
function clusterVodMoments(
  files: readonly ReadSourceFile[],
  moments: readonly ExportSourceMoment[],
  cuts: readonly TrimSection[],
) {
  // Offsets count from the start of the first file, so a negative one lies before the recording
  // and is dropped.
  const inOrder = moments
    .filter(({ offsetSec }) => offsetSec >= 0)
    .toSorted((a, b) => a.offsetSec - b.offsetSec)
    .map((moment) => ({ moment, cut: cutAround(moment, cuts) }))
  // Carried from file to file while `flatMap` runs, so the files must come in playing order and
  // each needs its true duration.
  let reachedSec = 0
  return files.flatMap((file, index) => {
    const { durationSec } = file
    const isLast = index === files.length - 1
    const startSec = reachedSec
    const endSec = startSec + durationSec
    reachedSec = endSec
    const inFile = inOrder.flatMap(({ moment, cut }): MomentInFile[] => {
      const { offsetSec } = moment
      // A moment right on a border belongs to the file that starts there. Only the last file has
      // none after it, so it also takes a moment at its very end.
      const isInside = offsetSec >= startSec && (offsetSec < endSec || (isLast && offsetSec === endSec))
      // A moment outside the file moves to the nearest edge; otherwise `momentWindows` would drop
      // it, and with it the part of the cut that lies in this file.
      const atSec = clamp(offsetSec - startSec, 0, durationSec)
      // Without a cut the moment gets no handles here, and `momentWindows` falls back to its
      // defaults.
      if (!cut) return isInside ? [{ moment, isInside, atSec }] : []
      if (cut.endSec <= startSec || cut.startSec >= endSec) return []
      // Measured from the clamped position, so the edges still fall on those of the cut. Say a
      // file covers 100 to 150, the cut 90 to 120 and the moment is at 95: `atSec` is 0, `preSec`
      // 10 and `postSec` 20, and the window becomes 0 to 20. The file before it, from 0 to 100,
      // gets 90 to 100.
      const handles = { preSec: startSec + atSec - cut.startSec, postSec: cut.endSec - startSec - atSec }
      return [{ moment, isInside, atSec, handles }]
    })
    return momentWindows(inFile, { durationSec, joinGapSec: ROUNDING_SEC })
      .filter((window) => window.endSec - window.startSec > SHORTEST_CLIP_SEC)
      .map((window) => ({ ...window, file }))
  })
}

type Cluster = MomentWindow<MomentInFile> & { file: ReadSourceFile }

function planMomentClips(clusters: readonly Cluster[], source: ExportSource, clipId: string): SubclipPlan[] {
  // Each window holds at least one moment, so the stems line up with the clusters by index. The
  // first moment names the clip even if it lies in a neighboring file, which is why the parts of
  // one split cut share a base name and differ by number.
  const stems = momentClipStems(
    clusters.flatMap(({ moments: [first] }) =>
      first ? [{ moment: first.moment, game: gameOf(source, first.moment) }] : [],
    ),
  )
  return clusters.map(({ file: { filePath, capturedAt, durationSec }, startSec, endSec, moments }, index) => ({
    source: { clipId, filePath, title: basename(filePath), capturedAt, durationSec, muted: false },
    rank: index + 1,
    fileStem: stems[index] ?? String(index + 1),
    startSec,
    endSec,
    moments: moments
      .filter(({ isInside }) => isInside)
      .map(({ atSec, moment }) =>
        defined({
          atSec,
          category: isMomentCategory(moment.category) ? moment.category : ('custom' as const),
          label: moment.label,
          name: handoffMarkerName(moment, gameOf(source, moment)),
        }),
      ),
  }))
}

const momentClipsFiles = (timeline: ExportTimeline, target: ClipExportTarget, folder: string): TextFile[] =>
  target === 'capcut'
    ? subtitleFiles(timeline)
    : MOMENT_CLIPS_OUTPUTS[target].map(([name, write]) => ({ path: join(folder, name), text: write(timeline) }))

export interface MomentClips {
  ok: true
  folder: string
  /** The one for the editor to open. */
  file: string
  clips: number
  skipped: number
}

export interface MomentClipsRequest extends Omit<CutOptions, 'folder' | 'ffmpegPath' | 'mediaFacts'> {
  clipId: string
  target: ClipExportTarget
  moments: MomentChoice
  /** A moment in one of them brings all of it. */
  cuts: readonly TrimSection[]
  ffmpegPath: string | undefined
}

/** Cuts a clip around each group of moments, into a new folder beside the recording, with a timeline of them. */
export async function exportMomentClips(source: ExportSource, request: MomentClipsRequest) {
  // `controls` is what remains of the request, and goes on to `cutSubclips` as it is.
  const { clipId, target, moments, cuts, ffmpegPath, ...controls } = request
  const firstPath = source.files[0]?.filePath
  if (!firstPath) return refused('no-files')
  if (!ffmpegPath) return refused('no-ffmpeg')
  // One reader for the whole export: it remembers each path, so files probed here need no second
  // probe while cutting.
  const mediaFacts = createMediaFacts(ffmpegPath)
  const files = await readExportSources(source.files, mediaFacts)
  if (!files) return refused('unreadable')
  // Clusters can be empty although moments were chosen, for example when their offsets lie beyond
  // the last file or the windows are too short to cut.
  const clusters = clusterVodMoments(files, filterMoments(source.moments, moments), cuts)
  if (clusters.length === 0) return refused('no-moments')
  const parent = dirname(firstPath)
  const plans = planMomentClips(clusters, source, clipId)
  // The space is checked on the drive that holds the recording, since the new folder goes beside
  // it.
  if (!hasRoomForExport(await estimateBytes(plans), parent)) return refused('no-space')

  const made = await inNewFolder(
    parent,
    clipsFolderName(firstPath),
    async (folder): Promise<MomentClips | undefined> => {
      const { exported, skipped } = await cutSubclips(plans, { ...controls, ffmpegPath, mediaFacts, folder })
      // Undefined marks the attempt as failed and ends as the refusal "failed" below. One exported
      // clip is enough to go on; the others are only counted as skipped.
      if (exported.length === 0) return undefined
      const timeline = buildExportTimeline(basename(folder), exported, timelineRateOf(exported[0]?.fps))
      const written = momentClipsFiles(timeline, target, folder)
      try {
        await writeTexts(written)
      } catch (error) {
        console.warn('[export] a moment clips timeline could not be written', error)
        return undefined
      }
      // The first text written is the one for the editor, so the order of the outputs in their
      // table matters. Without any text the folder stands in.
      return { ok: true, folder, file: written[0]?.path ?? folder, clips: exported.length, skipped }
    },
  )
  return made ?? refused('failed')
}
