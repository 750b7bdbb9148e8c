import type { MomentCategory, MomentContext } from '../../../shared/moments.ts'
import type { ClipManifest } from '../../../shared/records/clip-manifest.ts'
import { isNtscRate, NTSC_SLOWNESS } from '../../media/tool/frame-rates.ts'
import { momentMarkerName } from './marker-names.ts'

/** What is written for video editors is read from one model: files end to end, with markers, counted in frames. */
export interface ExportTimeline<File extends TimelineFile = TimelineFile> {
  name: string
  rate: TimelineRate
  /** In play order, without gaps. */
  items: readonly ExportTimelineItem<File>[]
  durationFrames: number
}

export interface TimelineRate {
  /** Frames a second, as editors name them. */
  timebase: number
  /** A thousandth slower than named, as television is: 29.97 is called 30. */
  ntsc: boolean
}

export interface TimelineFile {
  filePath: string
  durationSec: number
  width?: number
  height?: number
  fps?: number
  audioTracks: readonly AudioTrack[]
}

export interface AudioTrack {
  channels?: number
  sampleRateHz?: number
}

export interface ExportTimelineItem<File extends TimelineFile = TimelineFile> {
  file: File
  startFrame: number
  durationFrames: number
  /** In order, one a frame. */
  markers: readonly ExportMarker[]
}

export interface ExportMarker {
  /** Counted from the start of the timeline. */
  frame: number
  name: string
  category: MomentCategory | 'clip'
}

/** A file that was cut for an export. */
export interface ExportSubclip extends TimelineFile {
  /** Its place in the export, from 1. */
  rank: number
  source: {
    clipId: string
    fileName: string
    title: string
    /** ISO time. */
    capturedAt: string
    startSec: number
    endSec: number
  }
  cut: 'copy' | 'stream-copy' | 're-encode'
  moments: readonly ExportMoment[]
  manifest?: ClipManifest
}

export interface ExportMoment {
  /** In the cut file. */
  offsetSec: number
  /** In the file that it was cut from. */
  sourceAtSec: number
  category: MomentCategory
  label?: string
  score?: number
  context?: MomentContext
  /** The best of its file. */
  headline: boolean
  /** A marker name that is ready to use. */
  name?: string
}

export interface TimedMarker extends Omit<ExportMarker, 'frame'> {
  offsetSec: number
}

const DEFAULT_TIMEBASE = 60

export function timelineRateOf(fps: number | undefined): TimelineRate {
  if (!fps || !Number.isFinite(fps) || fps < 0) return { timebase: DEFAULT_TIMEBASE, ntsc: false }
  const ntsc = isNtscRate(fps)
  return { timebase: Math.max(1, Math.round(ntsc ? fps * NTSC_SLOWNESS : fps)), ntsc }
}

export const framesPerSecond = ({ timebase, ntsc }: TimelineRate) => (ntsc ? timebase / NTSC_SLOWNESS : timebase)

/** Whole frames only; every file has one. */
export const frameCount = (durationSec: number, rate: TimelineRate) =>
  Math.max(1, Math.floor(durationSec * framesPerSecond(rate) + 0.000001))

function layOut<File extends TimelineFile>(
  name: string,
  files: readonly File[],
  rate: TimelineRate,
  markersOf: (file: File, startFrame: number, durationFrames: number) => ExportMarker[],
): ExportTimeline<File> {
  let startFrame = 0
  const items = files.map((file) => {
    const durationFrames = frameCount(file.durationSec, rate)
    const item = { file, startFrame, durationFrames, markers: markersOf(file, startFrame, durationFrames) }
    startFrame += durationFrames
    return item
  })
  return { name, rate, items, durationFrames: startFrame }
}

/** Markers on one frame become one that names them all. */
function mergeByFrame(markers: readonly ExportMarker[]): ExportMarker[] {
  const merged: ExportMarker[] = []
  for (const marker of markers) {
    const last = merged.at(-1)
    if (last?.frame === marker.frame) last.name += ` + ${marker.name}`
    else merged.push({ ...marker })
  }
  return merged
}

export const buildExportTimeline = (name: string, subclips: readonly ExportSubclip[], rate: TimelineRate) =>
  layOut(name, subclips, rate, ({ rank, source, moments }, startFrame, durationFrames) => {
    const title = source.title.trim()
    if (moments.length === 0)
      return [{ frame: startFrame, name: `#${rank} Clip${title && ` - ${title}`}`, category: 'clip' }]
    const inOrder = moments.toSorted((a, b) => a.offsetSec - b.offsetSec || Number(b.headline) - Number(a.headline))
    return mergeByFrame(
      inOrder.map((moment) => {
        const frame = Math.round(moment.offsetSec * framesPerSecond(rate))
        return {
          frame: startFrame + Math.min(durationFrames - 1, Math.max(0, frame)),
          name: momentMarkerName(moment, rank),
          category: moment.category,
        }
      }),
    )
  })

/** Whole files with markers that count from the start of the first one. Those beyond the files are left out. */
export function sourceFilesTimeline(
  name: string,
  files: readonly TimelineFile[],
  markers: readonly TimedMarker[],
  rate: TimelineRate,
): ExportTimeline {
  const placed = mergeByFrame(
    markers
      .toSorted((a, b) => a.offsetSec - b.offsetSec)
      .map(({ offsetSec, ...marker }) => ({ ...marker, frame: Math.round(offsetSec * framesPerSecond(rate)) })),
  )
  return layOut(name, files, rate, (_, startFrame, durationFrames) =>
    placed.filter(({ frame }) => frame >= startFrame && frame < startFrame + durationFrames),
  )
}

/** A timeline of one file alone. */
export function singleItemTimeline({ name, rate }: ExportTimeline, item: ExportTimelineItem): ExportTimeline {
  const markers = item.markers.map((marker) => ({ ...marker, frame: marker.frame - item.startFrame }))
  return { name, rate, items: [{ ...item, startFrame: 0, markers }], durationFrames: item.durationFrames }
}

export const markersOf = ({ items }: ExportTimeline) => items.flatMap(({ markers }) => markers)

export interface FrameSize {
  width: number
  height: number
}

/** Editors want a size also for what could not be looked at. */
export const frameSizeOf = (file: TimelineFile | undefined): FrameSize => ({
  width: file?.width ?? 1920,
  height: file?.height ?? 1080,
})
