/*
 * Lists recorded streams as library clips, one for each record, however many segment files it has.
 * The records come from a StreamVods; a scan puts their segments in order, picks one file to stand
 * for the stream and adds a summary with the files that are left. File stats decide whether a
 * record shows up at all, and asking for the folders first lets the recorder follow moved files.
 */
import { existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { defined } from '../../../shared/defined.ts'
import type { ClipMarker, LibraryClip, VodSummary } from '../../../shared/records/library.ts'
import type { GameSpan, VodRecord, VodSegment } from '../../../shared/records/vod.ts'
import { inOrder, vodDurationSec, vodFiles } from '../../../shared/vod-timeline.ts'
import { fileVersion, mediaUrl } from '../../files/media-url.ts'
import type { ClipSource } from './clip-source.ts'
import { readFiles, type FileFacts } from './video-files.ts'

export const VOD_SOURCE = 'vod'
/**
 * Built from the record's id and not from a path, so it stays the same when the files are moved or
 * renamed.
 */
export const vodClipId = ({ id }: Pick<VodRecord, 'id'>) => `clip-vod-${id}`

/** What the library needs of whoever records streams. */
export interface StreamVods {
  list(): readonly VodRecord[]
  /** Finds files again that were moved or renamed since the last time. */
  followMoved(): Promise<void>
  markers(vod: VodRecord): ClipMarker[] | undefined
  /** The markers inside the ranges, moved to where they stand in a cut of these. */
  cutMarkers(vod: VodRecord, ranges: readonly { startSec: number; endSec: number }[]): ClipMarker[]
  gameSpans(vod: VodRecord): readonly GameSpan[]
}

/**
 * Satisfies the interface without any recordings: the list is empty, so a source built on it scans
 * to no clips.
 */
export const noStreamVods: StreamVods = {
  list: () => [],
  followMoved: async () => {},
  markers: () => undefined,
  cutMarkers: () => [],
  gameSpans: () => [],
}

/**
 * The files of a recording that still exist. Their times don't change when another one is missing, so that moments and
 * cuts stay right.
 */
export const vodFilesLeft = ({ segments }: VodRecord) => vodFiles(segments).filter(({ path }) => existsSync(path))

/**
 * The start of the stream wins over that of the first segment in order. With neither, the title is
 * plain "Stream". For en-US, a start of 1700000000000 reads "Stream Nov 14, 2023" where the local
 * time zone is UTC.
 */
export function vodTitle(vod: VodRecord, locale?: string): string {
  const startedMs = vod.streamStartedMs ?? inOrder(vod.segments)[0]?.t0Ms
  if (startedMs === undefined) return 'Stream'
  const date = new Intl.DateTimeFormat(locale, { year: 'numeric', month: 'short', day: 'numeric' }).format(startedMs)
  return `Stream ${date}`
}

/**
 * Three moments, one pin and two social moments give a momentCount of 6. The social scan shows
 * either its state or, once done, its count: a count of 0 thus means a finished scan without
 * finds, and no count means it isn't finished.
 */
function summaryOf(vod: VodRecord, { stats }: FileFacts): VodSummary {
  const { socialScan, socialMoments = [], pins = [], moments } = vod
  return defined({
    sessionClientId: vod.sessionClientId,
    serverSessionId: vod.serverSessionId,
    state: vod.state,
    momentCount: moments.length + pins.length + socialMoments.length,
    markerCount: vod.markerCount,
    segmentCount: vod.segments.length,
    platform: vod.platform,
    twitchVideoId: vod.twitchVideoId,
    interrupted: vod.interrupted,
    socialScan: socialScan?.state === 'done' ? undefined : socialScan?.state,
    socialMomentCount: socialScan?.state === 'done' ? socialMoments.length : undefined,
    files: vodFilesLeft(vod).map(({ path, ...range }) => {
      // A file can exist and still have no stats here, as when it is empty. Its URL then goes
      // without a version, but its range stays in the list.
      const now = stats(path)
      return { mediaUrl: mediaUrl(path, now && fileVersion(now)), ...range }
    }),
  })
}

/** The recordings of the player's streams, each listed as one clip. */
export function vodClipsSource(vods: StreamVods, facts: FileFacts, locale?: string): ClipSource {
  async function read(vod: VodRecord): Promise<LibraryClip | undefined> {
    const segments = inOrder(vod.segments)
    // Takes the earliest segment whose file has content. If none has, the first segment still
    // serves, since a recording that has just begun may have written nothing yet.
    const first: VodSegment | undefined = segments.find(({ path }) => facts.stats(path)) ?? segments[0]
    const stats = first && facts.stats(first.path)
    // Without a usable file only a running recording stays listed. For others the undefined makes
    // readFiles leave the record out.
    if (!first || (!stats && vod.state !== 'recording')) return undefined
    const poster = vod.posterPath && existsSync(vod.posterPath) ? vod.posterPath : undefined
    return defined({
      id: vodClipId(vod),
      kind: 'clip' as const,
      filePath: first.path,
      mediaUrl: mediaUrl(first.path, stats ? fileVersion(stats) : vod.state),
      thumbnailUrl: poster && mediaUrl(poster),
      game: vod.gameNames[0] ?? 'Kestova',
      title: vodTitle(vod, locale),
      capturedAt: new Date(vod.streamStartedMs ?? segments[0]?.t0Ms ?? first.t0Ms).toISOString(),
      durationSec: vodDurationSec(segments) || undefined,
      fileSize: segments.reduce((total, { sizeBytes }) => total + sizeBytes, 0),
      sourceId: VOD_SOURCE,
      sourceName: 'Stream VOD',
      markers: vods.markers(vod),
      vod: summaryOf(vod, facts),
      muted: false,
    })
  }

  return {
    id: VOD_SOURCE,
    displayName: 'Stream VOD',
    firstParty: true,
    // Moved files must be followed before the list is read, or folders would be derived from
    // outdated paths. The Set names a folder once, even if several segments and the poster lie in
    // it.
    async folders() {
      await vods.followMoved()
      const files = vods.list().flatMap(({ segments, posterPath }) => [...segments.map(({ path }) => path), posterPath])
      return [
        ...new Set(files.filter((path) => path !== undefined && existsSync(path)).map((path) => dirname(path ?? ''))),
      ]
    },
    watchPaths: async () => [],
    scan: () => readFiles(vods.list(), read),
  }
}
