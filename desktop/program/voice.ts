import { join } from 'node:path'
import { settings as settingsFamily } from '../../shared/bridge/settings.ts'
import { createListeningModels } from '../media/listening/listening-models.ts'
import { startPhraseThread } from '../voice/phrase-thread.ts'
import { createVoiceClipListener } from '../voice/voice-clip.ts'
import { openWakeWordWindow } from '../voice/wake-word-window.ts'
import type { CapturePart } from './capture.ts'
import type { Host } from './host.ts'

/** Clips that the player asks for aloud. */
export function createVoicePart(
  { runtime, configuration, settings }: Host,
  { recorder, takeSpokenClip }: Pick<CapturePart, 'recorder' | 'takeSpokenClip'>,
) {
  const models = createListeningModels({
    folder: join(runtime.app.folders.userData, 'social-models'),
    baseUrl: configuration.listeningModelUrl,
  })
  const isOffered = models.isNamed('phrase')

  const microphone = () => settings.get('microphoneDeviceId') ?? ''

  const listener = createVoiceClipListener({
    wanted: () => isOffered && settings.get('voiceClipEnabled') && settings.get('clippingEnabled'),
    ensureFiles: () =>
      models.ensure(['melspectrogram', 'embedding', 'phrase'], {
        onDownload: (file) => console.log(`[voice-clip] downloading ${file}`),
      }),
    microphoneAccess: () => runtime.system.deviceAccess('microphone'),
    microphone,
    async microphoneLabel() {
      const chosen = microphone()
      const microphones = chosen ? await recorder()?.listMicrophones() : []
      return microphones?.find(({ id }) => id === chosen)?.name ?? ''
    },
    startListener: (listeners) => startPhraseThread(models, listeners),
    openWindow: (label, listeners) => openWakeWordWindow(runtime.windows, label, listeners),
    onDetected: () => void takeSpokenClip(),
    onStatus: (status) => runtime.bridge.send(settingsFamily.onVoiceClipStatus, status),
  })

  return {
    voiceClip: { isOffered, refresh: listener.refresh, status: listener.status },
    /** Once the recorder has started. */
    start() {
      recorder()?.onArmedChange(listener.setArmed)
      listener.setArmed(recorder()?.isBufferArmed() ?? false)
      listener.refresh()
    },
    stops: { voiceClip: listener.stop },
  }
}
