/*
 * Loads the open requests in both directions and answers them, keeping the lists right even if an
 * answer fails. `accept`, `decline` and `cancel` share `answer`, which takes the call and a check
 * of the follow status that tells whether the wish came true. A success hides the request at once
 * through `answered`, while a failure reads the status and the lists again.
 */
import { computed, reactive } from 'vue'
import { useI18n } from 'vue-i18n'
import { readAllPages } from '../../../../core/service/all-pages.ts'
import { readResult } from '../../../../core/service/quiet.ts'
import { useRead } from '../../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../../core/toast/use-kestova-toast.ts'
import { useConnectionStore } from '../../../../domain/connections/connection-store.ts'
import { type ConnectionRequest, useConnectionsApi } from '../../../../domain/connections/connections-api.ts'
import { type FollowStatus, useFollowStore } from '../../../../domain/follows/index.ts'

type Read = ReturnType<typeof useConnectionsApi>['getIncomingRequests']
/**
 * `idOf` is declared below, which works because `readAll` only runs later.
 */
const readAll = (read: Read) => readAllPages(async (page, size) => (await read(page, size)).content, idOf)
const idOf = ({ requestId }: ConnectionRequest) => requestId

/** Requests to follow that the player has received or sent. */
export function useRequests() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useConnectionsApi()
  const store = useConnectionStore()
  const follows = useFollowStore()

  async function readBoth() {
    // Both lists are read at the same time. If one fails, the whole read fails.
    const [incoming, sent] = await Promise.all([readAll(api.getIncomingRequests), readAll(api.getOutgoingRequests)])
    return { incoming, sent }
  }
  const read = useRead(() => readResult(readBoth(), 'Failed to load pending requests:'))

  const busy = reactive(new Set<string>())
  /** Requests that were answered here. A list that was requested before may still contain them. */
  const answered = reactive(new Set<string>())
  // The default covers the time before the first load, when there is no data.
  const openOf = (requests: readonly ConnectionRequest[] = []) =>
    requests.filter(({ requestId }) => !answered.has(requestId))

  async function answer(
    { requestId, userId }: ConnectionRequest,
    done: string,
    call: () => Promise<void>,
    isDone: (status: FollowStatus) => boolean,
  ) {
    // Ignores a second click on the same request. Others can be answered meanwhile, as `busy`
    // holds ids.
    if (busy.has(requestId)) return
    busy.add(requestId)
    try {
      await call()
      // Only after the call has succeeded, or a refused request would vanish from the list.
      answered.add(requestId)
      toast.showSuccess(t(`toast.follows.${done}`))
    } catch {
      // The request was answered elsewhere, or here although the answer was lost. Only the service knows.
      const [standing] = await Promise.all([follows.fetchStatus(userId), read.refresh()])
      follows.followRevision++
      // If accepting worked but its answer was lost, `followedBy` is true and the player sees a
      // success. Without a status it counts as an error.
      if (standing && isDone(standing)) toast.showSuccess(t(`toast.follows.${done}`))
      else toast.showError(t('toast.follows.error'))
    } finally {
      // After a failure this runs once the status and lists have been read, so the request stays
      // busy until then.
      busy.delete(requestId)
    }
  }

  // `reactive` unwraps the computed lists, so they are read without `.value`. Destructuring them
  // would give a list that no longer updates.
  return reactive({
    /** Oldest first. */
    incoming: computed(() =>
      openOf(read.data?.incoming).toSorted((one, other) => (one.createdAt < other.createdAt ? -1 : 1)),
    ),
    sent: computed(() => openOf(read.data?.sent)),
    read,
    busy,
    accept: (request: ConnectionRequest) =>
      answer(
        request,
        'requestApproved',
        () => store.acceptRequest(request.requestId, request.userId),
        ({ followedBy }) => followedBy,
      ),
    // Both conditions are needed: `followedBy` is also false while the request is still open.
    decline: (request: ConnectionRequest) =>
      answer(
        request,
        'requestDeclined',
        () => store.denyRequest(request.requestId, request.userId),
        ({ followedBy, incomingRequestId }) => !followedBy && incomingRequestId === null,
      ),
    cancel: (request: ConnectionRequest) =>
      answer(
        request,
        'requestCancelled',
        () => store.cancelRequest(request.requestId, request.userId),
        ({ following, outgoingRequestId }) => !following && outgoingRequestId === null,
      ),
  })
}
export type Requests = ReturnType<typeof useRequests>
