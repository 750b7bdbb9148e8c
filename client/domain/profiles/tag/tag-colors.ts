/*
 * A fixed table maps each tag colour key to two hex values, the chip's background first and its
 * words second. The type guard checks keys against the same table, so an entry added there is
 * accepted without another change.
 */
import type { TagColor } from '../../../../shared/service/profiles.ts'

export type { TagColor } from '../../../../shared/service/profiles.ts'

/** Ground and words of the chips that players carry beside their names, in the order in which they choose. */
export const TAG_COLORS: Readonly<Record<TagColor, readonly [ground: string, words: string]>> = {
  AMBER: ['#f59e0b', '#451a03'],
  ORANGE: ['#f97316', '#431407'],
  RED: ['#ef4444', '#fef2f2'],
  ROSE: ['#f43f5e', '#fff1f2'],
  PINK: ['#ec4899', '#fdf2f8'],
  FUCHSIA: ['#d946ef', '#fdf4ff'],
  YELLOW: ['#eab308', '#422006'],
  PURPLE: ['#a855f7', '#faf5ff'],
  VIOLET: ['#8b5cf6', '#f5f3ff'],
  INDIGO: ['#6366f1', '#eef2ff'],
  BLUE: ['#3b82f6', '#eff6ff'],
  SKY: ['#0ea5e9', '#082f49'],
  CYAN: ['#06b6d4', '#083344'],
  TEAL: ['#14b8a6', '#042f2e'],
  EMERALD: ['#10b981', '#ecfdf5'],
  GREEN: ['#22c55e', '#f0fdf4'],
  LIME: ['#84cc16', '#1a2e05'],
  SLATE: ['#475569', '#f8fafc'],
}

export const DEFAULT_TAG_COLOR: TagColor = 'TEAL'
/**
 * `Object.hasOwn` looks at the table's own keys only, so inherited names such as 'toString' are
 * refused.
 */
export const isTagColor = (key: unknown): key is TagColor => typeof key === 'string' && Object.hasOwn(TAG_COLORS, key)
