import type { ElementType } from '../../../shared/style-packs/pack.ts'
import { ELEMENT_TYPE_ICONS } from '../../domain/style-packs/pack-display.ts'

/** The two kinds of badge stand side by side here. */
export const ELEMENT_ICONS: Readonly<Record<ElementType, string>> = {
  ...ELEMENT_TYPE_ICONS,
  'icon-badge-text': 'tabler-badges',
}
