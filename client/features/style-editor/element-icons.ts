import type { ElementType } from '../../../shared/style-packs/pack.ts'
import { ELEMENT_TYPE_ICONS } from '../../domain/style-packs/pack-display.ts'

/** Both kinds of badges are in the same list here, so the second one gets another icon. */
export const ELEMENT_ICONS: Readonly<Record<ElementType, string>> = {
  ...ELEMENT_TYPE_ICONS,
  'icon-badge-text': 'tabler-badges',
}
