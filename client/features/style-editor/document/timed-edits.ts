import { clamp } from '../../../../shared/clamp.ts'
import type { CameraRange, PackFacecam, PackTrigger } from '../../../../shared/style-packs/pack.ts'
import { MIN_SPAN_SEC, type RuleChange } from '../rules/rule-spans.ts'
import { setAtPath } from './set-at-path.ts'

/** Changes to the fields of rules and of the camera's stretches. */

const NEW_STRETCH_SEC = 5
const OTHER_LENGTH: Readonly<Record<string, string>> = { durationSec: 'durationPct', durationPct: 'durationSec' }

export function changeTimed(timed: PackTrigger | CameraRange, changes: readonly RuleChange[]) {
  for (const [path, value] of changes) {
    setAtPath(timed, path, value)
    // A length is told in one way only, and only moments that players mark have names.
    if (OTHER_LENGTH[path]) setAtPath(timed, OTHER_LENGTH[path], undefined)
    if (path === 'on.moment' && value !== 'custom') setAtPath(timed, 'on.marker', undefined)
  }
}

/** Shows the camera from then on for a while. One that was there for the whole clip now has this stretch alone. */
export function addCameraStretch(facecam: PackFacecam, atSec: number, clipSec: number) {
  const fromStartSec = Math.round(clamp(atSec, 0, clipSec - MIN_SPAN_SEC) * 10) / 10
  facecam.shows = [...(facecam.shows ?? []), { on: { fromStartSec }, durationSec: NEW_STRETCH_SEC }]
}
