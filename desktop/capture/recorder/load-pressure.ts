/*
 * Judges from the recorder's statistics whether the machine has been overloaded for a while, and
 * what to do about it. Each record becomes a sample of processor load and skip ratios, and samples
 * older than the window are dropped. An overload is reported when all samples left are bad, so a
 * single good or unknown reading can hold it back. The answer and the log text are worked out from
 * that report alone, plus the present tier and encoder.
 */
import type { RecorderStatistics } from '../../platform/game-platform.ts'
import { LIGHTEST_TIER, type LoadTier } from './encoder-tuning.ts'

const MAX_CPU_PERCENT = 90
const MAX_SKIP_RATIO = 0.1
const WINDOW_MS = 10_000
const MIN_SAMPLES = 3
/**
 * Over very few pictures one skip would weigh too much: 1 of 5 is already 20%.
 */
const MIN_FRAMES = 30
/** Below this, a starved hardware encoder is better replaced by the processor. */
const IDLE_CPU_PERCENT = 50

interface Readings {
  cpu: number | undefined
  /** The share of pictures that were not drawn, and of drawn ones that were not encoded. */
  render: number | undefined
  encoder: number | undefined
}
interface Sample extends Readings {
  atMs: number
}

/** The machine has not kept pace for a while. */
interface Overload {
  tripped: readonly ('cpu' | 'render' | 'encoder')[]
  takingTurns: boolean
  samples: number
  lowest: Readings
  peakCpu: number | undefined
}

/** Watches the recorder's statistics for an overload that lasts. */
export interface LoadPressure {
  record(statistics: RecorderStatistics): Overload | undefined
  reset(): void
}

/**
 * Statistics are taken as unknown values; what is not a finite number of 0 or more becomes
 * undefined, not 0.
 */
const count = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined

/** Turns two growing counters into the part that was skipped since the last record that had both. */
function createSkipRatio() {
  let before: { skipped: number; total: number } | undefined
  return (skippedNow: unknown, totalNow: unknown) => {
    const [skipped, total] = [count(skippedNow), count(totalNow)]
    // `before` is left alone here, so the next complete record covers the gap as well.
    if (skipped === undefined || total === undefined) return undefined
    const last = before
    before = { skipped, total }
    // There is no ratio for the first record, for counters that went back, or for fewer than 30
    // new pictures. `before` has moved on by now, so the next ratio is counted from this record.
    if (!last || skipped < last.skipped || total - last.total < MIN_FRAMES) return undefined
    // From 5 skipped of 300 to 20 of 400 makes 15 / 100, or 0.15.
    return Math.min(1, (skipped - last.skipped) / (total - last.total))
  }
}

const knownOf = (values: readonly (number | undefined)[]) => values.filter((value) => value !== undefined)
const lowest = (values: readonly (number | undefined)[]) =>
  knownOf(values).length > 0 ? Math.min(...knownOf(values)) : undefined
/**
 * An unknown value never reaches a limit, so missing statistics cannot cause an overload.
 */
const atLeast = (value: number | undefined, limit: number) => value !== undefined && value >= limit

export function createLoadPressure(): LoadPressure {
  let samples: Sample[] = []
  let renderSkips = createSkipRatio()
  let encoderSkips = createSkipRatio()

  function judge(): Overload | undefined {
    if (samples.length < MIN_SAMPLES) return undefined
    const cpuHigh = samples.every(({ cpu }) => atLeast(cpu, MAX_CPU_PERCENT))
    const renderHigh = samples.every(({ render }) => atLeast(render, MAX_SKIP_RATIO))
    const encoderHigh = samples.every(({ encoder }) => atLeast(encoder, MAX_SKIP_RATIO))
    // This catches a load that moves between drawing and encoding, where neither is high in every
    // sample but one of them always is.
    const eitherHigh = samples.every(
      ({ render, encoder }) => atLeast(render, MAX_SKIP_RATIO) || atLeast(encoder, MAX_SKIP_RATIO),
    )
    if (!cpuHigh && !eitherHigh) return undefined
    // In this case both are named in `tripped` below, though neither was high throughout.
    const takingTurns = eitherHigh && !renderHigh && !encoderHigh
    const cpus = samples.map(({ cpu }) => cpu)
    return {
      tripped: [
        ...(cpuHigh ? (['cpu'] as const) : []),
        ...(renderHigh || takingTurns ? (['render'] as const) : []),
        ...(encoderHigh || takingTurns ? (['encoder'] as const) : []),
      ],
      takingTurns,
      samples: samples.length,
      lowest: {
        cpu: lowest(cpus),
        render: lowest(samples.map(({ render }) => render)),
        encoder: lowest(samples.map(({ encoder }) => encoder)),
      },
      peakCpu: knownOf(cpus).length > 0 ? Math.max(...knownOf(cpus)) : undefined,
    }
  }

  return {
    record(statistics) {
      const atMs = performance.now()
      // The ratios are taken on every record, since each call also moves the starting point for
      // the next one.
      samples = [
        ...samples.filter((sample) => sample.atMs >= atMs - WINDOW_MS),
        {
          atMs,
          cpu: count(statistics.cpuUsage),
          render: renderSkips(statistics.renderSkippedFrames, statistics.renderTotalFrames),
          encoder: encoderSkips(statistics.outputSkippedFrames, statistics.outputTotalFrames),
        },
      ]
      return judge()
    },
    // The ratio functions are replaced too, so that the counters of a new buffer are not compared
    // with those of the old one.
    reset() {
      samples = []
      renderSkips = createSkipRatio()
      encoderSkips = createSkipRatio()
    },
  }
}

/** What to do against an overload. A hardware encoder that may be left is tried first. */
export function answerOverload(
  { tripped, peakCpu }: Overload,
  { tier, leavableEncoder }: { tier: LoadTier; leavableEncoder: string | undefined },
): 'software-encoder' | 'lighter' | 'disable' {
  // The encoder falls behind while the processor is not at its limit. The check below uses the
  // highest processor load, so one sample at 50% or more is enough to keep the hardware encoder.
  const isStarved = tripped.includes('encoder') && !tripped.includes('cpu')
  if (leavableEncoder && isStarved && peakCpu !== undefined && peakCpu < IDLE_CPU_PERCENT) return 'software-encoder'
  return tier < LIGHTEST_TIER ? 'lighter' : 'disable'
}

/**
 * Skips are ratios and are multiplied here, 0.1 giving "10.0%", while processor load is a
 * percentage already.
 */
const percent = (ratio: number | undefined) => (ratio === undefined ? 'unknown' : `${(ratio * 100).toFixed(1)}%`)

export function describeOverload({ tripped, takingTurns, samples, lowest: least }: Overload): string {
  const cpu = least.cpu === undefined ? 'unknown' : `${Math.round(least.cpu)}%`
  return [
    `sustained ${tripped.join('+')} pressure${takingTurns ? ' (threads taking turns)' : ''} — lowest over ${samples} samples:`,
    `cpu ${cpu}, render skips ${percent(least.render)}, encoder skips ${percent(least.encoder)}`,
    `(limits: cpu ${MAX_CPU_PERCENT}%, skips ${percent(MAX_SKIP_RATIO)})`,
  ].join(' ')
}
