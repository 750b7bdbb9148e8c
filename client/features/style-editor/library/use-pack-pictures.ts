/*
 * Finds addresses for the pictures that the draft uses. Those from the player's own library take
 * precedence; ids that it lacks are looked up with `resolveStyleAssets`, and what that doesn't
 * find is recorded as missing. The lookup waits until the own library has loaded or failed, so
 * that own pictures aren't requested needlessly.
 */
import { computed, reactive, shallowRef, watch } from 'vue'
import type { StylePack } from '../../../../shared/style-packs/pack.ts'
import { failureText } from '../../../core/service/http.ts'
import { pictureIdsOf } from '../../../domain/style-packs/picture-ids.ts'
import { resolveStyleAssets } from '../../../domain/style-packs/style-assets.ts'
import type { StyleImages } from './use-style-images.ts'

/** The pictures of the open template. A template copied from another player also uses that player's pictures. */
export function usePackPictures(draft: () => StylePack, own: StyleImages) {
  const usedIds = computed(() => new Set(pictureIdsOf(draft())))
  const others = shallowRef<Readonly<Record<string, string>>>({})
  const missing = shallowRef<ReadonlySet<string>>(new Set())
  const urls = computed<Readonly<Record<string, string>>>(() => ({
    ...others.value,
    ...Object.fromEntries(own.assets.map(({ id, url }) => [id, url])),
  }))

  const isOwnKnown = () => own.status === 'ready' || own.status === 'failed'
  // The source is a joined string instead of an array, so edits that leave the unknown ids
  // unchanged don't cause another request.
  watch(
    () => (isOwnKnown() ? [...usedIds.value].filter((id) => !(id in urls.value)).join() : ''),
    async (joined) => {
      const ids = joined ? joined.split(',') : []
      try {
        const found = await resolveStyleAssets(ids)
        others.value = { ...others.value, ...found }
        missing.value = new Set([...missing.value, ...ids.filter((id) => !(id in found))])
      } catch (error) {
        console.warn('[stylepacks] could not find the pictures of a template', failureText(error))
      }
    },
    { immediate: true },
  )

  return reactive({ usedIds, urls, isMissing: (id: string) => missing.value.has(id) && !(id in urls.value) })
}
