import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { defined, patched, type Patch } from '../../../../shared/defined.ts'
import type { VodSummary } from '../../../../shared/records/library.ts'
import type { MarkerSyncStatus, VodRecord } from '../../../../shared/records/vod.ts'
import type { ServerMoment } from '../../../../shared/service/streams.ts'
import { getBridge } from '../../../core/build.ts'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { streamSessionsApi } from '../stream-sessions-api.ts'
import { mergeMoments } from './stream-moments.ts'

/** The fields that the player can change here. All others only come from the host. */
type Edited = Pick<VodRecord, 'pins' | 'momentLabels' | 'cuts' | 'facecam'>

interface StreamSessionOptions {
  vod: () => VodSummary | undefined
  /** Whether the service can get the markers of the player's streams from Twitch. */
  readsTwitchMarkers: () => boolean
}

export type StreamSession = ReturnType<typeof useStreamSession>

/** The host's record of a stream recording, and what the service knows about the stream. */
export function useStreamSession({ vod, readsTwitchMarkers }: StreamSessionOptions) {
  const account = useAuthenticationStore()
  const record = shallowRef<VodRecord>()
  const serverMoments = shallowRef<readonly ServerMoment[]>([])
  const syncStatus = ref<MarkerSyncStatus>()
  const leaveListeners: (() => void)[] = []
  /** The record as the host has stored it. Refused changes return to this. */
  let stored: VodRecord | undefined
  let loads = 0

  async function readServerMoments(serverSessionId: string) {
    const sessions = streamSessionsApi()
    const known = await sessions.getStreamSessionMoments(serverSessionId)
    if (!readsTwitchMarkers()) return known
    const isAsked = await sessions.requestMarkerSync(serverSessionId).then(
      () => true,
      () => false,
    )
    return isAsked ? sessions.getStreamSessionMoments(serverSessionId) : known
  }

  /** Tells the host about markers from other sources, which it uses to name automatic clips. */
  function noteMarkers(known: VodRecord) {
    const markers = mergeMoments(known, serverMoments.value)
      .filter(({ source }) => source === 'twitch-marker')
      .map(({ id, offsetSec, label }) => defined({ id, offsetSec, label }))
    getBridge()
      ?.vod?.noteMarkers(known.id, markers, syncStatus.value)
      .catch(() => {})
  }

  async function load() {
    for (const listener of leaveListeners) listener()
    loads += 1
    const me = loads
    record.value = stored = syncStatus.value = undefined
    serverMoments.value = []
    const { sessionClientId } = vod() ?? {}
    const bridge = getBridge()?.vod
    if (!sessionClientId || !bridge) return

    const records = await bridge.list().catch(() => [])
    if (me !== loads) return
    record.value = stored = records.find((each) => each.sessionClientId === sessionClientId)
    syncStatus.value = record.value?.markerSyncStatus
    await askService()
  }

  async function askService() {
    const { serverSessionId } = vod() ?? {}
    const me = loads
    if (!record.value || !serverSessionId || !account.isAuthenticated) return
    const known = await readServerMoments(serverSessionId).catch(() => undefined)
    if (me !== loads || !known) return
    serverMoments.value = known.moments
    syncStatus.value = known.markerSyncStatus
    if (record.value) noteMarkers(record.value)
  }
  watch(() => vod()?.sessionClientId, load, { immediate: true })
  // The service may learn about the stream while its recording is open here.
  watch(() => vod()?.serverSessionId, askService)

  const stopListening = getBridge()?.vod?.onSessionUpdated((update) => {
    if (update.id !== record.value?.id) return
    const { pins, momentLabels, cuts, facecam } = record.value
    stored = update
    record.value = patched(update, { pins, momentLabels, cuts, facecam: facecam ?? update.facecam })
  })
  onScopeDispose(() => {
    for (const listener of leaveListeners) listener()
    loads += 1
    stopListening?.()
  })

  const latestEdit = new Map<string, number>()
  let edits = 0

  /** Shows a change at once, and undoes it if the host refuses it. */
  async function edit(change: Patch<Edited>, send: (id: string) => Promise<VodRecord | undefined>): Promise<boolean> {
    const before = record.value
    if (!before) return false
    edits += 1
    const me = edits
    const fields = Object.keys(change) as (keyof Edited)[]
    for (const field of fields) latestEdit.set(field, me)
    record.value = patched<VodRecord>(before, change)
    const answer = await send(before.id).catch(() => undefined)
    if (record.value?.id !== before.id) return answer !== undefined
    stored = answer ?? stored
    const settled = fields.filter((field) => latestEdit.get(field) === me)
    record.value = patched(record.value, Object.fromEntries(settled.map((field) => [field, stored?.[field]])))
    return answer !== undefined
  }

  return {
    record,
    serverMoments,
    syncStatus,
    edit,
    /** The listener runs before the record is replaced by another one. */
    beforeLeave: (listener: () => void) => void leaveListeners.push(listener),
  }
}
