import { cpus } from 'node:os'
import type { RecorderStatistics } from '../game-platform.ts'

/** Long enough for a meaningful share of late pictures. */
const STATISTICS_EVERY_MS = 2_000
/** Below this part of late pictures the recording keeps pace. */
const LATE_PART = 0.1

/** Reads what the tool says about its progress, line by line, and remembers its last complaint. */
export interface ToolReport {
  take(line: string): void
  lastComplaint(): string
}

/**
 * Finds out how many pictures came too late. From a source with an even rate, these are the ones that were repeated or
 * dropped. Windows that send pictures only when they change have them repeated all the time; for these, `frameRate` is
 * given, and the recording is late when it falls behind the clock.
 */
export function createToolReport(
  onStatistics: (statistics: RecorderStatistics) => void = () => {},
  frameRate?: number,
): ToolReport {
  const counters: Record<string, number> = {}
  let lastComplaint = ''
  let toldAt = performance.now()
  let timesBefore = processorTimes()
  let before = { frame: 0, late: 0, dropped: 0 }
  let firstAt: number | undefined

  function missedPictures() {
    const { frame = 0, dup_frames: late = 0, drop_frames: dropped = 0 } = counters
    if (!frameRate) return { late, dropped }
    const now = performance.now()
    firstAt ??= now - (frame * 1000) / frameRate
    return { late: Math.max(0, Math.round(((now - firstAt) * frameRate) / 1000) - frame), dropped: 0 }
  }

  function tellStatistics() {
    if (performance.now() - toldAt < STATISTICS_EVERY_MS) return
    toldAt = performance.now()
    const times = processorTimes()
    const busy = (times.busy - timesBefore.busy) / Math.max(1, times.all - timesBefore.all)
    timesBefore = times
    const { frame = 0 } = counters
    const { late, dropped } = missedPictures()
    // A late picture may count in both: another is repeated until it comes, and then it is dropped.
    const missed = Math.max(late - before.late, dropped - before.dropped)
    const isBehind = frame > before.frame && missed >= LATE_PART * (frame - before.frame)
    before = { frame, late, dropped }
    onStatistics({
      // Left out while pictures come in time: that a game uses the whole processor is no reason to reduce the quality.
      ...(isBehind && { cpuUsage: busy * 100 }),
      renderSkippedFrames: late,
      renderTotalFrames: frame,
      outputSkippedFrames: dropped,
      outputTotalFrames: frame,
    })
  }

  return {
    take(line: string) {
      const [, name, value] = /^(\w+)=\s*(\S*)$/.exec(line) ?? []
      if (!name) lastComplaint = line
      else if (name === 'progress') tellStatistics()
      else counters[name] = Number(value)
    },
    lastComplaint: () => lastComplaint,
  }
}

/** How long all processors of the machine have run, and how much of it they worked. */
function processorTimes() {
  let busy = 0
  let idle = 0
  for (const { times } of cpus()) {
    busy += times.user + times.nice + times.sys + times.irq
    idle += times.idle
  }
  return { busy, all: busy + idle }
}
