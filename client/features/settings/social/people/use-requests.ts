import { computed, reactive, ref, shallowRef } from 'vue'
import { useI18n } from 'vue-i18n'
import { readAllPages } from '../../../../core/service/all-pages.ts'
import { failureText } from '../../../../core/service/http.ts'
import { useKestovaToast } from '../../../../core/toast/use-kestova-toast.ts'
import { useConnectionStore } from '../../../../domain/connections/connection-store.ts'
import { type ConnectionRequest, useConnectionsApi } from '../../../../domain/connections/connections-api.ts'
import { type FollowStatus, useFollowStore } from '../../../../domain/follows/index.ts'

type Read = ReturnType<typeof useConnectionsApi>['getIncomingRequests']
const readAll = (read: Read) => readAllPages(async (page, size) => (await read(page, size)).content, idOf)
const idOf = ({ requestId }: ConnectionRequest) => requestId

/** Who waits for the player's answer, and whose answer the player waits for. */
export function useRequests() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const api = useConnectionsApi()
  const store = useConnectionStore()
  const follows = useFollowStore()

  const incoming = shallowRef<readonly ConnectionRequest[]>([])
  const sent = shallowRef<readonly ConnectionRequest[]>([])
  const status = ref<'loading' | 'error' | 'done'>('loading')
  let question = 0

  async function load() {
    const asked = ++question
    status.value = 'loading'
    try {
      const answers = await Promise.all([readAll(api.getIncomingRequests), readAll(api.getOutgoingRequests)])
      if (asked !== question) return
      ;[incoming.value, sent.value] = answers
      status.value = 'done'
    } catch (error) {
      console.error('Failed to load pending requests:', failureText(error))
      if (asked === question) status.value = 'error'
    }
  }

  const busy = reactive(new Set<string>())
  /** Answered here. A list that was on its way meanwhile may still have them. */
  const settled = reactive(new Set<string>())
  const openOf = (requests: readonly ConnectionRequest[]) => requests.filter(({ requestId }) => !settled.has(requestId))

  async function answer(
    { requestId, userId }: ConnectionRequest,
    done: string,
    call: () => Promise<void>,
    isDone: (status: FollowStatus) => boolean,
  ) {
    if (busy.has(requestId)) return
    busy.add(requestId)
    try {
      await call()
      settled.add(requestId)
      toast.showSuccess(t(`toast.follows.${done}`))
    } catch {
      // Settled elsewhere, or here though the answer was lost: only the service knows.
      const [standing] = await Promise.all([follows.fetchStatus(userId), load()])
      follows.followRevision++
      if (standing && isDone(standing)) toast.showSuccess(t(`toast.follows.${done}`))
      else toast.showError(t('toast.follows.error'))
    } finally {
      busy.delete(requestId)
    }
  }

  return reactive({
    /** Who has waited longest stands first. */
    incoming: computed(() =>
      openOf(incoming.value).toSorted((one, other) => (one.createdAt < other.createdAt ? -1 : 1)),
    ),
    sent: computed(() => openOf(sent.value)),
    status,
    load,
    busy,
    accept: (request: ConnectionRequest) =>
      answer(
        request,
        'requestApproved',
        () => store.acceptRequest(request.requestId, request.userId),
        ({ followedBy }) => followedBy,
      ),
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
