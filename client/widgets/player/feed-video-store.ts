import { defineStore } from 'pinia'
import { computed, ref } from 'vue'
import { hasOverlay } from '../../core/navigation/back-dismiss.ts'

const FIRST_VOLUME = 0.5
const SLOWEST = 0.5
const FASTEST = 2
/**
 * Another clip only takes over if it is visible by this much more. Otherwise, two clips that are almost equally visible
 * would alternate with every pixel of scrolling.
 */
const TAKEOVER_MARGIN = 0.15

/**
 * What all clip players share: sound and speed as the player has set them, and which clip of a list plays by itself.
 */
export const useFeedVideoStore = defineStore('feed-video', () => {
  const mutedPreference = ref(true)
  const volumePreference = ref(FIRST_VOLUME)
  const playbackRatePreference = ref(1)
  const activeId = ref<string | null>(null)
  /** The visible share of each clip, in the order in which they became visible. */
  const candidates = new Map<string, number>()

  function recomputeActive() {
    let best: string | null = null
    for (const [id, fraction] of candidates) if (fraction > (candidates.get(best ?? '') ?? 0)) best = id

    const [activeFraction, bestFraction] = [activeId.value, best].map((id) => candidates.get(id ?? ''))
    if (activeFraction === undefined || (bestFraction ?? 0) - activeFraction >= TAKEOVER_MARGIN) activeId.value = best
  }

  function reportVisibility(id: string, fraction: number) {
    if (fraction > 0) candidates.set(id, fraction)
    else candidates.delete(id)
    recomputeActive()
  }

  return {
    mutedPreference,
    volumePreference,
    playbackRatePreference,
    activeId,
    isMuted: computed(() => mutedPreference.value),
    effectiveVolume: computed(() => (mutedPreference.value ? 0 : volumePreference.value)),
    /** No clip plays by itself while a dialog or viewer covers the page. */
    isActive: (id: string) => activeId.value === id && !hasOverlay.value,

    setMuted(muted: boolean) {
      mutedPreference.value = muted
      if (!muted && volumePreference.value === 0) volumePreference.value = FIRST_VOLUME
    },
    /** A volume of 0 mutes, and keeps the last volume for later. */
    setVolume(volume: number) {
      if (volume > 0) volumePreference.value = Math.min(1, volume)
      mutedPreference.value = volume <= 0
    },
    setPlaybackRate(rate: number) {
      playbackRatePreference.value = Math.min(FASTEST, Math.max(SLOWEST, rate))
    },

    reportVisibility,
    release: (id: string) => reportVisibility(id, 0),
    recomputeActive,
  }
})
