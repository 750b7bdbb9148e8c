/*
 * Connects follow buttons to the follow store. A watcher loads the states of the listed players
 * once they are signed in for, and stateOf reads them from the store's cache, so that buttons on
 * different screens agree. A press goes through act, which holds the guest gate, the lock for each
 * player, the error toast and the report of a changed state; follow and unfollow add only their
 * store call and success toast.
 */
import { computed, ref, toValue, watch, type MaybeRefOrGetter } from 'vue'
import { useI18n } from 'vue-i18n'
import { exploreReturn } from '../../core/navigation/explore-return.ts'
import { isRateLimited } from '../../core/service/http.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useGuestGate } from '../../core/session/guest-gate.ts'
import { useKestovaToast } from '../../core/toast/use-kestova-toast.ts'
import type { FollowStatus } from './follow-api.ts'
import { followStateOf, useFollowStore } from './follow-store.ts'

interface FollowToggleOptions {
  /** False when the screen loads the states by itself. */
  checkStatus?: boolean
  onFollowingChange?: (userId: string, following: boolean) => void
  /** The name with which an unfollow offers "Undo". */
  undoableUnfollow?: (userId: string) => string | undefined
}

/** What stands behind every follow button: whose state it shows, and what a press does. */
export function useFollowToggle(
  userIds: MaybeRefOrGetter<readonly string[]>,
  { checkStatus = true, onFollowingChange, undoableUnfollow }: FollowToggleOptions = {},
) {
  const { t } = useI18n()
  const session = useAuthenticationStore()
  const store = useFollowStore()
  const gate = useGuestGate()
  const toast = useKestovaToast()
  const busy = ref<ReadonlySet<string>>(new Set())
  // Ids already asked for, so that a list that grows from 20 to 40 players asks only for the 20
  // new ones.
  const asked = new Set<string>()
  // A counter and not a flag, because a second batch may start before the first has ended.
  const questions = ref(0)

  const stateOf = (userId: string) => followStateOf(store.getStatus(userId))
  const isBusy = (userId: string) => busy.value.has(userId)

  watch(
    [() => toValue(userIds), () => session.isAuthenticated] as const,
    ([ids, isSignedIn]) => {
      // Sign-out empties the store's cache, so the next session has to ask for everybody again.
      if (!isSignedIn) return asked.clear()
      const unknown = checkStatus ? [...new Set(ids)].filter((id) => !asked.has(id)) : []
      if (unknown.length === 0) return
      for (const id of unknown) asked.add(id)
      questions.value++
      void store.fetchStatusBatch(unknown).finally(() => questions.value--)
    },
    { immediate: true },
  )

  async function act(userId: string, change: () => Promise<FollowStatus>) {
    if (isBusy(userId) || !gate.requireSignIn('follow')) return
    busy.value = new Set([...busy.value, userId])
    // Taken before the change, which replaces the cached status.
    const before = store.getStatus(userId)
    try {
      const { following } = await change()
      // Nothing is reported when the earlier state was unknown or following stayed the same, as
      // when a follow only leads to a request.
      if (!before || before.following === following) return
      onFollowingChange?.(userId, following)
      exploreReturn.noteFollow(userId, following)
    } catch (error) {
      toast.showError(t(isRateLimited(error) ? 'toast.connections.rateLimited' : 'toast.follows.error'))
    } finally {
      // Runs after the early return and after errors as well; otherwise the button would stay
      // locked.
      busy.value = new Set([...busy.value].filter((id) => id !== userId))
    }
  }

  const follow = (userId: string) =>
    act(userId, async () => {
      const status = await store.follow(userId)
      toast.showSuccess(t(status.following ? 'toast.follows.followed' : 'toast.follows.requested'))
      return status
    })

  const unfollow = (userId: string) =>
    act(userId, async () => {
      // Must be read before the store call, whose answer overwrites the open request.
      const wasRequested = stateOf(userId) === 'REQUESTED'
      const status = await store.unfollow(userId)
      const name = undoableUnfollow?.(userId)
      if (wasRequested) toast.showSuccess(t('toast.follows.requestCancelled'))
      else if (name) {
        // Undo is a full follow through act, with its gate, lock and toasts.
        const undo = { label: t('toast.follows.undo'), run: () => void follow(userId) }
        toast.showSuccess(t('toast.follows.unfollowedName', { name }), undo)
      } else toast.showSuccess(t('toast.follows.unfollowed'))
      return status
    })

  return {
    stateOf,
    /** The states are being read: until then, everybody counts as a stranger. */
    isAsking: computed(() => questions.value > 0),
    isBusy,
    follow,
    unfollow,
  }
}
