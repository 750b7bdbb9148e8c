/*
 * Connects the open profile with the viewer's follows and blocks. The store's viewed user is the
 * shared state: actions read it when they are called, and a change of follow status is written
 * back to its follower count. Where a change affects what the viewer may see, the profile is
 * loaded again through `refresh`.
 */
import { computed, watch } from 'vue'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { useBlockActions } from '../../domain/blocks/block-actions.ts'
import { useBlockStore } from '../../domain/blocks/block-store.ts'
import { useFollowStore, useFollowToggle } from '../../domain/follows/index.ts'
import { useProfileViewStore } from './profile-view.ts'
import { recordProfileVisit } from './profile-visits.ts'

/**
 * What visitors can do with the open profile. `refresh` loads the profile again, because they may see more or less of
 * it afterwards.
 */
export function useVisitorActions(refresh: () => void) {
  const session = useAuthenticationStore()
  const store = useProfileViewStore()
  const followStore = useFollowStore()
  const blocks = useBlockStore()
  const { requestBlock, unblock } = useBlockActions()

  const isVisitor = computed(() => session.isAuthenticated && !store.isOwnProfile)
  // Undefined for guests, on one's own profile and until a profile is loaded. Follow status and
  // visits depend on it, so neither applies in these cases.
  const userId = computed(() => (isVisitor.value ? store.viewedUser?.userId : undefined))

  function onFollowingChange(changed: string, isFollowing: boolean) {
    const { viewedUser } = store
    // The change may concern a player whose profile is no longer open. Its count must not be
    // applied to the one that is.
    if (viewedUser?.userId !== changed) return
    const { followerCount } = viewedUser
    // Null has to stay null: `null + 1` is 1 in JavaScript, which would look like a real count.
    if (typeof followerCount !== 'number') return
    // Following takes 4 to 5. Unfollowing at 0 stays at 0, as the loaded count may be older than
    // the follow.
    const now = Math.max(0, followerCount + (isFollowing ? 1 : -1))
    store.viewedUser = { ...viewedUser, followerCount: now }
  }
  const follows = useFollowToggle(() => (userId.value ? [userId.value] : []), { onFollowingChange })
  const onUser = (act: (userId: string) => unknown) => () => store.viewedUser && act(store.viewedUser.userId)

  /** A private player may accept the viewer as a follower while the profile is open. It is loaded again then. */
  watch(
    () => [userId.value, followStore.getStatus(userId.value ?? '')?.following] as const,
    ([id, isFollowing], [idBefore, wasFollowing]) => {
      // A status that was undefined before has only just become known, which is no change. Another
      // id means another player, so their statuses can't be compared. From false to true for the
      // same player counts, and so does the way back.
      const hasChanged = id === idBefore && wasFollowing !== undefined && isFollowing !== wasFollowing
      if (hasChanged && store.viewedUser?.privateAccount) refresh()
    },
  )
  // Loading the same player again keeps the id, so it doesn't record a second visit.
  watch(userId, (id) => id && recordProfileVisit(id), { immediate: true })
  watch(
    () => store.viewedUser,
    (user) => user && blocks.setBlocked(user.userId, user.blockedByViewer === true),
  )

  return {
    isVisitor,
    followState: computed(() => follows.stateOf(userId.value ?? '')),
    isFollowBusy: computed(() => follows.isBusy(store.viewedUser?.userId ?? '')),
    follow: onUser(follows.follow),
    unfollow: onUser(follows.unfollow),
    isBlocked: computed(() => isVisitor.value && blocks.isBlocked(store.viewedUser?.userId)),
    block: () => store.viewedUser && requestBlock(store.viewedUser, { onBlocked: refresh }),
    async unblock() {
      if (store.viewedUser && (await unblock(store.viewedUser))) refresh()
    },
  }
}
