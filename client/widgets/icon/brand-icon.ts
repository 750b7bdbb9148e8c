/*
 * Turns a grid of text into one SVG path when the module loads, and draws that path in the size
 * and colour it is given.
 */
import { type FunctionalComponent, h } from 'vue'

// The K of the logo, on a grid of seven by eight squares.
const [WIDTH, HEIGHT] = [15.325, 29.422]
const GRID = ['##...##', '##..###', '##.###.', '#####..', '#####..', '##.###.', '##..###', '##...##']

const round = (length: number) => +length.toFixed(3)
/**
 * Each run of # becomes one rectangle. In the first row, the run at index 5 is two cells of 15.325
 * / 7 wide: `M10.946 0h4.379v3.678h-4.379z`.
 */
const path = GRID.flatMap((row, y) =>
  [...row.matchAll(/#+/g)].map(({ 0: run, index }) => {
    const [cell, line] = [WIDTH / row.length, HEIGHT / GRID.length]
    const across = round(cell * run.length)
    return `M${round(cell * index)} ${round(line * y)}h${across}v${round(line)}h-${across}z`
  }),
).join('')

export const IconBrandKestova: FunctionalComponent<{ size?: number | string; color?: string }> = ({
  size = 24,
  color = 'currentColor',
}) =>
  h(
    'svg',
    {
      width: size,
      height: size,
      viewBox: `0 0 ${WIDTH} ${HEIGHT}`,
      fill: color,
      class: 'tabler-icon tabler-icon-brand-kestova',
      'aria-hidden': 'true',
    },
    h('path', { d: path }),
  )
IconBrandKestova.props = ['size', 'color']
