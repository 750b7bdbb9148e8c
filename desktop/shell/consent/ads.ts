/*
 * Passes a hash of the player's e-mail address to the platform's ads, or clears it. Permission is
 * asked anew at each setUserEmail() call, and a blank address or a refusal leads to
 * clearUserEmail(). Platform errors end in the log, so callers need not handle them.
 */
import type { Handlers } from '../../../shared/bridge/define.ts'
import type { ads } from '../../../shared/bridge/shell.ts'
import type { PlatformAds } from '../../platform/game-platform.ts'

export interface Ads {
  readonly handlers: Handlers<typeof ads>
  openPrivacySettings(): Promise<void>
  clearUserEmail(): void
}

/** Tells the platform's ads what the player has allowed them to know. Outside the platform this does nothing. */
export function createAds({
  platform,
  isTargetingAllowed,
}: {
  platform: PlatformAds | undefined
  isTargetingAllowed: () => boolean
}): Ads {
  function clearUserEmail() {
    try {
      // Called without a hash, which takes back the one set before.
      platform?.setUserEmailHashes()
    } catch (error) {
      console.warn('[ads] failed to clear the user email hashes', error)
    }
  }

  function setUserEmail(email: unknown) {
    // The value comes from a page, so its type is checked at run time. Anything but a string
    // leaves the present hashes as they are.
    if (typeof email !== 'string') return
    const address = email.trim().toLowerCase()
    if (address === '' || !isTargetingAllowed()) return clearUserEmail()
    try {
      platform?.setUserEmailHashes(platform.generateUserEmailHashes(address))
    } catch (error) {
      // Its message may hold the address.
      console.warn('[ads] failed to set the user email hashes:', error instanceof Error ? error.name : 'unknown')
    }
  }

  return {
    handlers: { setUserEmail, clearUserEmail },
    clearUserEmail,
    async openPrivacySettings() {
      try {
        await platform?.openAdPrivacySettingsWindow()
      } catch (error) {
        console.warn('[ads] failed to open ad privacy settings', error)
      }
    },
  }
}
