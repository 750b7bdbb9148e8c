import type { StylePack } from '../../../shared/style-packs/pack.ts'

/** The pictures in a template: among its elements and around the camera. */
export function pictureIdsOf({ elements, facecam: { border } }: Pick<StylePack, 'elements' | 'facecam'>): string[] {
  const ids = elements.flatMap((element) => (element.type === 'image' ? [element.assetId] : []))
  return border?.kind === 'image' ? [...ids, border.assetId] : ids
}
