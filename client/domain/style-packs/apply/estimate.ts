import { clamp } from '../../../../shared/clamp.ts'
import { readStored, writeStored } from '../../../core/stored-values.ts'

/** How long the films of a template take, as far as earlier ones tell. */

/** What is known of films that are being made. */
export interface StagingFigures {
  staged: number
  lost: number
  expected: number
  /** Since they were asked for. */
  elapsedSec?: number | undefined
  /** The length of all films together. */
  renderSec?: number | undefined
}

const RATE_KEY = 'kestova.stylepacks.render-rate'
/** Seconds of waiting for a second of film. */
const DEFAULT_RENDER_RATE = 2.5
const MIN_RENDER_RATE = 0.2
/** Each film costs as much again, however short it is. */
const OVERLAY_OVERHEAD_SEC = 12
/** The progress bar may not go further than this share towards the next film. */
const NEXT_OVERLAY_LEAD = 0.95
const RENDER_PHASE_SHARE = 0.9

/** Nothing before the first film is there. */
function measuredRenderRate({ staged, lost, expected, elapsedSec, renderSec }: StagingFigures) {
  const done = staged + lost
  if (done === 0 || elapsedSec === undefined || !renderSec || renderSec <= 0) return undefined
  const netSec = elapsedSec - done * OVERLAY_OVERHEAD_SEC
  return netSec > 0 ? Math.max(MIN_RENDER_RATE, netSec / ((renderSec * done) / expected)) : undefined
}

function storedRate() {
  const rate = Number(readStored(RATE_KEY))
  return Number.isFinite(rate) && rate > 0 ? rate : undefined
}

export function rememberRenderRate(figures: StagingFigures) {
  const rate = measuredRenderRate(figures)
  if (rate !== undefined) writeStored(RATE_KEY, String(rate))
}

export function estimateStagingProgress(figures: StagingFigures): { fraction: number; remainingSec?: number } {
  const { staged, lost, expected, elapsedSec, renderSec = 0 } = figures
  const most = Math.max(1, expected)
  const done = Math.min(most, staged + lost)
  if (renderSec <= 0 || elapsedSec === undefined) return { fraction: (RENDER_PHASE_SHARE * done) / most }
  const rate = measuredRenderRate(figures) ?? storedRate() ?? DEFAULT_RENDER_RATE
  const totalSec = renderSec * rate + expected * OVERLAY_OVERHEAD_SEC
  const share = Math.max(done / most, Math.min(clamp(elapsedSec / totalSec), clamp((done + NEXT_OVERLAY_LEAD) / most)))
  const remainingSec = totalSec - elapsedSec
  return { fraction: RENDER_PHASE_SHARE * share, ...(remainingSec > 0 && done < most && { remainingSec }) }
}
