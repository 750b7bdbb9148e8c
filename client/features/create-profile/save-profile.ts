/*
 * Returns a function that saves a filled-in profile in a fixed order: the player's record, the
 * picture, the mail consents, then the address. A failure of the record rejects and stops the
 * rest, while the later steps catch their own failures and show a toast. In update mode the stored
 * preferences are read at setup, because they fill in the consents before the player sees or
 * changes them.
 */
import { promiseTimeout } from '@vueuse/core'
import { useI18n } from 'vue-i18n'
import type { NewPlayer } from '../../../shared/service/account.ts'
import { useFeatureFlagStore } from '../../core/service/feature-flags.ts'
import { failureText, httpStatusOf } from '../../core/service/http.ts'
import type { CurrentUser } from '../../core/session/account.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useUsersApi } from '../../core/session/users-api.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { isValidAccountEmail, requestEmailLink } from '../../domain/account/account-email.ts'
import { type NotificationPreferences, useNotificationsApi } from '../../domain/notifications/notification-api.ts'
import { useProfilesApi } from '../../domain/profiles/profiles-api.ts'
import { consentUpdates, storedConsents } from './consent.ts'
import type { NewProfile } from './new-profile.ts'

/**
 * Counts the first try too.
 */
const TRIES = 3
/**
 * Multiplied by the number of the try: 700 ms after the first and 1400 ms after the second.
 */
const PAUSE_MS = 700

/** Saves the new profile. Only the player's record must succeed; everything else can be added later. */
export function useProfileSaving(profile: NewProfile) {
  const { t, locale } = useI18n()
  const word = (key: string) => t(`pages.userCreate.steps.notifications.${key}`)
  const session = useAuthenticationStore()
  const flags = useFeatureFlagStore()
  const toast = useKestovaToast()
  const users = useUsersApi()
  const notifications = useNotificationsApi()

  /** The stored preferences. If they can't be read, the old ones aren't changed. */
  let stored: NotificationPreferences | undefined
  async function readConsents() {
    stored = await notifications.getPreferences().catch(() => undefined)
    // A resumed draft already holds the player's own choices, which the stored ones must not
    // replace.
    if (stored && !profile.isResumed) Object.assign(profile.consents, storedConsents(stored.rows))
  }
  if (profile.mode === 'update') void readConsents()

  async function create(player: NewPlayer, attempt = 1): Promise<CurrentUser> {
    try {
      return await users.createUser(player)
    } catch (error) {
      // An error without a status counts as 0 and so passes the check below, because the player
      // may have been created although no answer came.
      const status = httpStatusOf(error) ?? 0
      const isConflict = status === 409
      // Repeating a refused request wouldn't help. Only a conflict goes on, since it can mean that
      // the player exists already.
      if (status >= 300 && status < 500 && !isConflict) throw error
      try {
        return await users.getAuthenticatedUser() // created without an answer, or by another window
      } catch (reading) {
        // A conflict only means that the name is taken if the account has no player yet.
        if (isConflict) throw httpStatusOf(reading) === 404 ? error : reading
      }
      if (attempt === TRIES) throw error
      await promiseTimeout(PAUSE_MS * attempt)
      return create(player, attempt + 1)
    }
  }

  function save(): Promise<CurrentUser> {
    const { mode, fields, birth } = profile
    // Thrown before any request is made. The caller is async, so it reaches the page as a
    // rejection.
    if (birth.kind !== 'ok') throw new Error('The birthday is missing')
    const bio = fields.bio.trim()
    const about = { birthDate: birth.day, ...(fields.pronouns && { pronouns: fields.pronouns }) }
    if (mode === 'create') {
      return create({
        ...about,
        displayName: fields.displayName.trim(),
        locale: locale.value,
        ...(bio && { bio }),
      })
    }
    const user = session.currentUser
    if (!user) throw new Error('No profile is loaded to update')
    // An empty or unchanged bio is left out of the update.
    return users.updateUser(user.userId, { ...about, ...(bio && bio !== user.bio?.trim() && { bio }) })
  }

  // Tells whether the session was refreshed with the new picture. The picture is a parameter so
  // that a retry sends the same one, whatever the profile holds by then.
  async function savePicture(user: CurrentUser, picture = profile.picture): Promise<boolean> {
    if (!picture) return false
    try {
      await useProfilesApi().uploadPicture(user.userId, 'profile-picture', picture.image, picture.name)
      return await session.refreshCurrentUser()
    } catch (error) {
      console.warn('Profile picture upload failed, continuing anyway', failureText(error))
      const retry = { label: t('labels.retry'), run: () => void savePicture(user, picture) }
      toast.showError(t('pages.userCreate.steps.about.photoFailed'), retry)
      return false
    }
  }

  async function saveConsents() {
    // Without the stored rows, `consentUpdates` would treat the player as new and overwrite
    // settings for other channels with its defaults.
    if (profile.mode === 'update' && !stored) return
    // The settings for other channels may have been changed on another machine since.
    if (stored) stored = await notifications.getPreferences().catch(() => stored)
    const updates = consentUpdates(profile.consents, flags.isEnabled('pathlume'), stored?.rows)
    const send = () => notifications.updatePreferences(updates)
    try {
      // Sends the same updates a second time if the first request fails. Only a second failure
      // reaches the player.
      await send().catch(send)
    } catch {
      console.warn('Notification consent could not be saved')
      toast.showWarning(word('consentFailed'))
    }
  }

  async function saveEmail() {
    const email = profile.fields.email.trim()
    if (!profile.asksForEmail || !isValidAccountEmail(email)) return
    await requestEmailLink(email, 'onboarding').catch(() => toast.showWarning(word('email.failed')))
  }

  return async () => {
    const user = await save()
    const isShown = await savePicture(user)
    await saveConsents()
    await saveEmail()
    // Without a refreshed session, the record from `save` is what makes the player known to the
    // rest of the app. It is set last, after the other steps are through.
    if (!isShown) session.setCurrentUser(user)
  }
}
