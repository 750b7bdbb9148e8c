/*
 * Changes one tag on one or more clips, first at the service and then in the loaded list, without
 * reading the list again. `toggle` and `tagSelected` both lead to `tag`, whose result tells
 * whether the change succeeded.
 */
import { readonly, ref } from 'vue'
import { useI18n } from 'vue-i18n'
import type { NumberedList } from '../../../core/service/numbered-list.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { CLIP_TAGS, type ClipTag } from '../../../../shared/clip-tags.ts'
import type { PublishedClip } from '../api/clips-api.ts'
import { useManagementApi } from '../api/management-api.ts'
import { useStaffActions } from '../frame/staff-actions.ts'

/** Adds tags to clips, or removes them. Changed clips stay in the list even if they don't fit the filter any more. */
export function useClipTagging(list: NumberedList<PublishedClip>) {
  const { t } = useI18n()
  // `count` selects the plural form; texts that have none leave it out.
  const word = (key: string, values = {}, count = 0) => t(`pages.mgmt.clipFinder.${key}`, values, count)
  const toast = useKestovaToast()
  const { updateClipTags } = useManagementApi()
  const { run } = useStaffActions(list.load)
  const isTagging = ref(false)

  async function tag(postIds: readonly string[], changed: ClipTag, mode: 'ADD' | 'REMOVE') {
    // With nothing selected, no request is sent and no toast appears.
    if (postIds.length === 0) return false
    isTagging.value = true
    const isDone = await run(
      'tags',
      async () => {
        const count = await updateClipTags(postIds, [changed], mode)
        // Goes through `CLIP_TAGS`, so the tags keep that order and none appears twice. For the
        // changed tag only the mode counts, for the others what the clip has: if the order is a,
        // b, c, adding a to a clip with c gives a, c.
        const tagsOf = ({ clipTags }: PublishedClip) =>
          CLIP_TAGS.filter((each) => (each === changed ? mode === 'ADD' : clipTags.includes(each)))
        // Clips that weren't changed stay the same objects. An id that isn't in the loaded list
        // has no effect here.
        list.items = list.items.map((clip) =>
          postIds.includes(clip.postId) ? { ...clip, clipTags: tagsOf(clip) } : clip,
        )
        toast.showSuccess(word(`tagApplied.${mode}`, { count, tag: word(`tags.${changed}`) }, count))
      },
      word('tagFailed'),
    )
    isTagging.value = false
    return isDone
  }

  return {
    isTagging: readonly(isTagging),
    // The direction follows from the tags of the clip that is passed in, so it has to be the
    // current one from the list.
    toggle: ({ postId, clipTags }: PublishedClip, changed: ClipTag) =>
      tag([postId], changed, clipTags.includes(changed) ? 'REMOVE' : 'ADD'),
    async tagSelected(changed: ClipTag, mode: 'ADD' | 'REMOVE') {
      // The copy fixes the ids, which are needed again after the request, when the selection may
      // be another. It is emptied only on success, so a failed change can be repeated with the
      // same clips.
      if (await tag([...list.selected], changed, mode)) list.selected = []
    },
  }
}
