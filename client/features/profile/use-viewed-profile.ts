import { computed, onScopeDispose, ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRoute, useRouter } from 'vue-router'
import { findResult } from '../../core/service/quiet.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import { useProfilesApi } from '../../domain/profiles/profiles-api.ts'
import { useProfileViewStore } from './profile-view.ts'

const isSameName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/** Reads the player whom the address names, and writes the name there as the player does. */
export function useViewedProfile() {
  const { t } = useI18n()
  const [route, router, toast] = [useRoute(), useRouter(), useKestovaToast()]
  const session = useAuthenticationStore()
  const store = useProfileViewStore()
  const { findProfile, getProfile } = useProfilesApi()

  const status = ref<'loading' | 'done' | 'error'>('loading')
  const nameInAddress = computed(() => String(route.params['displayName'] ?? ''))
  /** Only the newest question counts. */
  let question = 0

  function leaveMissing() {
    toast.showError(t('toast.userNotFound'))
    void router.replace('/')
  }

  async function load() {
    const asked = ++question
    status.value = 'loading'
    store.setViewedUser(undefined)
    const answer = await findProfile(nameInAddress.value)
    if (asked !== question) return
    if (answer.status === 'ok') store.setViewedUser(answer.data)
    if (answer.status === 'not-found') return leaveMissing()
    status.value = answer.status === 'ok' ? 'done' : 'error'
  }

  /** Reads the shown player once more, after something has changed what this viewer may see. Their name may be new. */
  async function refresh() {
    const shown = store.viewedUser
    if (!shown) return
    const asked = ++question
    const answer = await findResult(getProfile(shown.userId), 'Error refreshing user:')
    if (asked !== question) return
    if (answer.status === 'ok') store.viewedUser = answer.data
    if (answer.status === 'not-found') leaveMissing()
  }

  function correctAddress() {
    const name = store.viewedUser?.displayName
    if (!name || !nameInAddress.value || name === nameInAddress.value) return
    void router.replace({ name: 'user-profile', params: { displayName: name }, query: route.query })
  }

  void load()
  watch(nameInAddress, (name) => {
    if (!name) return // the page is being left
    if (store.viewedUser && isSameName(store.viewedUser.displayName, name)) correctAddress()
    else void load()
  })
  watch(() => store.viewedUser?.displayName, correctAddress)
  watch(() => session.currentUser?.userId, refresh)
  onScopeDispose(() => {
    question++
    store.setViewedUser(undefined)
  })

  return { status, load, refresh }
}
