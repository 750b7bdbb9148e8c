import { defineStore } from 'pinia'
import { ref } from 'vue'
import { readResult } from '../../core/service/quiet.ts'
import { onSessionEnd } from '../../core/session/teardown.ts'
import { useFollowStore } from '../follows/index.ts'
import { useConnectionsApi } from './connections-api.ts'

/** Requests to follow, and friendships. What changes here is settled with the follow states that screens show. */
export const useConnectionStore = defineStore('connection', () => {
  const api = useConnectionsApi()
  const follows = useFollowStore()
  /** How many players wait for an answer. */
  const pendingIncomingCount = ref(0)
  /** Only the newest count is taken, and none after a sign-out. */
  let question = 0

  async function fetchPendingIncomingCount() {
    const asked = ++question
    const answer = await readResult(api.getIncomingRequestCount(), 'Failed to fetch pending incoming count:')
    if (asked === question && answer.status === 'ok') pendingIncomingCount.value = answer.data
  }

  const incrementPendingCount = () => void pendingIncomingCount.value++
  function decrementPendingCount() {
    if (pendingIncomingCount.value > 0) pendingIncomingCount.value--
  }

  async function acceptRequest(requestId: string, userId: string) {
    await api.acceptRequest(requestId)
    follows.settle(userId, { followedBy: true, incomingRequestId: null })
    decrementPendingCount()
  }

  async function denyRequest(requestId: string, userId: string) {
    await api.denyRequest(requestId)
    follows.refresh(userId)
    decrementPendingCount()
  }

  async function cancelRequest(requestId: string, userId: string) {
    await api.cancelRequest(requestId)
    follows.refresh(userId)
  }

  /** The other one goes on following. */
  async function removeConnection(userId: string) {
    await api.removeConnection(userId)
    follows.settle(userId, { following: false })
  }

  function clearCache() {
    question++
    pendingIncomingCount.value = 0
    follows.clearCache()
  }
  onSessionEnd('connections', clearCache)

  return {
    pendingIncomingCount,
    fetchPendingIncomingCount,
    incrementPendingCount,
    decrementPendingCount,
    acceptRequest,
    denyRequest,
    cancelRequest,
    removeConnection,
    clearCache,
  }
})
