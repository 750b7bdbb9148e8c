import type { ElementType } from '../../../shared/style-packs/pack.ts'

export const ELEMENT_ICONS: Readonly<Record<ElementType, string>> = {
  circle: 'tabler-circle',
  square: 'tabler-square',
  pentagon: 'tabler-pentagon',
  star: 'tabler-star',
  'triangle-acute': 'tabler-triangle',
  'triangle-obtuse': 'tabler-triangle-inverted',
  'icon-badge': 'tabler-badge',
  'icon-badge-text': 'tabler-badges',
  'icon-text': 'tabler-tag',
  text: 'tabler-typography',
  image: 'tabler-photo',
}
