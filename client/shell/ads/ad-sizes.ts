/**
 * Describes one ad slot. The table below is checked against this type by `satisfies` but keeps its
 * literal numbers, and ad-places.ts adds up those heights to choose a layout.
 */
export interface AdSize {
  readonly width: number
  readonly height: number
  readonly placement: 'dock' | 'rail' | 'wall'
}

/** In CSS pixels, as the ad platform sells them. */
export const adSizes = {
  dock: { width: 728, height: 90, placement: 'dock' },
  rail: { width: 400, height: 600, placement: 'rail' },
  railHeader: { width: 400, height: 60, placement: 'rail' },
  railMpu: { width: 300, height: 250, placement: 'rail' },
  railCompact: { width: 400, height: 300, placement: 'rail' },
  wall: { width: 400, height: 300, placement: 'wall' },
} as const satisfies Record<string, AdSize>
