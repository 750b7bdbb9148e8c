import { START_LOCATION, type NavigationGuard, type RouteLocationNormalized } from 'vue-router'
import { isNative } from '../build.ts'
import { useConfig } from '../config.ts'
import { useFeatureFlagStore } from '../service/feature-flags.ts'
import { failureText } from '../service/http.ts'
import { isMinor } from '../session/age.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { useGuestGate } from '../session/guest-gate.ts'
import {
  clearGuestIntent,
  guestGateReason,
  homeRedirect,
  isPublicPage,
  mustCreateProfile,
  rememberIntendedRoute,
} from '../session/sign-in-routes.ts'
import { useExternalLinks } from './external-links.ts'

type Verdict = Exclude<Awaited<ReturnType<NavigationGuard>>, void>
const FEED = { name: 'feed' }

/** Pages that the user may not see, whoever asks for them. */
async function checkPage(to: RouteLocationNormalized, isFirst: boolean): Promise<Verdict | undefined> {
  const store = useAuthenticationStore()
  const flags = useFeatureFlagStore()
  const loadingFlags = flags.load()
  const { dormantFeature, blockedForMinors, webOnly } = to.meta

  if (dormantFeature) {
    await loadingFlags
    // The query stays: old addresses of the legal texts lead through here.
    if (!flags.isEnabled(dormantFeature)) return { path: '/', query: to.query }
  }
  if (blockedForMinors && isMinor(store.currentUser?.birthDate)) return FEED
  if (webOnly && isNative()) {
    useExternalLinks().openSystemBrowser(`${useConfig().siteUrl}${to.fullPath}`)
    return isFirst ? FEED : false
  }
  return undefined
}

/** Pages that belong to signing in, and the ones that need no account. */
function checkEntrance(to: RouteLocationNormalized): Verdict | undefined {
  const store = useAuthenticationStore()
  switch (to.name) {
    case 'home':
      return homeRedirect(store.isAuthenticated, isNative(), to.query) ?? true
    case 'create-profile':
      return store.isAuthenticated && (store.requiresUserCreation || store.requiresOnboardingCompletion) ? true : FEED
    case 'authorize':
      return true
    case 'login':
      return store.isAuthenticated || store.isGuest ? FEED : true
    default:
      return isPublicPage(to.meta, isNative()) ? true : undefined
  }
}

async function checkAccount(to: RouteLocationNormalized, isFirst: boolean): Promise<Verdict> {
  const store = useAuthenticationStore()
  if (store.isGuest) {
    const feature = guestGateReason(to.meta)
    if (!feature) return true
    useGuestGate().requireAccount(feature, { route: to.fullPath })
    return isFirst ? FEED : false
  }
  if (!store.isAuthenticated) {
    rememberIntendedRoute(to.fullPath)
    if (isNative()) return { name: 'login' }
    await store.loginWithOAuth()
    // A browser that could not leave for the provider tells why on the sign-in page.
    return store.oauthError ? { name: 'login' } : false
  }
  return mustCreateProfile(store) ? { name: 'create-profile', query: to.query } : true
}

/** Decides before every navigation whether the page may be shown, and where else to go. */
export const navigationGuard: NavigationGuard = async (to, from) => {
  const isFirst = from === START_LOCATION
  if (isFirst && !isNative() && to.name !== 'authorize' && to.name !== 'create-profile') clearGuestIntent()
  try {
    await useAuthenticationStore().initializeAuth()
  } catch (error) {
    console.error('Auth init failed in router guard:', failureText(error))
  }
  return (await checkPage(to, isFirst)) ?? checkEntrance(to) ?? checkAccount(to, isFirst)
}
