const ANSWER_WAIT_MS = 3000

interface SignInState {
  oauthPending: boolean
  releaseAbandonedOAuth(): void
}

/**
 * Who comes back from the browser without having signed in gets the sign-in screen back. The answer may follow the
 * focus, so there is a short wait.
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
