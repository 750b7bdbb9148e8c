/*
 * Turns every marker of a timeline into a numbered subtitle cue, with times worked out from frames
 * at the timeline's rate.
 */
import { framesPerSecond, type ExportTimeline } from './export-timeline.ts'

const CUE_SEC = 2

function srtTimestamp(frame: number, fps: number): string {
  // Rounding to whole milliseconds comes first, so that it carries over: 59.9996 seconds become
  // 00:01:00,000.
  const ms = Math.round((frame / fps) * 1000)
  const clock = [Math.floor(ms / 3_600_000), Math.floor(ms / 60_000) % 60, Math.floor(ms / 1000) % 60]
  return `${clock.map((part) => String(part).padStart(2, '0')).join(':')},${String(ms % 1000).padStart(3, '0')}`
}

/** Writes the markers as subtitles, for editors that import nothing else. */
export function compileSrtMarkers({ items, rate }: ExportTimeline): string {
  const fps = framesPerSecond(rate)
  const cueFrames = Math.max(1, Math.round(CUE_SEC * fps))
  const cues = items.flatMap(({ startFrame, durationFrames, markers }) =>
    markers.map(({ frame, name }, index) => {
      // The earliest end wins. At 60 frames a second, a marker at 90 would last until 210, but one
      // at 150 ends it there.
      const endFrame = Math.min(frame + cueFrames, markers[index + 1]?.frame ?? Infinity, startFrame + durationFrames)
      const span = `${srtTimestamp(frame, fps)} --> ${srtTimestamp(endFrame, fps)}`
      return `${span}\r\n${name.replace(/\r\n?|\n/g, ' ')}`
    }),
  )
  return cues.map((cue, index) => `${index + 1}\r\n${cue}\r\n`).join('\r\n')
}
