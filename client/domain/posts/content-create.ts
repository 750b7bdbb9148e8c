/*
 * Holds which of the creating dialogs are open, so that distant parts of the screen can open them
 * through one shared store. A screen that can offer the library registers a function for it, which
 * the store calls on request. `useCreatePost` puts the guest gate before the chooser.
 */
import { defineStore } from 'pinia'
import { ref, watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useGuestGate } from '../../core/session/guest-gate.ts'

type LibraryPicker = () => unknown

/** The chooser of what to create, and the editors that it opens. */
export const useContentCreateStore = defineStore('content-create', () => {
  const visible = ref(false)
  /** The post flow is open. */
  const isPosting = ref(false)
  const playlistEditorVisible = ref(false)
  const reviewEditorVisible = ref(false)
  // Not part of the returned state, so nothing can watch it; whether a picker exists is learned by
  // calling `pickFromLibrary`.
  let picker: LibraryPicker | undefined

  function closeEditors() {
    playlistEditorVisible.value = false
    reviewEditorVisible.value = false
  }

  const session = useAuthenticationStore()
  // Runs on a change of the session, not at the start. A sign-out closes both editors but leaves
  // `visible` and `isPosting` as they are.
  watch(
    () => session.isAuthenticated,
    (isSignedIn) => isSignedIn || closeEditors(),
  )

  return {
    visible,
    isPosting,
    playlistEditorVisible,
    reviewEditorVisible,
    open() {
      visible.value = true
    },
    // The chooser gives way to the editor, so the two don't stand open together.
    openNewPlaylist() {
      visible.value = false
      playlistEditorVisible.value = true
    },
    openNewReview() {
      visible.value = false
      reviewEditorVisible.value = true
    },
    closeEditors,
    // There is room for one picker: a later one replaces the earlier, and `undefined` withdraws
    // it.
    registerLibraryPicker(next: LibraryPicker | undefined) {
      picker = next
    },
    /** False when no screen offers the library just now. */
    pickFromLibrary(): boolean {
      // What the picker returns is ignored, and a promise from it isn't awaited.
      picker?.()
      return picker !== undefined
    },
  }
})

export const useContentSectionStore = defineStore('content-section', () => ({
  section: ref<'media' | 'playlists' | 'reviews'>('media'),
}))

/**
 * Call it during setup, and the function it returns on each press. If the gate answers false, the
 * chooser stays shut.
 */
export function useCreatePost() {
  const gate = useGuestGate()
  const create = useContentCreateStore()
  return () => {
    if (gate.requireSignIn('post', { action: 'create_post' })) create.open()
  }
}
