/*
 * Reacts to the authentication store in three ways: a session that still lacks a profile is held
 * on its creation page, the start of a guest session rebuilds the current view, and a pending
 * redirect is followed once.
 */
import { ref, watch, watchEffect, type Ref } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import { isNative } from '../build.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { guestGateReason, mustCreateProfile } from '../session/sign-in-routes.ts'
import { useOtherTabs } from './other-tabs.ts'

/**
 * Keeps the page right while the session changes. The key answered belongs to the router view: a new one builds the
 * page afresh.
 */
export function useSessionNavigation(): Ref<number> {
  const store = useAuthenticationStore()
  const route = useRoute()
  const router = useRouter()
  const viewKey = ref(0)
  if (!isNative()) useOtherTabs()
  const replace = (target: Parameters<typeof router.replace>[0]) => router.replace(target).catch(() => {})

  watchEffect(() => {
    if (!store.isAuthenticated || !mustCreateProfile(store)) return
    // The effect also tracks the route, so going elsewhere without a profile leads straight back
    // here.
    if (route.name && route.name !== 'create-profile') void replace({ name: 'create-profile' })
  })

  watch(
    () => store.isGuest,
    (isGuest) => {
      if (!isGuest || !route.name) return
      viewKey.value++
      if (guestGateReason(route.meta)) void replace({ name: 'feed' })
    },
  )

  watch(
    () => store.pendingRedirect,
    (target) => {
      if (!target) return
      // Emptied before the navigation, so that the same target set again later counts as a change.
      store.pendingRedirect = null
      void replace(target)
    },
    { immediate: true },
  )
  return viewKey
}
