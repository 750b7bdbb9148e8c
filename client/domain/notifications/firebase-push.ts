import { watch } from 'vue'
import { getPhone } from '../../core/build.ts'
import type { PhonePush } from '../../core/phone/runtime.ts'
import { failureText } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import type { AppContext } from '../../core/start.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { usePushNotificationStore, type PushPlatform } from './push-registration.ts'

const DENIED = 'Notifications are disabled. Enable in your device Settings to receive Kestova alerts.'
const DENIED_READ_MS = 6000
const platforms: Readonly<Record<string, PushPlatform>> = { iOS: 'IOS', Android: 'ANDROID' }

export default function firebasePush({ router }: AppContext) {
  const phone = getPhone()
  phone?.onReady(() => {
    const platform = platforms[phone.platform]
    if (!phone.push) return console.warn('firebase-push boot: the push plugin is missing at the ready event')
    if (!platform) return console.warn('firebase-push boot: no push messages on', phone.platform)
    try {
      joinPush(phone.push, platform, router)
    } catch (error) {
      console.error('firebase-push boot: top-level init failure', failureText(error))
    }
  })
}

function joinPush(push: PhonePush, platform: PushPlatform, router: AppContext['router']) {
  const auth = useAuthenticationStore()
  const store = usePushNotificationStore()

  push.onTokenRefresh((token) => void store.registerToken(token, platform))
  push.onForegroundMessage(store.handleForegroundMessage)
  push.onBackgroundTap(async (message) => {
    const route = store.handleBackgroundTap(message)
    if (!route) return
    await router.isReady()
    await router.push(route)
  })

  async function register() {
    if (!auth.isAuthenticated || store.lastError === 'PERMISSION_DENIED') return
    try {
      if (await push.requestPermission()) await store.registerToken(await push.getToken(), platform)
      else {
        store.lastError = 'PERMISSION_DENIED'
        useKestovaToast().showWarning(DENIED, DENIED_READ_MS)
      }
    } catch (error) {
      console.error('firebase-push boot: getToken/register failed', failureText(error))
      store.lastError = 'PERMISSION_FAILED'
    }
  }

  void register()
  watch(
    () => auth.token,
    async (token) => {
      if (!token) return
      await store.flushPendingRegistration()
      if (!store.currentToken) await register()
    },
  )
}
