/*
 * Makes a component for each pixel icon name from its blocks. The blocks are sorted into one path
 * and separate tilted rectangles when the component is created, so that drawing an icon only adds
 * size and colour.
 */
import { type FunctionalComponent, h } from 'vue'
import { PIXEL_ICON_NAMES, pixelDrawings, type PixelBlock } from './pixel-drawings.ts'

export type PixelIconComponent = FunctionalComponent<{ size?: number | string; color?: string }>

/** Draws all upright blocks as one shape, because a long page contains thousands of these icons. */
const shapeOf = (blocks: readonly PixelBlock[]) =>
  blocks.map(([x, y, width, height]) => `M${x} ${y}h${width}v${height}h${-width}z`).join('')

export function createPixelIcon(name: string): PixelIconComponent {
  // A name without a drawing gives an empty picture instead of an error.
  const blocks = pixelDrawings[name] ?? []
  const shape = shapeOf(blocks.filter(([, , , , transform]) => !transform))
  const tilted = blocks.filter(([, , , , transform]) => transform)
  const icon: PixelIconComponent = ({ size = 24, color = 'currentColor' }) =>
    h(
      'svg',
      {
        width: size,
        height: size,
        viewBox: '0 0 24 24',
        fill: color,
        'shape-rendering': 'crispEdges',
        class: `pixel-icon pixel-icon-${name}`,
        'aria-hidden': 'true',
      },
      [
        h('path', { d: shape }),
        ...tilted.map(([x, y, width, height, transform]) => h('rect', { x, y, width, height, transform })),
      ],
    )
  icon.props = ['size', 'color']
  icon.displayName = `PixelIcon-${name}`
  return icon
}

export const pixelIcons = new Map(PIXEL_ICON_NAMES.map((name) => [name, createPixelIcon(name)]))

/** The nearest smaller size at which the blocks' edges are on whole pixels. */
export function snapPixelSize(wanted: number) {
  // A square of the grid is 3 of 24 units, an eighth of the size, so multiples of 8 give it whole
  // pixels: 47 becomes 40, with 5 pixels for each square.
  if (wanted >= 24) return Math.floor(wanted / 8) * 8
  return wanted >= 20 ? 20 : 16
}
