import { appTranslate } from '../../i18n/index.ts'
import { isNative } from '../build.ts'
import { mustAsk, mustCopy } from '../navigation/draft-guard.ts'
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
 * Offers to sign in again when the session has ended while the player is writing. In a browser, that is done in another
 * tab. Elsewhere, `signInHere` leaves the page: the player is told to copy first what isn't kept.
 */
export function offerSignIn(signInHere: () => void) {
  if (!isNative()) return show(appTranslate('modals.login.sessionEndedDraft'), signInBeside)
  const kept = mustAsk() ? 'sessionEndedKept' : 'sessionEnded'
  show(appTranslate(`modals.login.${mustCopy() ? 'sessionEndedCopy' : kept}`), signInHere)
}

/**
 * For an answer to a sign-in that began before the program was restarted. The data to complete it are lost, so the
 * player has to start again.
 */
export const offerSignInAnew = (signIn: () => void) => show(appTranslate('modals.login.interrupted'), signIn)
