/*
 * Turns the session, feature flags, age and management access into reactive values, and decides
 * from them and the route which entry is lit and what a press does. The access object has the
 * fields that railItems and capsuleTabs read to choose entries. Each call creates its own
 * notificationsOpen, while settingsSheetOpen is imported, so every caller sees the same sheet.
 */
import { computed, ref } from 'vue'
import { useRoute } from 'vue-router'
import { settingsSheetOpen } from '../../core/navigation/settings-sheet.ts'
import { useFeatureFlagStore } from '../../core/service/feature-flags.ts'
import { useIsMinor } from '../../core/session/age.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useSignInPrompt } from '../../core/session/sign-in-prompt.ts'
import { useContentCreateStore, useCreatePost } from '../../domain/posts/content-create.ts'
import { profilePath } from '../../domain/people/person.ts'
import { isOwnProfile, isSectionActive, type NavigationKey } from './navigation-items.ts'
import { useHasManagementAccess } from './use-has-management-access.ts'

/** What rail and capsule share: who may go where, where the player is, and what a press does. */
export function useNavigation() {
  const route = useRoute()
  const session = useAuthenticationStore()
  const flags = useFeatureFlagStore()
  const create = useContentCreateStore()
  const createPost = useCreatePost()
  const isMinor = useIsMinor()
  const management = useHasManagementAccess()
  const { signIn } = useSignInPrompt()
  const notificationsOpen = ref(false)

  const player = computed(() => (session.isAuthenticated ? session.currentUser : undefined))
  const access = computed(() => ({
    isSignedIn: session.isAuthenticated,
    isMinor: isMinor.value,
    activities: flags.activities,
    pathlume: flags.pathlume,
    management: management.value,
  }))

  function isActive(key: NavigationKey): boolean {
    // The open sheet outranks the route and the other panels: on /feed with the sheet open,
    // settings is active and feed is not.
    if (settingsSheetOpen.value) return key === 'settings'
    if (key === 'notifications') return notificationsOpen.value
    if (key === 'post') return create.visible || create.isPosting
    // Signed out, player is undefined, and without a display name isOwnProfile answers false.
    if (key === 'profile') return isOwnProfile(route.path, player.value?.displayName)
    return isSectionActive(key, route.path)
  }

  function press(key: NavigationKey) {
    // Runs for every key, so pressing any other entry closes an open sheet, and a second press on
    // settings closes it too.
    settingsSheetOpen.value = key === 'settings' && !settingsSheetOpen.value
    if (key === 'notifications') notificationsOpen.value = !notificationsOpen.value
    if (key === 'post') createPost()
  }

  return {
    access,
    player,
    profileRoute: computed(() => player.value?.displayName && profilePath(player.value.displayName)),
    notificationsOpen,
    isActive,
    press,
    // Passes the full route, query and hash included, as it is at the moment of the press.
    signIn: () => signIn({ source: 'nav', intendedRoute: route.fullPath }),
  }
}
