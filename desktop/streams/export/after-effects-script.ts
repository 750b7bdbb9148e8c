/*
 * Turns a timeline counted in frames into the text of one script: a header, then a function with
 * the fixed body, called at once with the session's data. Times become seconds here, and what
 * starts at three hours or later is left out, so the body only places what it is given. The body
 * reads the session's fields by name, so both must change together.
 */
import { basename } from 'node:path'
import { afterEffectsScriptBody } from './after-effects-body.ts'
import { frameSizeOf, framesPerSecond, markersOf, type ExportTimeline } from './export-timeline.ts'
import { markerColorOf, type MarkerColor } from './marker-names.ts'

/** Compositions get no longer. */
const AFTER_EFFECTS_MAX_SECONDS = 3 * 3600

/** The numbers of the program's label colours. */
const AFTER_EFFECTS_LABELS: Readonly<Record<MarkerColor, number>> = { red: 1, yellow: 2, blue: 8, green: 9, purple: 10 }

const HEADER = `// Kestova session export for After Effects.
// File > Scripts > Run Script File..., then pick this file. It imports the clips beside it into a new
// comp, in rank order, with every moment as a comp marker.
`

/** The program guesses a script's encoding, so nothing but plain letters may stand in it. */
const embedSessionJson = (session: object) =>
  JSON.stringify(session, null, 2).replace(
    /[^\n -~]/g,
    (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, '0')}`,
  )

/** Writes a script that builds the timeline as a composition: After Effects imports no timeline files. */
export function compileAfterEffectsScript(timeline: ExportTimeline): string {
  const fps = framesPerSecond(timeline.rate)
  // Frame 100 at 30 fps becomes 3.333333.
  const seconds = (frames: number) => Number((frames / fps).toFixed(6))
  // Exactly three hours is already outside, so a clip that is kept has some time left before the
  // limit.
  const isWithin = (frame: number) => seconds(frame) < AFTER_EFFECTS_MAX_SECONDS
  const durationSec = seconds(timeline.durationFrames)

  // A clip of 30 s that starts at 10790 s is cut to 10 s. A timeline of exactly three hours is not
  // marked as truncated.
  const session = {
    name: timeline.name,
    fps,
    ...frameSizeOf(timeline.items[0]?.file),
    duration: Math.min(AFTER_EFFECTS_MAX_SECONDS, durationSec),
    clips: timeline.items
      .filter(({ startFrame }) => isWithin(startFrame))
      .map(({ file: { filePath }, startFrame, durationFrames }) => ({
        file: basename(filePath),
        path: filePath,
        start: seconds(startFrame),
        duration: Math.min(seconds(durationFrames), AFTER_EFFECTS_MAX_SECONDS - seconds(startFrame)),
      })),
    markers: markersOf(timeline)
      .filter(({ frame }) => isWithin(frame))
      .map((marker) => ({
        time: seconds(marker.frame),
        name: marker.name,
        label: AFTER_EFFECTS_LABELS[markerColorOf(marker)],
      })),
    ...(durationSec > AFTER_EFFECTS_MAX_SECONDS && { truncated: true }),
  }
  // The JSON stands as an object literal in the call, because the program cannot parse JSON.
  return `${HEADER}(function (session) {${afterEffectsScriptBody}})(${embedSessionJson(session)});\n`
}
