/*
 * Registers the phone's push token with the service for the signed-in player, and turns incoming
 * push messages into a toast or a route. A token that arrives before sign-in waits in the store
 * until `flushPendingRegistration` hands it to `registerToken` again, which a caller has to ask
 * for after sign-in. `currentToken` is set once the service has accepted a token, and the two
 * teardown hooks at the end of the store undo that.
 */
import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import type { PushDevice } from '../../../shared/service/notifications.ts'
import { getPhone } from '../../core/build.ts'
import type { PhonePushMessage } from '../../core/phone/runtime.ts'
import { ask } from '../../core/service/ask.ts'
import { failureText } from '../../core/service/http.ts'
import { logged } from '../../core/service/quiet.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { onBeforeLogout, onSessionEnd } from '../../core/session/teardown.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'

const LONGEST_TOKEN = 500

export type PushPlatform = PushDevice['platform']
type PushError = 'REGISTER_FAILED' | 'UNREGISTER_FAILED' | 'PERMISSION_DENIED' | 'PERMISSION_FAILED'

export async function registerDeviceToken(device: PushDevice) {
  const { length } = device.token
  // Both bounds are allowed, so 1 and 500 characters pass. The throw comes before any request, and
  // `registerToken` reports it as REGISTER_FAILED, like a refused request.
  if (length < 1 || length > LONGEST_TOKEN) {
    throw new Error(`Invalid FCM token length: ${length} (must be 1-${LONGEST_TOKEN} chars)`)
  }
  await logged(ask('POST /api/notifications/devices', { body: device }), 'Failed to register device token:')
}

export async function unregisterDeviceToken(token: string) {
  if (!token) throw new Error('Cannot unregister an empty FCM token')
  await logged(
    ask('POST /api/notifications/devices/unregister', { body: { token } }),
    'Failed to unregister device token:',
  )
}

function handleForegroundMessage({ title = '', body = '' }: PhonePushMessage) {
  const text = [title, body].filter(Boolean).join(' — ')
  if (text) useKestovaToast().showInfo(text)
}

/** The route that a tapped message asks for. */
function handleBackgroundTap({ data = {} }: PhonePushMessage): string | undefined {
  const link = data['deeplink']
  if (!link) return undefined
  // One leading slash is a path within the app, so `/clips` goes back to the caller as a route.
  // Two slashes would name another host, so `//clips` is left to the scheme check below.
  if (link.startsWith('/') && !link.startsWith('//')) return link
  const phone = getPhone()
  if (phone && link.startsWith(phone.scheme)) phone.openLink?.(link)
  else console.warn('push-notification-store: ignoring deeplink with non-kestova scheme:', link)
  return undefined
}

/** The phone's registration for push messages. */
export const usePushNotificationStore = defineStore('pushNotification', () => {
  const currentToken = ref<string>()
  const lastRegisteredAt = ref<number>()
  const lastError = ref<PushError>()
  const pendingTokenForRegistration = ref<PushDevice>()

  async function registerToken(token: string, platform: PushPlatform): Promise<boolean> {
    if (!useAuthenticationStore().isAuthenticated) {
      // A later token replaces the one that waits. The result is false because nothing is
      // registered yet, but `lastError` stays as it was, since waiting is no failure.
      pendingTokenForRegistration.value = { token, platform }
      return false
    }
    if (token === currentToken.value) return true
    try {
      await registerDeviceToken({ token, platform })
    } catch (error) {
      console.error('push-notification-store: registerToken failed', failureText(error))
      lastError.value = 'REGISTER_FAILED'
      return false
    }
    currentToken.value = token
    lastRegisteredAt.value = Date.now()
    lastError.value = undefined
    pendingTokenForRegistration.value = undefined
    return true
  }

  async function flushPendingRegistration(): Promise<boolean> {
    const pending = pendingTokenForRegistration.value
    return pending ? registerToken(pending.token, pending.platform) : false
  }

  async function unregisterToken() {
    if (!currentToken.value) return
    try {
      // The token is forgotten after the answer, so a failed call leaves it in place. The error
      // ends in the catch, so the logout hook gets a promise that does not reject.
      await unregisterDeviceToken(currentToken.value)
      currentToken.value = undefined
      lastRegisteredAt.value = undefined
      lastError.value = undefined
    } catch (error) {
      console.error('push-notification-store: unregisterToken failed (logout proceeds anyway)', failureText(error))
      lastError.value = 'UNREGISTER_FAILED'
    }
  }

  function clearState() {
    // This also forgets a token that could not be unregistered. If it stayed, `registerToken`
    // would take the same token for registered in the next session and send nothing.
    currentToken.value = undefined
    lastRegisteredAt.value = undefined
    lastError.value = undefined
    pendingTokenForRegistration.value = undefined
  }

  // `unregisterToken` needs the token that `clearState` wipes, so it has to run first.
  onBeforeLogout('push token unregister', unregisterToken)
  onSessionEnd('push store clearState', clearState)

  return {
    currentToken,
    lastRegisteredAt,
    lastError,
    pendingTokenForRegistration,
    isRegistered: computed(() => Boolean(currentToken.value && lastRegisteredAt.value)),
    hasPendingRegistration: computed(() => pendingTokenForRegistration.value !== undefined),
    registerToken,
    flushPendingRegistration,
    unregisterToken,
    clearState,
    handleForegroundMessage,
    handleBackgroundTap,
  }
})
