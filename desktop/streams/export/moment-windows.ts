import { DEFAULT_HANDLES } from '../../../shared/game-events/coverage.ts'

export interface WindowMoment {
  atSec: number
  /** How much around it belongs to it. */
  handles?: { preSec: number; postSec: number }
}

export interface MomentWindow<Moment> {
  startSec: number
  endSec: number
  moments: Moment[]
}

/** The stretches of a file around its moments. Those that are no more than the gap apart become one. */
export function momentWindows<Moment extends WindowMoment>(
  moments: readonly Moment[],
  { durationSec = Infinity, joinGapSec }: { durationSec?: number | undefined; joinGapSec: number },
): MomentWindow<Moment>[] {
  const windows = moments
    .filter(({ atSec }) => atSec >= 0 && atSec <= durationSec)
    .map((moment) => {
      const { preSec, postSec } = moment.handles ?? DEFAULT_HANDLES
      return {
        startSec: Math.max(0, moment.atSec - Math.max(0, preSec)),
        endSec: Math.min(durationSec, moment.atSec + Math.max(0, postSec)),
        moments: [moment],
      }
    })
    .toSorted((a, b) => a.startSec - b.startSec || a.endSec - b.endSec)

  const joined: MomentWindow<Moment>[] = []
  for (const window of windows) {
    const last = joined.at(-1)
    if (!last || window.startSec > last.endSec + joinGapSec) joined.push(window)
    else {
      last.endSec = Math.max(last.endSec, window.endSec)
      last.moments.push(...window.moments)
    }
  }
  return joined
}
