import { useEventListener } from '@vueuse/core'
import { computed, onScopeDispose, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { rememberIntendedRoute } from '../../../core/session/sign-in-routes.ts'
import { keepQuietAbout } from '../../../domain/notifications/index.ts'
import { useSwipeRecommendationStore } from '../../../domain/pathlume/swipe-store.ts'

export function useSwipePage() {
  const session = useAuthenticationStore()
  const store = useSwipeRecommendationStore()
  const userId = computed(() => session.currentUser?.userId)

  /** What the page shows. There is only one state at a time. */
  const state = computed(() => {
    const isEmpty = store.items.length === 0
    if (!userId.value || store.unauthorized) return 'signed-out'
    // Stays while the cards for the next day are being loaded.
    if (store.isQuotaExhausted) return 'day-over'
    if (!isEmpty) return 'deck'
    if (store.isFetching || store.loadStatus === 'idle') return 'building'
    if (store.loadStatus === 'error') return 'error'
    return store.poolStatus === 'PENDING_SIGNALS' ? 'pending-signals' : 'no-inventory'
  })

  watch(
    userId,
    (player) => {
      if (!player) return
      void store.init(player)
      void store.loadPersonality()
    },
    { immediate: true },
  )
  useEventListener(document, ['visibilitychange', 'resume'], () => {
    if (!document.hidden) store.nudgePoll()
  })
  // The page shows the new games itself, so it needs no notification.
  onScopeDispose(keepQuietAbout(({ type }) => type === 'SWIPE_POOL_READY'))

  return { store, userId, state, ...useFriendWish(() => userId.value !== undefined) }
}

/** `?coop=1` opens the list of friends. Players who aren't signed in get it after the sign-in. */
function useFriendWish(isSignedIn: () => boolean) {
  const [route, router] = [useRoute(), useRouter()]
  const isPickingFriend = ref(false)

  watch(
    [() => route.query['coop'], isSignedIn] as const,
    ([wish, signedIn]) => {
      if (!wish) return
      if (!signedIn) return rememberIntendedRoute(route.fullPath)
      isPickingFriend.value = true
      const { coop: _done, ...query } = route.query
      void router.replace({ path: route.path, query, hash: route.hash })
    },
    { immediate: true },
  )
  return { isPickingFriend }
}
