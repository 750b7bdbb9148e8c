const ANSWER_WAIT_MS = 3000

interface SignInState {
  oauthPending: boolean
  releaseAbandonedOAuth(): void
}

/**
 * Shows the sign-in screen again when the player returns from the browser without having signed in. Waits a moment,
 * because the answer may arrive after the focus.
 */
export function watchAbandonedSignIn(target: Window, store: SignInState) {
  let hasLeft = false
  let timer: ReturnType<typeof setTimeout> | undefined

  target.addEventListener('blur', () => {
    clearTimeout(timer)
    if (store.oauthPending) hasLeft = true
  })
  target.addEventListener('focus', () => {
    if (!hasLeft) return
    hasLeft = false
    timer = setTimeout(() => store.releaseAbandonedOAuth(), ANSWER_WAIT_MS)
  })

  return {
    onAnswer() {
      clearTimeout(timer)
      hasLeft = false
    },
  }
}
