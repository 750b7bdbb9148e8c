import { appTranslate } from '../../i18n/index.ts'
import { isNative } from '../build.ts'
import { mustAsk } from '../navigation/draft-guard.ts'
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
 * The session has ended while something is being written. In a browser another tab can sign in; elsewhere `signInHere`
 * does. That drops what an editor would ask about, so the player copies it first; all else is there again afterwards.
 */
export function offerSignIn(signInHere: () => void) {
  if (!isNative()) return show(appTranslate('modals.login.sessionEndedDraft'), signInBeside)
  show(appTranslate(`modals.login.${mustAsk() ? 'sessionEndedCopy' : 'sessionEnded'}`), signInHere)
}

/**
 * The browser brings a sign-in that began before the program was restarted. What would finish it went with the page.
 */
export const offerSignInAnew = (signIn: () => void) => show(appTranslate('modals.login.interrupted'), signIn)
