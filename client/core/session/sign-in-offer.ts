import { appTranslate } from '../../i18n/index.ts'
import { isNative } from '../build.ts'
import { useExternalLinks } from '../navigation/external-links.ts'
import { toastBus, type ToastMessage } from '../toast/toast-bus.ts'

const LIFE_MS = 15_000

/** After a sign-in in another tab, the next call from here finds the new session. */
const signInBeside = () => useExternalLinks().openExternalLink(`${location.origin}/feed`)

let offer: ToastMessage | undefined

/** Only the newest offer stands. */
function show(detail: string, signIn: () => void) {
  if (offer) void toastBus.remove.trigger(offer)
  const action = { label: appTranslate('labels.signIn'), run: signIn }
  offer = { severity: 'warn', summary: appTranslate('toast.warn'), detail, life: LIFE_MS, action }
  void toastBus.add.trigger(offer)
}

/**
 * The session has ended while something is being written, which a sign-in on this page would drop. In a browser another
 * tab can do it; elsewhere `signInHere` does, once the player has copied their words.
 */
export function offerSignIn(signInHere: () => void) {
  const detail = appTranslate(`modals.login.${isNative() ? 'sessionEndedCopy' : 'sessionEndedDraft'}`)
  show(detail, isNative() ? signInHere : signInBeside)
}

/**
 * The browser brings a sign-in that began before the program was restarted. What would finish it went with the page.
 */
export const offerSignInAnew = (signIn: () => void) => show(appTranslate('modals.login.interrupted'), signIn)
