import { computed, onScopeDispose, shallowRef, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { type Connection, useConnectionsApi } from '../../../domain/connections/connections-api.ts'
import { useCoopMatchStore } from '../../../domain/pathlume/coop-store.ts'
import type { Person } from '../../../domain/people/person.ts'
import { useProfilesApi } from '../../../domain/profiles/profiles-api.ts'

const TOAST_MS = 6000
const MOST_FRIENDS = 100

export function useCoopPage(partnerId: () => string) {
  const { t } = useI18n()
  const session = useAuthenticationStore()
  const store = useCoopMatchStore()
  const userId = computed(() => session.currentUser?.userId)
  const { partner, since } = usePartner(partnerId, () => userId.value)
  const partnerName = computed(() => partner.value?.displayName ?? t('pages.pathlume.coop.yourFriend'))

  /** What the page is about now: one thing at a time. */
  const state = computed(() => {
    if (!userId.value || store.unauthorized) return 'signed-out'
    if (store.forbidden) return 'no-friend'
    // Stays while the next day's cards are asked for.
    if (store.isQuotaExhausted) return 'day-over'
    if (store.items.length > 0) return 'deck'
    if (store.loadStatus === 'error') return 'error'
    return store.loadStatus === 'ready' && !store.isLastUnanswered ? 'done' : 'loading'
  })

  watch([userId, partnerId] as const, ([player, friend]) => player && void store.init(player, friend), {
    immediate: true,
  })
  onScopeDispose(store.reset)

  watch(
    () => store.matchEvent,
    () => {
      const event = store.consumeMatchEvent()
      if (!event) return
      const detail = t('pages.pathlume.coop.matchToastDetail', {
        name: partnerName.value,
        game: event.title || t('pages.pathlume.coop.someGame'),
      })
      const summary = t('pages.pathlume.coop.matchToast')
      void toastBus.add.trigger({ severity: 'success', summary, detail, life: TOAST_MS })
    },
  )

  return { store, state, partner, partnerName, since }
}

/** Who the friend is. The page works without knowing. */
function usePartner(partnerId: () => string, userId: () => string | undefined) {
  const partner = shallowRef<Person>()
  const friendship = shallowRef<Connection>()

  watch(
    [partnerId, userId] as const,
    async ([id, player], _before, onCleanup) => {
      let isCurrent = true
      onCleanup(() => (isCurrent = false))
      partner.value = friendship.value = undefined
      if (!player) return
      const [profile, friends] = await Promise.allSettled([
        useProfilesApi().getProfile(id),
        useConnectionsApi().getConnections(0, MOST_FRIENDS),
      ])
      if (!isCurrent) return
      if (profile.status === 'fulfilled') partner.value = profile.value
      if (friends.status === 'fulfilled') friendship.value = friends.value.content.find((each) => each.userId === id)
    },
    { immediate: true },
  )
  return { partner, since: computed(() => friendship.value?.connectedAt) }
}
