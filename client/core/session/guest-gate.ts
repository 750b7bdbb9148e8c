import { computed, readonly, ref } from 'vue'
import { captureEvent } from '../analytics/analytics.ts'
import { useAuthenticationStore } from './auth-store.ts'
import {
  clearGuestIntent,
  forgetIntendedRoute,
  rememberGuestIntent,
  type GuestFeature,
  type GuestIntent,
} from './sign-in-routes.ts'

const isOpen = ref(false)
const feature = ref<GuestFeature>('account')

/** What to come back to after the sign-in: the current page, unless a route is named. */
export type GateOptions = Partial<GuestIntent>

/** Asks for an account where something needs one, and remembers what the guest was about to do. */
export function useGuestGate() {
  const store = useAuthenticationStore()
  const can = computed(() => !store.isGuest)

  function open(wanted: GuestFeature, options: GateOptions) {
    const route = options.route ?? store.router.currentRoute.value.fullPath
    if (route) rememberGuestIntent({ ...options, route })
    if (store.isGuest) captureEvent('guest_gate_shown', { feature: wanted })
    feature.value = wanted
    isOpen.value = true
    return false
  }

  const close = () => {
    isOpen.value = false
  }

  return {
    can,
    isOpen: readonly(isOpen),
    feature: readonly(feature),
    /** True when nothing stands in the way; a signed-out visitor in a browser is no guest. */
    requireAccount: (wanted: GuestFeature, options: GateOptions = {}) => can.value || open(wanted, options),
    requireSignIn: (wanted: GuestFeature, options: GateOptions = {}) => store.isAuthenticated || open(wanted, options),
    close,
    /** Closes it for good: a later sign-in no longer comes back here. */
    dismiss() {
      close()
      clearGuestIntent()
      forgetIntendedRoute()
    },
  }
}
