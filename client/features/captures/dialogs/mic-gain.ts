export const MAX_MIC_PERCENT = 200
export const MIC_STEP_PERCENT = 5

/** The host stores a factor, while the player sees a percentage in steps. */
export function gainToPercent(gain: unknown): number {
  const percent = typeof gain === 'number' && Number.isFinite(gain) ? gain * 100 : 100
  return Math.round(Math.min(MAX_MIC_PERCENT, Math.max(0, percent)) / MIC_STEP_PERCENT) * MIC_STEP_PERCENT
}

export const percentToGain = (percent: number): number => Math.round(percent) / 100
