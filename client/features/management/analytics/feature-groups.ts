/*
 * Sorts feature figures into two groups and gives each row a total and a colour for its line.
 * Colours are handed out by place within a group, so both groups start with the same colour and
 * repeat it after the palette's end.
 */
import type { FeatureUse } from '../api/analytics-api.ts'
import { sumOf } from './figures.ts'
import { PALETTE } from './series-colors.ts'

const CAPTURE = new Set(['CLIPS', 'SNIPS', 'EVENTS', 'GAMES', 'VODS', 'RENDERS', 'CLOUD_SAVES'])
const GROUPS = ['capture', 'social'] as const
/**
 * A feature that isn't in the set counts as social, even one that the service has only just added.
 */
const groupOf = (feature: string) => (CAPTURE.has(feature) ? 'capture' : 'social')

interface FeatureRow extends FeatureUse {
  /**
   * The sum over signed-in use only; guests aren't included.
   */
  readonly total: number
  readonly color: string
}

export interface FeatureGroup {
  readonly key: (typeof GROUPS)[number]
  readonly rows: readonly FeatureRow[]
}

/** Groups the features by what players do alone and with others. Leaves out empty groups. */
export const featureGroups = (features: readonly FeatureUse[]): FeatureGroup[] =>
  GROUPS.map((key) => ({
    key,
    rows: features
      .filter(({ feature }) => groupOf(feature) === key)
      .map((use, place) => ({ ...use, total: sumOf(use.signedIn), color: PALETTE[place % PALETTE.length] ?? '' })),
  })).filter(({ rows }) => rows.length > 0)
