import { defineStore } from 'pinia'
import { computed, ref, shallowRef, watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import type { Profile } from '../../domain/profiles/profile.ts'

/** The profile that shows, and how its owner looks at it. */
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
  // It may have been changed elsewhere, as by unlinking an account in another window.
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
    /** Another profile, as nobody has touched it yet. */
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
    /** A newer record of the same player; what is being done with it goes on. */
    syncViewedUser,
    /** Answers whether the owner's record is the newest now. */
    refreshViewedUser: async () => isOwnProfile.value && session.refreshCurrentUser(),
  }
})
