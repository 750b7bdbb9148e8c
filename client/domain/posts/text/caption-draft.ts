import { computed, ref, watch, type Ref } from 'vue'
import type { Post } from '../post.ts'
import { type CaptionDraft, postMemory } from '../post-memory.ts'

/** The new text for a caption while it is being edited. It begins with the old one. */
export function captionDraftOf({ postId, caption }: Post): CaptionDraft {
  const memory = postMemory(postId)
  memory.caption ??= { text: caption ?? '', before: caption ?? '', isSaving: false, takesFocus: true }
  return memory.caption
}

/** Closes the editor, wherever it is open. */
export const endCaptionDraft = ({ postId }: Post) => (postMemory(postId).caption = undefined)

/**
 * Whether a card shows the editor of its caption. One that was scrolled away comes back with it; on narrow screens, where
 * the editor is a sheet, it waits until the player opens it again.
 */
export function useCaptionEditing(post: () => Post, isNarrow: Readonly<Ref<boolean>>) {
  const draft = computed(() => postMemory(post().postId).caption)
  const isOpen = ref(draft.value !== undefined && !isNarrow.value)
  watch(draft, (current) => current || (isOpen.value = false))

  return computed({
    get: () => isOpen.value,
    set(isEditing) {
      isOpen.value = isEditing
      if (isEditing) captionDraftOf(post()).takesFocus = true
      else if (draft.value?.text === (post().caption ?? '')) endCaptionDraft(post())
    },
  })
}
