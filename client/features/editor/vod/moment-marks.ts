import type { Span } from '../timeline/span.ts'
import type { StreamMoment } from './stream-moments.ts'

/** What a timeline draws of moments: those too close to tell apart share one mark. */

const CLOSE_PX = 14

type Run = [StreamMoment, ...StreamMoment[]]

export interface MomentMark {
  key: string
  /** In order of time; one, or several of the same category. */
  moments: Readonly<Run>
  atSec: number
  startSec: number
  endSec: number
}

/** The time that marks need between each other. */
export const clusterGapSec = (viewSec: number, laneWidthPx: number) =>
  viewSec > 0 && laneWidthPx > 0 ? (CLOSE_PX * viewSec) / laneWidthPx : 0

function markOf(run: Run): MomentMark {
  const startSec = run[0].offsetSec
  const endSec = run.at(-1)?.offsetSec ?? startSec
  return { key: run[0].id, moments: run, atSec: (startSec + endSec) / 2, startSec, endSec }
}

/** The moments are in order of time. */
export function clusterMoments(moments: readonly StreamMoment[], gapSec: number): MomentMark[] {
  const runs: Run[] = []
  const lastOfCategory = new Map<string, Run>()
  for (const moment of moments) {
    const run = lastOfCategory.get(moment.category)
    if (run && moment.offsetSec - (run.at(-1)?.offsetSec ?? 0) < gapSec) {
      run.push(moment)
      continue
    }
    const next: Run = [moment]
    runs.push(next)
    lastOfCategory.set(moment.category, next)
  }
  return runs.map(markOf).toSorted((a, b) => a.atSec - b.atSec)
}

/** Those in the view, and one on either side for the keys to go on to. */
export function marksAround(marks: readonly MomentMark[], { startSec, endSec }: Span): readonly MomentMark[] {
  const firstAfter = (sec: number) => {
    const place = marks.findIndex(({ atSec }) => atSec > sec)
    return place < 0 ? marks.length : place
  }
  return marks.slice(Math.max(0, firstAfter(startSec) - 1), firstAfter(endSec) + 1)
}

/** Between two moments in order; infinite for fewer. */
export const smallestGap = (moments: readonly StreamMoment[]) =>
  Math.min(...moments.slice(1).map(({ offsetSec }, place) => offsetSec - (moments[place]?.offsetSec ?? 0)))

/** So many pixels lie between the closest of a cluster once the timeline has zoomed into it. */
export const SPLIT_PX = CLOSE_PX * 1.5
