import { computed, onScopeDispose, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute, useRouter } from 'vue-router'
import { type NothingToShow, settled } from '../../core/service/quiet.ts'
import { useRead } from '../../core/service/use-read.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { Profile } from '../../domain/profiles/profile.ts'
import { useProfilesApi } from '../../domain/profiles/profiles-api.ts'
import { useProfileViewStore } from './profile-view.ts'

const isSameName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/** Loads the player whom the address names. Then corrects the address to the spelling of the player's name. */
export function useViewedProfile() {
  const { t } = useI18n()
  const [route, router, toast] = [useRoute(), useRouter(), useKestovaToast()]
  const store = useProfileViewStore()
  const { findProfile, getProfile } = useProfilesApi()
  const nameInAddress = computed(() => String(route.params['displayName'] ?? ''))

  store.setViewedUser(undefined)
  /** Increases when the address names another player, but not when only the spelling changes. */
  const visits = ref(0)
  // A profile that is open is loaded by its id, as the player may have changed their name.
  const read = useRead<Profile, NothingToShow>(
    () => (store.viewedUser ? settled(getProfile(store.viewedUser.userId)) : findProfile(nameInAddress.value)),
    { by: () => visits.value },
  )
  watch(
    () => read.data,
    (user, before) => {
      if (user && before) store.viewedUser = user
      else store.setViewedUser(user)
    },
    { flush: 'sync' },
  )
  watch(
    () => read.status === 'not-found' || read.status === 'private',
    (isMissing) => {
      if (!isMissing) return
      toast.showError(t('toast.userNotFound'))
      void router.replace('/')
    },
  )

  function correctAddress() {
    const name = store.viewedUser?.displayName
    if (!name || !nameInAddress.value || name === nameInAddress.value) return
    void router.replace({ name: 'user-profile', params: { displayName: name }, query: route.query })
  }
  watch(nameInAddress, (name) => {
    if (!name) return // the player is leaving the page
    if (store.viewedUser && isSameName(store.viewedUser.displayName, name)) correctAddress()
    else visits.value++
  })
  watch(() => store.viewedUser?.displayName, correctAddress)
  onScopeDispose(() => store.setViewedUser(undefined))

  return read
}
