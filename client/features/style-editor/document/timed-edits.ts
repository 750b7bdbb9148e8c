import { clamp } from '../../../../shared/clamp.ts'
import type { CameraRange, PackFacecam, PackTrigger } from '../../../../shared/style-packs/pack.ts'
import { MIN_SPAN_SEC, type RuleChange } from '../rules/rule-spans.ts'
import { setAtPath } from './set-at-path.ts'

/** Changes to the fields of rules, and of the times at which the camera is shown. */

const NEW_STRETCH_SEC = 5
const OTHER_LENGTH: Readonly<Record<string, string>> = { durationSec: 'durationPct', durationPct: 'durationSec' }

export function changeTimed(timed: PackTrigger | CameraRange, changes: readonly RuleChange[]) {
  for (const [path, value] of changes) {
    setAtPath(timed, path, value)
    // A rule has its length either in seconds or as a share. Only moments that players mark have names.
    if (OTHER_LENGTH[path]) setAtPath(timed, OTHER_LENGTH[path], undefined)
    if (path === 'on.moment' && value !== 'custom') setAtPath(timed, 'on.marker', undefined)
  }
}

/**
 * Shows the camera for some seconds from this time on. If it was visible for the whole clip before, it only has these
 * seconds now.
 */
export function addCameraStretch(facecam: PackFacecam, atSec: number, clipSec: number) {
  const fromStartSec = Math.round(clamp(atSec, 0, clipSec - MIN_SPAN_SEC) * 10) / 10
  facecam.shows = [...(facecam.shows ?? []), { on: { fromStartSec }, durationSec: NEW_STRETCH_SEC }]
}
