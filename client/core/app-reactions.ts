/*
 * Ties app-wide state to its visible or remote effects through Vue watchers: the session to the
 * router, the locale to the account, desktop events to toasts, and settings to the root element's
 * class. Each function sets up its own watcher or listener and shares no variables with the
 * others; what they have in common are the stores, the router and the desktop bridge. They belong
 * in a component's setup, since they use injected services and clean up with its scope. Outside
 * the desktop build, those that need the bridge do nothing.
 */
import { nextTick, onScopeDispose, ref, watch, watchEffect, type Ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { START_LOCATION, useRoute, useRouter } from 'vue-router'
import { getAppI18n } from '../i18n/index.ts'
import { toastBus } from '../widgets/toast/index.ts'
import { useAccessibilityStore } from './screen/accessibility.ts'
import { getBridge, isDesktop } from './build.ts'
import { useContentCreateStore } from './content/content-create.ts'
import { fadeInElement } from './screen/motion.ts'
import { useAuthenticationStore } from './session/auth-store.ts'
import { guestGateReason, mustCreateProfile } from './session/sign-in-routes.ts'
import { useUsersApi } from './session/users-api.ts'

const CAPTURE_BLOCKED_READ_MS = 12_000

/**
 * Keeps the page right while the session changes. The key answered belongs to the router view: a new one builds the
 * page afresh.
 */
export function useSessionNavigation(): Ref<number> {
  const store = useAuthenticationStore()
  const route = useRoute()
  const router = useRouter()
  const viewKey = ref(0)
  // A refused or failed navigation is dropped here, so the callers can ignore the promise.
  const replace = (target: Parameters<typeof router.replace>[0]) => router.replace(target).catch(() => {})

  watchEffect(() => {
    if (!store.isAuthenticated || !mustCreateProfile(store)) return
    // Before the first navigation the route has no name. The effect reads the name, so it runs
    // again when one is there, and again whenever a player without a profile goes to another page.
    if (route.name && route.name !== 'create-profile') void replace({ name: 'create-profile' })
  })

  watch(
    () => store.isGuest,
    (isGuest) => {
      if (!isGuest || !route.name) return
      // The key changes even if the guest may stay, since the page could still show what it loaded
      // for the account. Going from 0 to 1 makes the view build it anew; only a page closed to
      // guests is also left for the feed.
      viewKey.value++
      if (guestGateReason(route.name, route.params)) void replace({ name: 'feed' })
    },
  )

  watch(
    () => store.pendingRedirect,
    (target) => {
      if (!target) return
      // Emptied before the navigation, so that the same target set again later counts as a change.
      // The watcher's extra run for null ends at the check above.
      store.pendingRedirect = null
      void replace(target)
    },
    { immediate: true },
  )

  watch(
    () => store.isAuthenticated,
    (isSignedIn) => isSignedIn || useContentCreateStore().closeEditors(),
  )
  return viewKey
}

/** The service writes to players in the language that they read here. */
export function useStoredLocale() {
  const store = useAuthenticationStore()
  const { locale } = getAppI18n().global
  const sending = new Set<string>()

  watchEffect(async () => {
    // All that the effect has to follow is read before the first await, because Vue tracks nothing
    // that is read after it.
    const user = store.currentUser
    const wanted = locale.value
    if (!store.isAuthenticated || !user || user.locale === wanted) return
    // Holds one request per player and language. While "7 de" is under way, another run for "7 de"
    // stops here, but a switch to "en" makes the pair "7 en" and is sent.
    const pair = `${user.userId} ${wanted}`
    if (sending.has(pair)) return
    sending.add(pair)
    try {
      await useUsersApi().updateUserLocale(wanted)
      // Another player may have signed in during the request, and the answer must not change that
      // one's locale. Noting it here makes the next run find both equal and stop.
      if (store.currentUser?.userId === user.userId) store.currentUser.locale = wanted
    } catch {
      // The next start tries again.
    } finally {
      sending.delete(pair)
    }
  })
}

/** Clips that friends shared come to this machine, where the player wants that. */
export function useSharedClipDownloads() {
  const store = useAuthenticationStore()
  watch(
    () => store.currentUser?.userId,
    (userId) => {
      if (!userId) return
      // A missing setting counts as false, and false is passed on too, so the desktop also learns
      // of a no.
      const wanted = store.currentUser?.autoDownloadSharedDesktop ?? false
      getBridge()
        ?.media.downloadSharedClips(wanted)
        .catch(() => {})
    },
    { immediate: true },
  )
}

/** Says which game runs with more rights than Kestova and so cannot be captured. */
export function useCaptureBlockedNotice() {
  const capture = getBridge()?.capture
  if (!capture) return
  const { t } = useI18n()
  // Undefined means that no notice was shown yet, null that one was shown without a game's name.
  // Without this difference, a first answer with no name would be taken for a repeated one.
  let shownFor: string | null | undefined

  function show(game: string | null) {
    shownFor = game
    void toastBus.add.trigger({
      severity: 'warn',
      summary: t('desktop.captureBlocked.title'),
      detail: game ? t('desktop.captureBlocked.bodyNamed', { game }) : t('desktop.captureBlocked.body'),
      life: CAPTURE_BLOCKED_READ_MS,
    })
  }

  // Listening starts before the present state is asked for, so a block that begins in between
  // isn't missed. If the event and the answer both name the same game, `shownFor` keeps the second
  // toast away.
  onScopeDispose(capture.onElevationBlocked(({ blocked, game }) => blocked && show(game)))
  capture.getElevationBlocked().then(
    ({ blocked, game }) => blocked && shownFor !== game && show(game),
    () => {},
  )
}

export function useMotionClass() {
  const accessibility = useAccessibilityStore()
  watchEffect(() => {
    document.documentElement.classList.toggle('motion-off', isDesktop() && !accessibility.animations)
  })
}

/** Lets each new page come up softly; a changed query is no new page. */
export function fadeInOnRouteChange(page: Ref<HTMLElement | null>) {
  const stop = useRouter().afterEach(async (to, from, failure) => {
    // Compares the innermost route records. Another query or parameter keeps the same record and
    // so doesn't fade, nor does the first page or a navigation that failed.
    if (failure || from === START_LOCATION || to.matched.at(-1) === from.matched.at(-1)) return
    // Vue has put the new page into the document only after this tick.
    await nextTick()
    if (page.value) fadeInElement(page.value)
  })
  // The router outlives the component, so the hook must be removed with its scope.
  onScopeDispose(stop)
}
