/** Whether somebody is signed in. */
export interface AccountPresence {
  hasAccount(): boolean
  signedIn(): void
  signedOut(): void
}

/** Asks the stored tokens once; from then on it follows sign-in and sign-out. */
export function createAccountPresence(hasStoredToken: () => boolean): AccountPresence {
  let present: boolean | undefined
  return {
    hasAccount: () => (present ??= hasStoredToken()),
    signedIn() {
      present = true
    },
    signedOut() {
      present = false
    },
  }
}
