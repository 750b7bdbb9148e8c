import { defineStore } from 'pinia'
import { shallowRef } from 'vue'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { useBlockApi, type BlockedUser } from './block-api.ts'

/** The people whom the signed-in player has blocked, as far as is known. Screens hide what these have made. */
export const useBlockStore = defineStore('block', () => {
  const api = useBlockApi()
  const blockedIds = shallowRef<ReadonlySet<string>>(new Set())
  /** Null until it is loaded. Somebody blocked since then is missing from it. */
  const blockedUsers = shallowRef<readonly BlockedUser[] | null>(null)
  /** Grows with every sign-out, so that answers from before it can be dropped. */
  let epoch = 0
  /** Grows with every block and unblock. A list that was requested before that is outdated. */
  let changes = 0

  const isBlocked = (userId: string | null | undefined) => !!userId && blockedIds.value.has(userId)

  function setBlocked(userId: string, blocked: boolean) {
    if (isBlocked(userId) === blocked) return
    const others = [...blockedIds.value].filter((id) => id !== userId)
    blockedIds.value = new Set(blocked ? [...others, userId] : others)
  }

  async function fetchBlocked() {
    const startedIn = epoch
    let users: readonly BlockedUser[]
    let changesBefore: number
    do {
      changesBefore = changes
      users = await api.listBlocked()
      if (startedIn !== epoch) return
    } while (changesBefore !== changes)
    blockedUsers.value = users
    blockedIds.value = new Set(users.map(({ userId }) => userId))
  }

  /** Answers false when the player has signed out meanwhile. */
  async function change(userId: string, blocked: boolean): Promise<boolean> {
    const startedIn = epoch
    await (blocked ? api.block(userId) : api.unblock(userId))
    if (startedIn !== epoch) return false
    changes++
    setBlocked(userId, blocked)
    if (!blocked) blockedUsers.value = blockedUsers.value?.filter((user) => user.userId !== userId) ?? null
    return true
  }

  function clearCache() {
    epoch++
    blockedIds.value = new Set()
    blockedUsers.value = null
  }
  onSessionEnd('blocks', clearCache)

  return {
    blockedIds,
    blockedUsers,
    isBlocked,
    setBlocked,
    fetchBlocked,
    block: (userId: string) => change(userId, true),
    unblock: (userId: string) => change(userId, false),
    clearCache,
  }
})
