import { defineStore } from 'pinia'
import { ref } from 'vue'
import { productEvents } from '../../core/analytics/product-events.ts'
import { quietly } from '../../core/service/quiet.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { useFollowApi, type FollowStatus } from './follow-api.ts'

export type FollowState = 'NONE' | 'FOLLOWING' | 'FOLLOWS_YOU' | 'REQUESTED' | 'CONNECTED'

export function followStateOf(status: FollowStatus | null | undefined): FollowState {
  if (!status) return 'NONE'
  if (status.following) return status.followedBy ? 'CONNECTED' : 'FOLLOWING'
  if (status.outgoingRequestId) return 'REQUESTED'
  return status.followedBy ? 'FOLLOWS_YOU' : 'NONE'
}

/** The service answers for so many players in one call. */
const MOST_AT_ONCE = 100

/** Whom the signed-in player follows, and who follows back, as far as screens have asked. */
export const useFollowStore = defineStore('follow', () => {
  const api = useFollowApi()
  const statusCache = ref<Record<string, FollowStatus>>({})
  /** Grows with every change of a relationship, so that lists can watch it and load again. */
  const followRevision = ref(0)

  const getStatus = (userId: string): FollowStatus | null => statusCache.value[userId] ?? null

  /**
   * Stores a state in the given cache. Callers pick the cache before they call the service: a sign-out replaces it, so
   * that late answers are lost.
   */
  function keepIn(cache: Record<string, FollowStatus>, status: FollowStatus, isOwnChange = false) {
    const before = cache[status.userId]
    cache[status.userId] = status
    const hasChanged = before
      ? before.following !== status.following || before.followedBy !== status.followedBy
      : isOwnChange
    if (hasChanged) followRevision.value++
    return status
  }

  function fetchStatus(userId: string): Promise<FollowStatus | null> {
    const cache = statusCache.value
    const read = api.getStatus(userId).then((status) => keepIn(cache, status))
    return quietly(read, 'Failed to fetch follow status:', () => null)
  }

  function fetchStatusBatch(userIds: readonly string[]): Promise<Readonly<Record<string, FollowStatus>>> {
    const cache = statusCache.value
    const read = api.getStatusBatch(userIds).then((statuses) => {
      for (const status of Object.values(statuses)) keepIn(cache, status)
      return statuses
    })
    return quietly(read, 'Failed to fetch follow statuses:', () => ({}))
  }

  async function follow(userId: string) {
    const [before, cache] = [getStatus(userId), statusCache.value]
    const status = keepIn(cache, await api.follow(userId), true)
    if (!before?.following && !before?.outgoingRequestId) {
      productEvents.userFollowed(!status.following)
    }
    return status
  }

  async function unfollow(userId: string) {
    const cache = statusCache.value
    return keepIn(cache, await api.unfollow(userId), true)
  }

  /** After another act changed the relationship, such as a block. */
  function settle(userId: string, change: Partial<FollowStatus>) {
    const known = getStatus(userId)
    if (known) statusCache.value[userId] = { ...known, ...change }
    followRevision.value++
  }

  async function removeFollower(userId: string) {
    await api.removeFollower(userId)
    settle(userId, { followedBy: false })
  }

  function refresh(userId: string) {
    if (getStatus(userId)) void fetchStatus(userId)
  }

  /** For what may have been missed of anybody. */
  async function refreshAll() {
    const known = Object.keys(statusCache.value)
    const batches = Array.from({ length: Math.ceil(known.length / MOST_AT_ONCE) }, (_, number) =>
      known.slice(number * MOST_AT_ONCE, (number + 1) * MOST_AT_ONCE),
    )
    await Promise.all(batches.map(fetchStatusBatch))
  }

  const clearCache = () => {
    statusCache.value = {}
  }
  onSessionEnd('follows', clearCache)

  return {
    statusCache,
    followRevision,
    getStatus,
    fetchStatus,
    fetchStatusBatch,
    follow,
    unfollow,
    removeFollower,
    settle,
    refresh,
    refreshAll,
    clearCache,
  }
})
