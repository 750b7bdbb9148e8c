import { obs } from '../../shared/bridge/obs.ts'
import { startService } from '../shell/start/start-service.ts'
import { createBroadcastMemory } from '../streams/obs/broadcast-memory.ts'
import { createObsBridge } from '../streams/obs/obs-bridge.ts'
import { createObsCredentialStore } from '../streams/obs/obs-credentials.ts'
import { createObsHandlers } from '../streams/obs/obs-handlers.ts'
import { readObsWebSocketConfig } from '../streams/obs/obs-settings.ts'
import type { Host } from './host.ts'

export type ObsPart = ReturnType<typeof createObsPart>

/** The program that the player streams with: whether it streams and records, and what troubles it. */
export function createObsPart({ runtime, settings, texts, mainWindow }: Host) {
  const { app, bridge, notices, secrets } = runtime
  const { userData } = app.folders

  const credentials = createObsCredentialStore({ folder: userData, secrets })
  const source = createObsBridge({
    settings: settings.streamCapture,
    readConfig: readObsWebSocketConfig,
    credentials,
    memory: createBroadcastMemory({ folder: userData }),
    texts,
  })
  source.onStatusChanged((status) => bridge.send(obs.onStatusChanged, status))
  source.onHealthWarning((warning) => {
    bridge.send(obs.onHealthWarning, warning)
    notices.show({
      title: 'Kestova',
      body: warning.message,
      onClick() {
        void mainWindow.bringForward()
        bridge.send(obs.onHealthWarningClicked, warning.kind)
      },
    })
  })

  return {
    source,
    isStreaming: () => source.status().streaming,
    /** The stream's recording holds everything that automatic clips would show. */
    pausesAutoClips() {
      const { recording, streaming } = source.status()
      return recording && streaming && settings.get('autoClipPauseDuringVod')
    },
    start: () => startService('[obs] failed to start the OBS bridge', source.start),
    stops: { obs: source.stop },
    handlers: { obs: createObsHandlers({ bridge: source, credentials, settings }) },
  }
}
