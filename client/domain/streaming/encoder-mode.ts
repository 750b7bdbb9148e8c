import { computed, ref } from 'vue'
import type { ObsStatus } from '../../../shared/bridge/obs.ts'
import { useStreamingState } from './streaming-state.ts'

/** Texts on how OBS encodes its recording, and whether it could be cheaper. */
export const encoderHintKeys = {
  shared: 'desktop.settings.streaming.encoder.shared',
  separate: 'desktop.settings.streaming.encoder.separate',
  'separate-live': 'desktop.settings.streaming.encoder.separateLive',
  custom: 'desktop.settings.streaming.encoder.custom',
  'restart-pending': 'desktop.settings.streaming.encoder.restartPending',
} as const
export type ObsEncoderMode = keyof typeof encoderHintKeys

const WARNING = { name: 'tabler-alert-triangle', color: 'text-warning' }
const icons: Readonly<Partial<Record<ObsEncoderMode, typeof WARNING>>> = {
  shared: { name: 'tabler-circle-check', color: 'text-success' },
  'restart-pending': { name: 'tabler-refresh', color: 'text-warning' },
}

export function obsEncoderMode(status: ObsStatus | null | undefined): ObsEncoderMode | undefined {
  if (status?.state !== 'connected') return undefined
  // OBS locks the setting while it is live.
  const isLocked = status.streaming || status.recording
  return status.recordEncoder === 'separate' && isLocked ? 'separate-live' : status.recordEncoder
}

/** How much work recording makes for this machine, and the way to make it less. */
export function useStreamingEncoderMode() {
  const streaming = useStreamingState()
  const switching = ref(false)
  const failed = ref(false)

  const state = computed(() => obsEncoderMode(streaming.obs))
  const switchDisabled = computed(() => switching.value || state.value === 'separate-live')

  return {
    state,
    /** Missing while nothing is known of OBS. */
    hintKey: computed(() => {
      if (failed.value) return 'desktop.settings.streaming.encoder.failed'
      return state.value && encoderHintKeys[state.value]
    }),
    canSwitch: computed(() => state.value === 'separate' || state.value === 'separate-live'),
    switchDisabled,
    switching,
    statusIcon: computed(() => (state.value && icons[state.value]) ?? WARNING),
    async switchEncoder() {
      if (switchDisabled.value) return
      switching.value = true
      failed.value = false
      try {
        const answer = await streaming.switchToStreamEncoder()
        // What else keeps OBS from it, its status explains.
        failed.value = answer?.reason === 'failed'
      } catch {
        failed.value = true
      }
      switching.value = false
    },
  }
}
