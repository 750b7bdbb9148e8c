import { computed, watch } from 'vue'
import { appTranslate } from '../../i18n/index.ts'
import { captureEvent } from '../analytics/analytics.ts'
import { useKestovaToast } from '../toast/use-kestova-toast.ts'
import { useAuthenticationStore } from './auth-store.ts'
import { isGuestFeature, rememberIntendedRoute } from './sign-in-routes.ts'

export interface SignInPromptRequest {
  /** Where the user asked, for the statistics: a feature, or a place. */
  source: string
  intendedRoute?: string | undefined
  signUp?: boolean
}

let stopWatching: (() => void) | undefined

export function useSignInPrompt() {
  const store = useAuthenticationStore()

  /** Offers another try once the sign-in has failed; one that was given up stays quiet. */
  function watchOutcome(request: SignInPromptRequest) {
    stopWatching?.()
    stopWatching = watch(
      () => [store.oauthPending || store.oauthReleased, store.oauthError] as const,
      ([isUnderWay, error], [wasUnderWay]) => {
        // A new try in the browser only takes back the last one's error.
        if (isUnderWay || (!wasUnderWay && !error)) return
        stopWatching?.()
        if (!error) return
        useKestovaToast().showError(appTranslate(error), {
          label: appTranslate('labels.retry'),
          run: () => void signIn(request),
        })
      },
    )
  }

  async function signIn(request: SignInPromptRequest) {
    const { source, intendedRoute, signUp = false } = request
    if (intendedRoute) rememberIntendedRoute(intendedRoute)
    if (store.isGuest)
      captureEvent('guest_sign_in_started', { [isGuestFeature(source) ? 'feature' : 'source']: source })
    watchOutcome(request)
    await store.loginWithOAuth({ userInitiated: true, signUp })
  }

  return { pending: computed(() => store.oauthPending), signIn }
}
