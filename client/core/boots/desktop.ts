/*
 * Connects the desktop shell to the page and does nothing in other builds. The shell's events lead
 * to the matching parts of the client: closing to the draft guard, foreground changes to the media
 * suspender, links to a waiting sign-in or to the router. Listeners are registered first, and only
 * then is a sign-in link fetched that arrived before the page could listen. Both ways end in
 * `takeSignInLink`.
 */
import { getBridge } from '../build.ts'
import { watchAbandonedSignIn } from '../desktop/abandoned-sign-in.ts'
import { attachDesktopTelemetry } from '../desktop/capture-actions.ts'
import { watchFirstClip } from '../desktop/first-clip-nudge.ts'
import { createMediaSuspender } from '../desktop/media-suspender.ts'
import { installMouseBack } from '../navigation/back-dismiss.ts'
import { leaveDrafts, mustAsk } from '../navigation/draft-guard.ts'
import { INTEGRATION_RETURNED, INTEGRATION_RETURN_PATH, splitTarget } from '../navigation/integration-return.ts'
import { quietLinks } from '../navigation/quiet-links.ts'
import { useAuthenticationStore } from '../session/auth-store.ts'
import { offerSignInAnew } from '../session/sign-in-offer.ts'
import { useSignInPrompt } from '../session/sign-in-prompt.ts'
import type { AppContext } from '../start.ts'

const LINK_SCHEME = 'kestova-desktop://'

/**
 * Takes the focus from the present field. Many fields save their text only when they lose it, which doesn't happen when
 * the page closes.
 */
const leaveField = () => document.activeElement instanceof HTMLElement && document.activeElement.blur()

export default function desktop({ router }: AppContext) {
  const bridge = getBridge()
  if (!bridge) return
  document.body.classList.add('desktop-app')
  if (bridge.platform === 'darwin') document.body.classList.add('desktop-mac')

  const focusWatch = watchAbandonedSignIn(window, useAuthenticationStore())
  const media = createMediaSuspender()
  const { windowControls } = bridge
  windowControls.onEnd(() => {
    // The shell gets up to two answers: at once that the player is being asked, and then "go" or
    // "staying", depending on how `leaveDrafts` ends.
    if (mustAsk()) void windowControls.answerEnd('asking')
    void leaveDrafts(
      () => {
        leaveField()
        setTimeout(() => windowControls.answerEnd('go')) // after the field has saved its text
      },
      () => windowControls.answerEnd('staying'),
    )
  })
  // Covers a page that unloads without the shell's closing event, such as on a reload.
  window.addEventListener('beforeunload', leaveField)
  windowControls.onForegroundChange((isInForeground) => (isInForeground ? media.resume() : media.suspend()))

  function takeSignInLink(link: string) {
    if (!link.startsWith(LINK_SCHEME)) return
    // Stops the wait that began when the window got its focus back, or the sign-in would be given
    // up although its answer is here.
    focusWatch.onAnswer()
    const finish = window.pendingAuthCallback
    // Cleared before the call, so one link finishes one sign-in. A second link finds no callback
    // and takes the path below.
    window.pendingAuthCallback = undefined
    if (finish) return finish(link)
    console.warn('A sign-in came back that nobody waits for:', link.split('?')[0])
    void offerAnother()
  }

  async function offerAnother() {
    const session = useAuthenticationStore()
    await router.isReady()
    // The session must be restored before `isGuest` is asked, or a player who is signed in already
    // could be offered another sign-in.
    await session.initializeAuth()
    if (session.isGuest) offerSignInAnew(() => void useSignInPrompt().signIn({ source: 'interrupted' }))
  }

  bridge.onOidcCallback(takeSignInLink)
  bridge.onTokensRefused(async () => {
    const session = useAuthenticationStore()
    // The refresh token is no longer valid. Calling the service with the old one then ends the session.
    if ((await session.refreshAccessToken()) === 'invalid_grant') await session.refreshCurrentUser()
  })
  watchFirstClip()
  attachDesktopTelemetry(bridge.telemetry)
  installMouseBack()
  quietLinks()

  bridge.onAppNavigate((target) => {
    const { path, query } = splitTarget(target)
    if (path === INTEGRATION_RETURN_PATH) {
      // Whoever started the integration hears of its return through this window event, and the
      // page stays where it is.
      window.dispatchEvent(new CustomEvent(INTEGRATION_RETURNED, { detail: query }))
    } else void router.isReady().then(() => router.push(target)) // a link that started the program comes early
  })

  // A page that has just loaded has no callback waiting, so a link found here usually ends in the
  // offer to sign in again.
  bridge.drainPendingCallback().then(
    (link) => link && takeSignInLink(link),
    () => {},
  )
}
