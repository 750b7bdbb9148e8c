import { settings as settingsFamily } from '../../shared/bridge/settings.ts'
import { lacksModelRuntime } from '../media/listening/model-runtime.ts'
import { startPhraseThread } from '../voice/phrase-thread.ts'
import { createVoiceClipListener } from '../voice/voice-clip.ts'
import { openWakeWordWindow } from '../voice/wake-word-window.ts'
import type { CapturePart } from './capture.ts'
import type { Host } from './host.ts'

/** Clips that the player asks for aloud. */
export function createVoicePart(
  { runtime, listeningModels: models, settings }: Host,
  { recorder, takeSpokenClip }: Pick<CapturePart, 'recorder' | 'takeSpokenClip'>,
) {
  const isOffered = models.isNamed('phrase')

  const listener = createVoiceClipListener({
    wanted: () => isOffered && settings.get('voiceClipEnabled') && settings.get('clippingEnabled'),
    lacksRuntime: lacksModelRuntime,
    ensureFiles: () =>
      models.ensure(['melspectrogram', 'embedding', 'phrase'], {
        onDownload: (file) => console.log(`[voice-clip] downloading ${file}`),
      }),
    microphoneAccess: () => runtime.system.deviceAccess('microphone'),
    microphone: () => settings.get('microphoneDeviceId') ?? '',
    microphoneLabel: async () => (await recorder()?.chosenMicrophoneName()) ?? '',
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
