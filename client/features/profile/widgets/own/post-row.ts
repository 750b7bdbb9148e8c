import type { WidgetSize } from '../../../../domain/profiles/widgets.ts'

const GAP_PX = 12
const TILE_PX = { SMALL: 130, LARGE: 240 } as const
/** A large box shows at least this many small posts, instead of one that fills it. */
const FEW = 3

/** How many posts fit into a row of this width; one until the width is known. */
export function tilesInRow(widthPx: number, size: WidgetSize, most: number): number {
  const fitting = (tilePx: number) => Math.floor((widthPx + GAP_PX) / (tilePx + GAP_PX))
  return Math.min(most, Math.max(1, fitting(TILE_PX[size]), Math.min(FEW, fitting(TILE_PX.SMALL))))
}
