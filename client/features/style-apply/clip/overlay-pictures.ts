import { computedAsync } from '@vueuse/core'
import { computed } from 'vue'
import type { StylePlan } from '../../../../shared/bridge/overlays.ts'
import { loadCaptionFontFaces } from '../../../domain/captions/caption-font-faces.ts'
import { resolveStyleAssets } from '../../../domain/style-packs/style-assets.ts'

/** The addresses of the pictures that these plans draw. */
export function useOverlayPictures(plans: () => Iterable<StylePlan>) {
  // The page may have loaded its fonts before the player signed in, or without a font that was uploaded since.
  void loadCaptionFontFaces(undefined, { refresh: true })
  const ids = computed(() => {
    const elements = [...plans()].flatMap(({ overlays }) => overlays.flatMap((each) => each.elements))
    return [...new Set(elements.flatMap((each) => (each.type === 'image' ? each.assetId : [])))].join()
  })
  return computedAsync<Readonly<Record<string, string>>>(
    () => resolveStyleAssets(ids.value ? ids.value.split(',') : []).catch(() => ({})),
    {},
  )
}
