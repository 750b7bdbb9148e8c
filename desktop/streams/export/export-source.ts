import { existsSync } from 'node:fs'
import type { ClipsExportRequest, ExportSourceMoment } from '../../../shared/bridge/exports.ts'
import { defined } from '../../../shared/defined.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import type { LibraryClip } from '../../../shared/records/library.ts'
import type { GameSpan, VodRecord } from '../../../shared/records/vod.ts'
import { gameAt, inOrder, vodGameSpans } from '../../../shared/vod-timeline.ts'
import { countedOnce, itemLabel } from '../vods/vod-markers.ts'
import type { TimelineFile } from './export-timeline.ts'
import { exportMomentLabel } from './marker-names.ts'
import type { MediaFacts } from './media-facts.ts'

/** What a clip or a recording brings to an editor: its own files, and its moments counted from the first one's start. */
export interface ExportSource {
  title: string
  game: string
  games?: readonly GameSpan[]
  /** In play order. */
  files: readonly SourceFile[]
  moments: readonly ExportSourceMoment[]
}

interface SourceFile {
  filePath: string
  /** ISO time. */
  capturedAt: string
  durationSec?: number
}

export type ReadSourceFile = SourceFile & TimelineFile

/**
 * The moments of a clip. Its markers are used if the manifest was made later, as for a clip cut from a stream, because
 * that has fewer details.
 */
export const notedMoments = (manifest: ClipManifest | undefined) =>
  manifest?.capture.seeded ? undefined : manifest?.moments

export function clipExportSource(clip: LibraryClip, manifest: ClipManifest | undefined): ExportSource {
  const { title, game, filePath, capturedAt, durationSec, markers = [] } = clip
  const moments =
    notedMoments(manifest)?.map((moment, index) => ({
      id: `m${index}`,
      offsetSec: moment.atSec,
      category: moment.category,
      source: moment.source === 'manual' ? ('pin' as const) : ('manifest' as const),
      label: exportMomentLabel(moment),
    })) ??
    markers.map(({ atSec, category, label }, index) => ({
      id: `k${index}`,
      offsetSec: atSec,
      category,
      source: category === 'custom' ? ('pin' as const) : ('manifest' as const),
      label: label || undefined,
    }))
  return { title, game, files: [defined({ filePath, capturedAt, durationSec })], moments: moments.map(defined) }
}

/** While a recording is made ready, its files are replaced by others. */
export const isBeingMade = ({ state }: VodRecord) => state === 'recording' || state === 'processing'

/** Nothing while a recording is still being made, and for one that lacks a file before its last. */
export function vodExportSource(
  vod: VodRecord,
  clip: LibraryClip | undefined,
  { moments: choice, extraMoments = [] }: Pick<ClipsExportRequest, 'moments' | 'extraMoments'>,
): ExportSource | undefined {
  if (isBeingMade(vod)) return undefined
  const segments = inOrder(vod.segments)
  const files = segments.slice(0, segments.findLastIndex(({ path }) => existsSync(path)) + 1)
  if (!files.every(({ path }) => existsSync(path))) return undefined

  // Moments that the player has picked one by one are all kept, also doubles.
  const noted = typeof choice === 'string' ? countedOnce(vod.moments) : vod.moments
  const own = noted.map(({ externalId: id, offsetMs, category, source, label }) =>
    defined({ id, offsetSec: offsetMs / 1000, category, source, label: itemLabel(vod, { id, label }) }),
  )
  const moments = new Map<string, ExportSourceMoment>()
  for (const moment of [...own, ...extraMoments]) if (!moments.has(moment.id)) moments.set(moment.id, moment)
  return {
    title: clip?.title ?? 'Stream',
    game: vod.gameNames[0] ?? '',
    games: vodGameSpans(vod),
    files: files.map(({ path, t0Ms, durationSec }) =>
      defined({ filePath: path, capturedAt: new Date(t0Ms).toISOString(), durationSec }),
    ),
    moments: [...moments.values()],
  }
}

/** What was played at a moment. */
export const gameOf = ({ game, games = [] }: ExportSource, { offsetSec }: ExportSourceMoment) =>
  gameAt(games, offsetSec)?.trim() || game

/** Nothing when the length of one of them is unknown: the moments after it could not be placed. */
export async function readExportSources(
  files: readonly SourceFile[],
  mediaFacts: (path: string) => Promise<MediaFacts>,
): Promise<ReadSourceFile[] | undefined> {
  const read: ReadSourceFile[] = []
  for (const file of files) {
    const facts = await mediaFacts(file.filePath)
    const durationSec = file.durationSec || facts.durationSec
    if (!durationSec) return undefined
    read.push({ ...facts, ...file, durationSec })
  }
  return read
}
