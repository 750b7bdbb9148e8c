/*
 * Remembers the clip to be searched, asks for a search mode if none has been chosen, and then
 * starts the search on the stream record of the same session.
 */
import { computed, ref, shallowRef } from 'vue'
import type { SocialScanMode } from '../../../../shared/bridge/vod.ts'
import type { LibraryClip } from '../../../../shared/records/library.ts'
import { getBridge } from '../../../core/build.ts'
import type { Streams } from './use-streams.ts'

/**
 * Searches stream recordings for laughter and talk. The first time, the player chooses whether this PC or the service
 * does it.
 */
export function useSocialSearch({ state }: Pick<Streams, 'state'>) {
  const host = getBridge()?.vod
  const clip = shallowRef<LibraryClip>()
  const isAsking = ref(false)

  async function start() {
    const vod = state.vods.find(({ sessionClientId }) => sessionClientId === clip.value?.vod?.sessionClientId)
    if (vod) await host?.findSocialMoments(vod.id)
  }

  return {
    isAsking,
    durationSeconds: computed(() => clip.value?.durationSec ?? 0),
    async search(wanted: LibraryClip) {
      clip.value = wanted
      // Only null means that nothing was chosen yet. Without a bridge the value is undefined, so
      // no question appears.
      if ((await host?.socialScanMode()) === null) isAsking.value = true
      else await start()
    },
    async choose(socialScanMode: SocialScanMode) {
      // Waits for the settings first, so that the search begins after the mode was handed over.
      await state.updateVodSettings({ socialScanMode })
      await start()
    },
  }
}
