/*
 * Exports a recording as a timeline that points at the recorded files, with the chosen moments as
 * markers on it. `exportHandoff` turns back early when there are no files or no ffmpeg, reads the
 * media facts, names and sorts the moments into markers, and only then writes the texts for the
 * target. Failures it foresees come back as a reason in the result. `filterMoments` also serves
 * the export that cuts clips.
 */
import type { ExportSourceMoment, HandoffTarget, MomentChoice } from '../../../shared/bridge/exports.ts'
import { HANDOFF_OUTPUTS, pathBeside, subtitleFiles, writeTexts, type TextFile } from './editor-files.ts'
import { gameOf, readExportSources, type ExportSource } from './export-source.ts'
import { markersOf, sourceFilesTimeline, timelineRateOf, type ExportTimeline } from './export-timeline.ts'
import { handoffMarkerCategory, handoffMarkerName } from './marker-names.ts'
import { createMediaFacts } from './media-facts.ts'

/** The moments that the player has chosen for an export. */
export function filterMoments(
  moments: readonly ExportSourceMoment[],
  choice: MomentChoice,
): readonly ExportSourceMoment[] {
  if (choice === 'all') return moments
  if (choice === 'gep') return moments.filter(({ source }) => source === 'gep' || source === 'manifest')
  if (choice === 'twitch') return moments.filter(({ source }) => source === 'twitch-marker')
  // Ids that match no moment are ignored, and the result keeps the order of the moments, not that
  // of the ids.
  const ids = new Set(choice.ids)
  return moments.filter(({ id }) => ids.has(id))
}

function handoffFiles(timeline: ExportTimeline, target: HandoffTarget): TextFile[] {
  if (target === 'capcut') return subtitleFiles(timeline)
  // All paths are built from the first file on the timeline, so the outputs of one target differ
  // only by their ending.
  const first = timeline.items[0]?.file.filePath ?? ''
  return HANDOFF_OUTPUTS[target].map(([ending, write]) => ({ path: pathBeside(first, ending), text: write(timeline) }))
}

export type HandoffResult =
  | { ok: true; files: string[]; moments: number }
  | { ok: false; reason: 'no-files' | 'no-ffmpeg' | 'unreadable' | 'write-failed' }

/** Writes a timeline that refers to the source files themselves. Nothing is cut or copied. */
export async function exportHandoff(
  source: ExportSource,
  { target, moments, ffmpegPath }: { target: HandoffTarget; moments: MomentChoice; ffmpegPath: string | undefined },
): Promise<HandoffResult> {
  if (source.files.length === 0) return { ok: false, reason: 'no-files' }
  if (!ffmpegPath) return { ok: false, reason: 'no-ffmpeg' }
  const files = await readExportSources(source.files, createMediaFacts(ffmpegPath))
  if (!files) return { ok: false, reason: 'unreadable' }

  const markers = filterMoments(source.moments, moments).map((moment) => ({
    offsetSec: moment.offsetSec,
    name: handoffMarkerName(moment, gameOf(source, moment)),
    category: handoffMarkerCategory(moment),
  }))
  // The first file sets the frame rate for the whole timeline, even when later files have another.
  const timeline = sourceFilesTimeline(source.title, files, markers, timelineRateOf(files[0]?.fps))
  const written = handoffFiles(timeline, target)
  try {
    await writeTexts(written)
  } catch (error) {
    console.warn('[export] a timeline could not be written', error)
    return { ok: false, reason: 'write-failed' }
  }
  // Counted on the finished timeline, so the number is that of its markers rather than of the
  // moments picked.
  return { ok: true, files: written.map(({ path }) => path), moments: markersOf(timeline).length }
}
