/*
 * Keeps the last known status, detection and capture settings of OBS in refs, filled by answers of
 * the host and by the status events it sends. Answers that go through `keep` leave their ref as it
 * was when they fail, and without a host the operations ask for nothing.
 */
import { computed, shallowRef } from 'vue'
import type {
  ObsConnectRequest,
  ObsDetection,
  ObsEncoderSwitch,
  ObsStatus,
  StreamCaptureSettings,
} from '../../../shared/bridge/obs.ts'
import type { ElectronApi } from '../../../shared/bridge/index.ts'
import { keep, orNothing } from './answers.ts'

/** OBS as the host follows it. */
export function createObsState(host: ElectronApi['obs']) {
  const obs = shallowRef<ObsStatus | null>(null)
  const detection = shallowRef<ObsDetection | null>(null)
  const captureSettings = shallowRef<StreamCaptureSettings | null>(null)
  let isSubscribed = false

  const obsConnected = computed(() => obs.value?.state === 'connected')

  const readCaptureSettings = () => keep(captureSettings, host?.getSettings())
  async function updateCaptureSettings(patch: Partial<StreamCaptureSettings>) {
    await keep(captureSettings, host?.setSettings(patch))
  }

  // Returns null when the call failed, though `obs` keeps its older status. Detection is read
  // again in both cases, and the caller waits for it.
  async function takeStatus(answer: Promise<ObsStatus> | undefined): Promise<ObsStatus | null> {
    const status = (await orNothing(answer)) ?? null
    if (status) obs.value = status
    await keep(detection, host?.detect())
    return status
  }

  return {
    state: {
      obs,
      detection,
      captureSettings,
      obsConnected,
      live: computed(() => obsConnected.value && obs.value?.streaming === true),
    },

    refresh: () => Promise.all([keep(obs, host?.status()), keep(detection, host?.detect()), readCaptureSettings()]),

    operations: {
      /** Follows OBS from the first call on, for as long as the page lives. */
      ensureObsSubscribed() {
        if (isSubscribed || !host) return
        isSubscribed = true
        host.onStatusChanged((status) => {
          // Has to be worked out before `obs` takes the new status: `obsConnected` is computed
          // from it, so afterwards the step to connected could no longer be seen.
          const isNew = status.state === 'connected' && !obsConnected.value
          obs.value = status
          if (isNew) void keep(detection, host.detect())
        })
        // An event may arrive before this first answer. `??=` fills only an empty ref, so the
        // answer can't replace what the event told.
        void orNothing(host.status())?.then((status) => (obs.value ??= status ?? null))
      },

      /** Without a port or password, with those that the host knows. */
      async connectObs(explicit: ObsConnectRequest = {}): Promise<ObsStatus | null> {
        // The host connects only while it may capture streams.
        if (!captureSettings.value?.captureEnabled) await updateCaptureSettings({ captureEnabled: true })
        return takeStatus(host?.connect(explicit))
      },
      disconnectObs: (forget = false) => takeStatus(host?.disconnect({ forget })),
      readCaptureSettings,
      updateCaptureSettings,

      async switchToStreamEncoder(): Promise<ObsEncoderSwitch | undefined> {
        // A rejection reaches the caller here; `useStreamingEncoderMode` catches it and shows its
        // failure text.
        const answer = await host?.useStreamEncoder()
        if (answer) obs.value = answer.status
        return answer
      },
    },
  }
}
