import type { LocationQuery, RouteMeta } from 'vue-router'

const INTENDED_ROUTE = 'intended_route'
const GUEST_INTENT = 'kestova_guest_intent'
const GUEST_RESUME = 'kestova_guest_resume'

/** What a guest was about to do when an account was asked for. */
export interface GuestIntent {
  route: string
  /** Names the act itself, so that its screen can carry it out after the sign-in. */
  action?: string
  [detail: string]: unknown
}

/** Features that need an account. Each has texts of its own, in a group named like its value here. */
export const guestFeatures = {
  post: 'post',
  cloud: 'cloud',
  share_clip: 'shareClip',
  react: 'react',
  comment: 'comment',
  repost: 'repost',
  follow: 'follow',
  connect: 'connect',
  save_playlist: 'savePlaylist',
  style_packs: 'stylePacks',
  render: 'render',
  fonts: 'fonts',
  account: 'account',
  community_write: 'communityWrite',
} as const
export type GuestFeature = keyof typeof guestFeatures

export const isGuestFeature = (text: string): text is GuestFeature => Object.hasOwn(guestFeatures, text)

/** With `native` set nothing is public: there, guests have rules of their own. */
export const isPublicPage = ({ access }: RouteMeta, native: boolean) =>
  !native && (access === 'visitors' || access === 'anyone')

/** The feature for which a guest needs an account on this page, or nothing where guests are welcome. */
export const guestGateReason = ({ access, guestFeature = 'account' }: RouteMeta): GuestFeature | undefined =>
  access === 'guests' || access === 'anyone' ? undefined : guestFeature

/** The landing page is for visitors; whoever asks for it by `landing` sees it all the same, in a browser. */
export const homeRedirect = (signedIn: boolean, native: boolean, query: LocationQuery) =>
  native || (signedIn && !query['landing']) ? { name: 'feed', query } : undefined

export function profileDoneRoute(
  intended: string | null | undefined,
  fallback: string | undefined,
  displayName: string | undefined,
  override?: string,
): string | undefined {
  if (override) return override
  if (intended === '/creators' || intended?.startsWith('/creators?')) return intended
  if (fallback) return fallback
  if (intended && intended !== '/create-profile') return intended
  return displayName ? `/profile/${encodeURIComponent(displayName)}` : undefined
}

export const rememberIntendedRoute = (route: string) => sessionStorage.setItem(INTENDED_ROUTE, route)
export const forgetIntendedRoute = () => sessionStorage.removeItem(INTENDED_ROUTE)

/** Where the visitor wanted to go before the sign-in, once. */
export function takeIntendedRoute(): string | null {
  const intended = sessionStorage.getItem(INTENDED_ROUTE)
  forgetIntendedRoute()
  return intended
}

function readIntent(key: string): GuestIntent | undefined {
  try {
    const intent: unknown = JSON.parse(sessionStorage.getItem(key) ?? 'null')
    return typeof (intent as GuestIntent | null)?.route === 'string' ? (intent as GuestIntent) : undefined
  } catch {
    return undefined
  }
}

export function rememberGuestIntent(intent: GuestIntent) {
  sessionStorage.setItem(GUEST_INTENT, JSON.stringify(intent))
  sessionStorage.removeItem(GUEST_RESUME)
}

export const hasGuestIntent = () => readIntent(GUEST_INTENT) !== undefined
export const clearGuestIntent = () => sessionStorage.removeItem(GUEST_INTENT)

/** Where the guest was, once; an act that waits there stays for `takeGuestResume`. */
export function takeGuestIntentRoute(): string | undefined {
  const intent = readIntent(GUEST_INTENT)
  clearGuestIntent()
  if (intent?.action) sessionStorage.setItem(GUEST_RESUME, JSON.stringify(intent))
  return intent?.route
}

/** Hands out the act that a sign-in interrupted, once, to the screen that knows how to do it. */
export function takeGuestResume(action: string, path?: string): GuestIntent | undefined {
  const intent = readIntent(GUEST_RESUME)
  if (intent?.action !== action) return undefined
  if (path !== undefined && intent.route.split(/[?#]/)[0] !== path) return undefined
  sessionStorage.removeItem(GUEST_RESUME)
  return intent
}

interface ProfileState {
  requiresUserCreation: boolean
  requiresOnboardingCompletion: boolean
  hasProfileCheckFailed: boolean
}

export const mustCreateProfile = (store: ProfileState) =>
  (store.requiresUserCreation || store.requiresOnboardingCompletion) && !store.hasProfileCheckFailed

export function postSignInRoute(store: ProfileState): string {
  if (mustCreateProfile(store)) return '/create-profile'
  const intended = takeIntendedRoute()
  return takeGuestIntentRoute() ?? intended ?? '/feed'
}
