/*
 * Exposes single settings of the streaming store as reactive objects with a `value` to read and a
 * `change` to call. The value is computed from the store, so a change shows only once the store
 * holds it.
 */
import { computed, reactive } from 'vue'
import type { StreamCaptureSettings } from '../../../../shared/bridge/obs.ts'
import type { VodSettings } from '../../../../shared/bridge/vod.ts'
import { useStreamingState } from '../../../domain/streaming/streaming-state.ts'

/** Settings for streams, in the form that `SettingRow` needs. */
export function useStreamSettings() {
  const streaming = useStreamingState()

  const ofCapture = <Name extends keyof StreamCaptureSettings>(name: Name) =>
    reactive({
      value: computed(() => streaming.captureSettings?.[name]),
      // The patch holds just this one key, so the other settings aren't sent along.
      change: (wanted: StreamCaptureSettings[Name]) => streaming.updateCaptureSettings({ [name]: wanted }),
    })
  const ofVods = <Name extends keyof VodSettings>(name: Name) =>
    reactive({
      value: computed(() => streaming.vodSettings?.[name]),
      change: (wanted: VodSettings[Name]) => streaming.updateVodSettings({ [name]: wanted }),
    })
  return { streaming, ofCapture, ofVods }
}
