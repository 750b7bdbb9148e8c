/** The positions at which a sheet can rest, from top to bottom. */
const DETENTS = ['full', 'half'] as const
export type Detent = (typeof DETENTS)[number]

export interface SheetGeometry {
  readonly sheetHeight: number
  readonly viewportHeight: number
}

/** The largest share of the screen's height that a half-open sheet covers. */
export const HALF_SHARE = 0.6
const FLING_PX_PER_MS = 0.5
const DISMISS_SHARE = 0.3
const STRETCH = 0.25

/** How much lower the sheet is in this position than when fully open. */
export const detentOffset = (detent: Detent, { sheetHeight, viewportHeight }: SheetGeometry) =>
  detent === 'full' ? 0 : Math.max(0, sheetHeight - HALF_SHARE * viewportHeight)

/** A sheet that is pulled above its highest position only follows a quarter of the way. */
export const stretchOffset = (offset: number) => (offset < 0 ? offset * STRETCH : offset)

/**
 * The position and height of a sheet while it is dragged. Down to its lowest resting position its height shrinks, so
 * that its end stays visible. Below that, it moves out of the screen.
 */
export function shapeAt(offset: number, detents: readonly Detent[], geometry: SheetGeometry) {
  const lowest = detents.includes('half') ? detentOffset('half', geometry) : 0
  const given = Math.min(Math.max(offset, 0), lowest)
  return { height: geometry.sheetHeight - given, below: offset - given }
}

export interface SheetRelease {
  readonly offset: number
  /** Pixels per millisecond, positive downwards. */
  readonly velocity: number
  readonly startDetent: Detent
  readonly detents: readonly Detent[]
  readonly geometry: SheetGeometry
  readonly dismissable: boolean
}

/** The position to which a sheet moves when it is released, or that it closes. */
export function resolveDrawerRelease(release: SheetRelease): Detent | 'dismiss' {
  const { offset, velocity, startDetent, geometry } = release
  const usable = DETENTS.filter((detent) => release.detents.includes(detent))
  const highest = usable[0]
  const lowest = usable.at(-1)
  if (!highest || !lowest) return 'full'
  const pastLowest = release.dismissable ? 'dismiss' : lowest

  const start = usable.indexOf(startDetent)
  if (Math.abs(velocity) >= FLING_PX_PER_MS && start >= 0) {
    return velocity > 0 ? (usable[start + 1] ?? pastLowest) : (usable[start - 1] ?? highest)
  }

  const lowestOffset = detentOffset(lowest, geometry)
  const dismissOffset = lowestOffset + (1 - DISMISS_SHARE) * (geometry.sheetHeight - lowestOffset)
  if (offset > dismissOffset) return pastLowest

  const distance = (detent: Detent) => Math.abs(detentOffset(detent, geometry) - offset)
  return usable.reduce((nearest, detent) => (distance(detent) < distance(nearest) ? detent : nearest))
}
