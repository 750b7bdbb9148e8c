import { clampToBounds, type Span } from '../timeline/span.ts'
import type { StreamMoment } from './stream-moments.ts'

/**
 * Calculates the marks for moments on a timeline. Moments whose marks would overlap share one, whatever their kinds.
 */

const SINGLE_PX = 14
const DIGIT_PX = 9
const COUNT_EDGE_PX = 10

type Run = [StreamMoment, ...StreamMoment[]]

export interface MomentMark {
  key: string
  /** Sorted by time. */
  moments: Readonly<Run>
  atSec: number
  startSec: number
  endSec: number
}

/** How many seconds one pixel of a lane covers; 0 until the lane has a width. */
export const secPerPixel = (viewSec: number, laneWidthPx: number) =>
  viewSec > 0 && laneWidthPx > 0 ? viewSec / laneWidthPx : 0

const markWidthPx = (count: number) =>
  count > 1 ? COUNT_EDGE_PX + DIGIT_PX * Math.max(2, `${count}`.length) : SINGLE_PX

/** `moments` must be sorted by time. Marks at either end of the lane are moved, so that they are completely inside. */
export function marksOf(
  moments: readonly StreamMoment[],
  { secPerPx, durationSec }: { secPerPx: number; durationSec: number },
): MomentMark[] {
  function place(from: number, until: number) {
    const [startSec = 0, endSec = 0] = [moments[from]?.offsetSec, moments[until - 1]?.offsetSec]
    const halfSec = (markWidthPx(until - from) / 2) * secPerPx
    const inside = { min: halfSec, max: Math.max(halfSec, durationSec - halfSec) }
    return { from, until, startSec, endSec, halfSec, atSec: clampToBounds((startSec + endSec) / 2, inside) }
  }
  const placed: ReturnType<typeof place>[] = []
  for (const index of moments.keys()) {
    let mark = place(index, index + 1)
    for (let before = placed.at(-1); before; before = placed.at(-1)) {
      if (mark.atSec - before.atSec >= mark.halfSec + before.halfSec) break
      placed.pop()
      mark = place(before.from, mark.until)
    }
    placed.push(mark)
  }
  return placed.map(({ from, until, atSec, startSec, endSec }) => {
    const run = moments.slice(from, until) as Run
    return { key: run[0].id, moments: run, atSec, startSec, endSec }
  })
}

/** The visible marks, and one beyond each end, so that the keys can reach it. */
export function marksAround(marks: readonly MomentMark[], { startSec, endSec }: Span): readonly MomentMark[] {
  const firstAfter = (sec: number) => {
    const place = marks.findIndex(({ atSec }) => atSec > sec)
    return place < 0 ? marks.length : place
  }
  return marks.slice(Math.max(0, firstAfter(startSec) - 1), firstAfter(endSec) + 1)
}

/** The smallest time between two successive moments that aren't simultaneous; Infinity if there are none. */
export const smallestGap = (moments: readonly StreamMoment[]) =>
  Math.min(
    ...moments
      .slice(1)
      .map(({ offsetSec }, place) => offsetSec - (moments[place]?.offsetSec ?? 0))
      .filter((gapSec) => gapSec > 0),
  )

/** After zooming in on a shared mark, its closest moments are this many pixels apart. */
export const SPLIT_PX = SINGLE_PX * 1.5
