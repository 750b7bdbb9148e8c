/*
 * Runs the page on which a player and a friend swipe through shared cards. The player's id and the
 * friend's id start the store, whose flags are boiled down to one state for the page. Matches that
 * the store reports become toasts, and the friend's profile is read separately, so a failure there
 * costs the name and date but not the deck.
 */
import { computed, onScopeDispose, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRead } from '../../../core/service/use-read.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { useConnectionsApi } from '../../../domain/connections/connections-api.ts'
import { useCoopMatchStore } from '../../../domain/pathlume/coop-store.ts'
import { useProfilesApi } from '../../../domain/profiles/profiles-api.ts'

const TOAST_MS = 6000
/**
 * No more connections than this are requested, so `since` stays undefined for a friend who isn't
 * among them.
 */
const MOST_FRIENDS = 100

export function useCoopPage(partnerId: () => string) {
  const { t } = useI18n()
  const session = useAuthenticationStore()
  const store = useCoopMatchStore()
  const userId = computed(() => session.currentUser?.userId)
  const { partner, since } = usePartner(partnerId, () => userId.value)
  const partnerName = computed(() => partner.value?.displayName ?? t('pages.pathlume.coop.yourFriend'))

  /** What the page shows. There is only one state at a time. */
  const state = computed(() => {
    // The order of these checks decides: a lost sign-in or friendship hides even cards that are
    // still loaded.
    if (!userId.value || store.unauthorized) return 'signed-out'
    if (store.forbidden) return 'no-friend'
    // Stays while the cards for the next day are being loaded.
    if (store.isQuotaExhausted) return 'day-over'
    // Comes before the error check, so a failed reload doesn't take away cards that can still be
    // answered.
    if (store.items.length > 0) return 'deck'
    if (store.loadStatus === 'error') return 'error'
    // While the last card's answer is outstanding, an empty deck counts as loading, not as done.
    return store.loadStatus === 'ready' && !store.isLastUnanswered ? 'done' : 'loading'
  })

  // Runs at once and again when either id changes, but not while nobody is signed in.
  watch([userId, partnerId] as const, ([player, friend]) => player && void store.init(player, friend), {
    immediate: true,
  })
  onScopeDispose(store.reset)

  watch(
    () => store.matchEvent,
    () => {
      // The watcher can also run when there is nothing left to take, for instance after the event
      // has been cleared.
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

/** The friend, and since when they are friends. The page also works without this. */
function usePartner(partnerId: () => string, userId: () => string | undefined) {
  async function find(id: string) {
    if (!userId()) return {}
    // Both requests run side by side, and each turns its own failure into undefined, so one can
    // fail without losing the other's result.
    const [person, friends] = await Promise.all([
      useProfilesApi()
        .getProfile(id)
        .catch(() => undefined),
      useConnectionsApi()
        .getConnections(0, MOST_FRIENDS)
        .catch(() => undefined),
    ])
    return { person, since: friends?.content.find((friend) => friend.userId === id)?.connectedAt }
  }
  // The status is 'ok' even if both requests failed, because the page has fallbacks for the
  // missing facts.
  const read = useRead(async () => ({ status: 'ok' as const, data: await find(partnerId()) }), { by: partnerId })

  return { partner: computed(() => read.data?.person), since: computed(() => read.data?.since) }
}
