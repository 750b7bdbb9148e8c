import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { getBridge } from '../../core/build.ts'
import { getTwitchStatus, type TwitchStatus } from '../integrations/integrations-api.ts'
import { orNothing } from './answers.ts'
import { createObsState } from './obs-state.ts'
import { createVodState } from './vod-state.ts'

/**
 * The player's streaming as the host and the service know it, the same on every screen. Where no streams can be
 * recorded it stays empty, and its operations do nothing.
 */
export const useStreamingState = defineStore('streaming', () => {
  const bridge = getBridge()
  const available = bridge?.obs !== undefined && bridge.vod !== undefined
  const program = createObsState(available ? bridge.obs : undefined)
  const recordings = createVodState(available ? bridge.vod : undefined)

  const twitch = shallowRef<TwitchStatus | null>(null)
  const twitchLoading = ref(false)
  let twitchUserId: string | undefined

  async function refreshTwitch(userId: string | undefined) {
    if (!available) return
    if (userId !== twitchUserId) twitch.value = null
    twitchUserId = userId
    twitchLoading.value = userId !== undefined
    if (!userId) return
    const status = await orNothing(getTwitchStatus(userId))
    if (twitchUserId !== userId) return // someone else has signed in meanwhile
    if (status) twitch.value = status
    twitchLoading.value = false
  }

  return {
    available,
    twitch,
    twitchLoading,
    /** The service decides who may record streams. */
    vodImportEnabled: computed(() => available && twitch.value?.vodImportEnabled === true),
    ...program.state,
    ...recordings.state,

    refreshTwitch,
    twitchUserId: () => twitchUserId,
    refreshDesktop: () => Promise.all([program.refresh(), recordings.refresh()]),
    /** Follows OBS and the recordings from the first call on, for as long as the page lives. */
    ensureSubscribed() {
      program.operations.ensureObsSubscribed()
      recordings.subscribe()
    },
    ...program.operations,
    ...recordings.operations,
  }
})
