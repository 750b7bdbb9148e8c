import { watch } from 'vue'
import { isDesktop } from '../build.ts'
import { isFirstLaunch } from '../desktop/capture-actions.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { captureEvent, holdEvents, setAuthState } from './analytics.ts'

const tell = (isGuest: boolean) => setAuthState(isGuest ? 'guest' : 'signed_in')

/** Marks every event with whether a guest caused it. Events wait until that is known. */
export async function trackDesktopGuest(isReady: Promise<unknown>) {
  if (!isDesktop()) return
  const store = useAuthenticationStore()
  let isLoggingOut = false

  holdEvents()
  store.$onAction(({ name, after, onError }) => {
    if (name !== 'logout') return
    isLoggingOut = true
    const end = () => {
      isLoggingOut = false
    }
    after(end)
    onError(end)
  })

  await isReady
  tell(store.isGuest)
  watch(
    () => store.isGuest,
    (isGuest) => {
      tell(isGuest)
      if (isGuest) captureEvent('guest_mode_entered', { source: isLoggingOut ? 'signed_out' : 'session_ended' })
    },
    // At once, while it is still known why the session ended.
    { flush: 'sync' },
  )
  if (store.isGuest) captureEvent('guest_mode_entered', { source: (await isFirstLaunch()) ? 'first_launch' : 'launch' })
}
