import { watch } from 'vue'
import type { PushDevice } from '../../../shared/service/notifications.ts'
import { getPhone } from '../../core/build.ts'
import type { PhonePush, PhonePushMessage, PhoneRuntime } from '../../core/phone/runtime.ts'
import { ask } from '../../core/service/ask.ts'
import { failureText, watchPlayer } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { onBeforeLogout, onSessionEnd } from '../../core/session/teardown.ts'
import type { AppContext } from '../../core/start.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

type Platform = PushDevice['platform']

const DENIED = 'Notifications are disabled. Enable in your device Settings to receive Kestova alerts.'
const DENIED_READ_MS = 6000
const platforms: Readonly<Record<string, Platform>> = { iOS: 'IOS', Android: 'ANDROID' }

/** Push messages of the phone app: registers the phone for them, and handles those that arrive. */
export default function firebasePush({ router }: AppContext) {
  const phone = getPhone()
  phone?.onReady(() => {
    const { push } = phone
    const platform = platforms[phone.platform]
    if (!push) return console.warn('firebase-push: the push plugin is missing at the ready event')
    if (!platform) return console.warn('firebase-push: no push messages on', phone.platform)
    try {
      push.onForegroundMessage(showMessage)
      push.onBackgroundTap((message) => openMessage(message, phone, router))
      keepRegistered(push, platform)
    } catch (error) {
      console.error('firebase-push: could not start', failureText(error))
    }
  })
}

function showMessage({ title = '', body = '' }: PhonePushMessage) {
  const text = [title, body].filter(Boolean).join(' — ')
  if (text) useKestovaToast().showInfo(text)
}

/** Opens what a tapped message is about. Only accepts pages of the client, and links of the phone app. */
async function openMessage({ data = {} }: PhonePushMessage, phone: PhoneRuntime, router: AppContext['router']) {
  const link = data['deeplink']
  if (!link) return
  if (link.startsWith('/') && !link.startsWith('//')) {
    await router.isReady()
    await router.push(link)
  } else if (link.startsWith(phone.scheme)) phone.openLink?.(link)
  else console.warn('firebase-push: ignored a link of another kind:', link)
}

const logFailure = (registration: Promise<void>) =>
  registration.catch((error: unknown) => console.error('firebase-push: could not register', failureText(error)))

/** Registers the phone with the service whenever somebody signs in, and until they sign out. */
function keepRegistered(push: PhonePush, platform: Platform) {
  const session = useAuthenticationStore()
  /** The token that the service has for the signed-in player. */
  let registered: string | undefined
  /** The player has refused push messages, and isn't asked again until the next sign-in. */
  let isDenied = false

  async function send(token: string) {
    if (!session.isAuthenticated || token === registered) return
    const isSamePlayer = watchPlayer()
    await ask('POST /api/notifications/devices', { body: { token, platform } })
    if (isSamePlayer()) registered = token
  }

  async function register() {
    if (!session.isAuthenticated || registered || isDenied) return
    if (await push.requestPermission()) return send(await push.getToken())
    isDenied = true
    useKestovaToast().showWarning(DENIED, DENIED_READ_MS)
  }

  push.onTokenRefresh((token) => void logFailure(send(token)))
  watch(
    () => session.token,
    () => void logFailure(register()),
    { immediate: true },
  )
  onBeforeLogout('push registration', async () => {
    if (registered) await ask('POST /api/notifications/devices/unregister', { body: { token: registered } })
  })
  onSessionEnd('push registration', () => {
    registered = undefined
    isDenied = false
  })
}
