import { computed, watch } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { useIntegrationConnect } from '../../../domain/integrations/integration-connect.ts'
import { useStreamingState } from '../../../domain/streaming/streaming-state.ts'

/** The player's streams on the library page, and the accounts that can be linked there. */
export function useStreams() {
  const session = useAuthenticationStore()
  const state = useStreamingState()
  const accounts = useIntegrationConnect({ onUserRefreshed: ({ userId }) => state.refreshTwitch(userId) })

  watch(() => session.currentUser?.userId, state.refreshTwitch, { immediate: true })
  state.ensureSubscribed()
  void state.refreshDesktop()

  return {
    state,
    accounts,
    /** The stream that is being recorded, until its first file is in the library. */
    live: computed(() => {
      const { live, obs, vods } = state
      if (!live || !obs?.recording) return undefined
      const vod = vods.find(({ sessionClientId }) => sessionClientId === obs.sessionClientId)
      return vod && vod.segments.length > 0 ? undefined : { startedMs: vod?.streamStartedMs }
    }),
  }
}
export type Streams = ReturnType<typeof useStreams>
