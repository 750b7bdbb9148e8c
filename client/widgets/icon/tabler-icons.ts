import { type Component, type FunctionalComponent, h } from 'vue'
import drawings from '../../assets/tabler-icons.txt?raw'
import { IconBrandKestova } from './brand-icon.ts'

interface TablerIconProps {
  size?: number | string
  color?: string
  strokeWidth?: number | string
}

const LINES = { fill: 'none', 'stroke-linecap': 'round', 'stroke-linejoin': 'round' }

function createTablerIcon(name: string, shape: string): Component {
  const isFilled = name.endsWith('-filled')
  const icon: FunctionalComponent<TablerIconProps> = ({ size = 24, color = 'currentColor', strokeWidth = 2 }) =>
    h(
      'svg',
      {
        width: size,
        height: size,
        viewBox: '0 0 24 24',
        class: `tabler-icon tabler-icon-${name}`,
        'aria-hidden': 'true',
        ...(isFilled ? { fill: color } : { ...LINES, stroke: color, 'stroke-width': strokeWidth }),
      },
      h('path', { d: shape }),
    )
  icon.props = ['size', 'color', 'strokeWidth']
  return icon
}

/**
 * Reads one icon from each line: its name, then its drawing. The logo is drawn elsewhere, so its line has no drawing.
 */
const readGlyphs = (lines: string) =>
  [...lines.matchAll(/^([\w-]+) ?(.*)$/gm)].map(
    ([, name = '', shape]) => [`tabler-${name}`, shape ? createTablerIcon(name, shape) : IconBrandKestova] as const,
  )

const [first = '', last = ''] = drawings.replaceAll(/^#.*\n/gm, '').split('\n\n')

export const tablerIcons = readGlyphs(first)
/** These come after the pixel icons in the list. */
export const lastTablerIcons = readGlyphs(last)
