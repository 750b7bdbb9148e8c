import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import type { Profile } from '../../domain/profiles/profile.ts'

/** The profile that is open, and whether its owner is viewing or editing it. */
export const useProfileViewStore = defineStore('profile-view', () => {
  const session = useAuthenticationStore()
  const viewedUser = shallowRef<Profile>()
  const editMode = ref(false)
  const previewAsVisitor = ref(false)
  const isOwnProfile = computed(
    () => session.isAuthenticated && viewedUser.value?.userId === session.currentUser?.userId,
  )

  function syncViewedUser(user: Profile) {
    if (isOwnProfile.value) viewedUser.value = user
  }
  // The player's own record may have changed elsewhere, for example when an account was unlinked in another window.
  watch(
    () => session.currentUser,
    (user) => user && syncViewedUser(user as Profile),
    { flush: 'sync' },
  )

  return {
    viewedUser,
    editMode,
    previewAsVisitor,
    isOwnProfile,
    isOwnerView: computed(() => isOwnProfile.value && !previewAsVisitor.value),
    /** Shows another profile, without the state of the last one. */
    setViewedUser(user: Profile | undefined) {
      viewedUser.value = user
      editMode.value = false
      previewAsVisitor.value = false
    },
    setEditMode(isOn: boolean) {
      editMode.value = isOn
    },
    setPreviewAsVisitor(isOn: boolean) {
      previewAsVisitor.value = isOn
      if (isOn) editMode.value = false
    },
    /** Updates the profile that is open, and keeps the state of its editor. */
    syncViewedUser,
    /** Returns whether the owner's record is now up to date. */
    refreshViewedUser: async () => isOwnProfile.value && session.refreshCurrentUser(),
  }
})
