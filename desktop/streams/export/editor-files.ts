import { join, parse } from 'node:path'
import { fittingName } from '../../files/name-length.ts'
import { replaceFile } from '../../files/replace-file.ts'
import { compileAfterEffectsScript } from './after-effects-script.ts'
import { compileEdlMarkers } from './edl-markers.ts'
import { singleItemTimeline, type ExportTimeline } from './export-timeline.ts'
import { compileSrtMarkers } from './srt-markers.ts'
import { compileXmeml } from './xmeml.ts'

/** What is written beside a source file, under its name with these endings. Editors are given the first file. */
export const HANDOFF_OUTPUTS = {
  premiere: [['.premiere.xml', compileXmeml]],
  resolve: [
    ['.resolve.xml', compileXmeml],
    ['.resolve.edl', compileEdlMarkers],
  ],
  aftereffects: [['.aftereffects.jsx', compileAfterEffectsScript]],
  markers: [['.markers.xml', compileXmeml]],
} as const

/** What is written into the folder of the clips. */
export const MOMENT_CLIPS_OUTPUTS = {
  premiere: [['timeline-premiere.xml', compileXmeml]],
  resolve: [
    ['timeline-resolve.xml', compileXmeml],
    ['markers-resolve.edl', compileEdlMarkers],
  ],
  aftereffects: [['timeline-aftereffects.jsx', compileAfterEffectsScript]],
} as const

/** The most important first, in case the disk gets full. */
export const SESSION_EXPORT_FILES = [
  ['markers-capcut.srt', compileSrtMarkers],
  ['markers-resolve.edl', compileEdlMarkers],
  ['timeline-premiere.xml', compileXmeml],
  ['timeline-aftereffects.jsx', compileAfterEffectsScript],
] as const

export interface TextFile {
  path: string
  text: string
}

/** Beside a video, under its name with another ending. */
export function pathBeside(video: string, ending: string): string {
  const { dir, name } = parse(video)
  return join(dir, fittingName(name, ending))
}

/** One file of subtitles for each video, as CapCut takes them. */
export const subtitleFiles = (timeline: ExportTimeline): TextFile[] =>
  timeline.items.map((item) => ({
    path: pathBeside(item.file.filePath, '.capcut.srt'),
    text: compileSrtMarkers(singleItemTimeline(timeline, item)),
  }))

export async function writeTexts(files: readonly TextFile[]): Promise<void> {
  for (const { path, text } of files) await replaceFile(path, text)
}
