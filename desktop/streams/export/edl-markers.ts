/*
 * Turns the markers of an export timeline into the text of an edit decision list, one event of
 * three lines for each marker. Frames are moved on by the start hour, spelled as timecodes, and
 * joined with names that were cleaned for the format.
 */
import { markersOf, type ExportTimeline, type TimelineRate } from './export-timeline.ts'
import { capitalized, markerColorOf, plainLetters } from './marker-names.ts'

/** Event numbers have three digits. */
const MAX_EVENTS = 999
/**
 * DaVinci Resolve timelines start at 01:00:00:00 by default, so markers counted from zero would
 * lie before the first picture.
 */
const START_HOUR = 1

/**
 * Divides by the whole timebase also at 29.97, which is what non-drop counting means. At timebase
 * 30, frame 108125 is 3604 s and 5 frames: 01:00:04:05.
 */
function edlTimecode(frames: number, { timebase }: TimelineRate): string {
  const seconds = Math.floor(frames / timebase)
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60, frames % timebase]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
}

/** These lists know plain letters alone, and "|" parts their fields. */
const cleanEdlText = (text: string) =>
  plainLetters(text)
    .replace(/\s/g, ' ')
    .replace(/[^ -~]/g, '')
    .replaceAll('|', '/')
    .replace(/ +/g, ' ')
    .trim() || 'Marker'

/** Writes the markers as the list that DaVinci Resolve imports onto a timeline. */
export function compileEdlMarkers(timeline: ExportTimeline): string {
  const { name, rate } = timeline
  const startFrame = START_HOUR * 3600 * rate.timebase
  const events = markersOf(timeline)
    .slice(0, MAX_EVENTS)
    .flatMap((marker, index) => {
      const frame = startFrame + marker.frame
      const span = `${edlTimecode(frame, rate)} ${edlTimecode(frame + 1, rate)}`
      const number = String(index + 1).padStart(3, '0')
      const color = `ResolveColor${capitalized(markerColorOf(marker))}`
      return [
        `${number}  001      V     C        ${span} ${span}  `,
        ` |C:${color} |M:${cleanEdlText(marker.name)} |D:1`,
        '',
      ]
    })
  return [`TITLE: ${cleanEdlText(name)}`, 'FCM: NON-DROP FRAME', '', ...events].join('\r\n')
}
