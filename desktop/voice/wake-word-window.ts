/*
 * Passes what a hidden page reports on to the caller's microphone listeners, replacing values of
 * the wrong type with fallbacks and ignoring audio that isn't bytes.
 */
import type { Handlers } from '../../shared/bridge/define.ts'
import type { wakeWordAPI } from '../../shared/bridge/small-windows.ts'
import type { Windows } from '../runtime/runtime.ts'
import type { MicrophoneListeners } from './voice-clip.ts'

const textOr = <Other>(value: unknown, other: Other) => (typeof value === 'string' ? value : other)

/** Opens a page that nobody sees and that hears the microphone alone. */
export function openWakeWordWindow(
  windows: Pick<Windows, 'open'>,
  microphoneLabel: string,
  { pageReady, pageFailed, audio }: MicrophoneListeners,
): { close(): void } {
  const answers: Handlers<typeof wakeWordAPI> = {
    ready: (label) => pageReady(textOr(label, '')),
    failed: (reason, detail) => pageFailed(textOr(reason, 'unknown'), textOr(detail, undefined)),
    audio(samples: unknown) {
      if (!(samples instanceof Uint8Array)) return
      // Two bytes make a sample, and Int16Array throws on an odd length, so a single last byte is
      // dropped: 641 bytes become 640, or 320 samples. For a plain Uint8Array, slice also copies,
      // so the buffer holds these bytes alone and starts at the first sample.
      const wholeSamples = samples.slice(0, samples.length - (samples.length % 2))
      audio(new Int16Array(wholeSamples.buffer))
    },
  }
  const window = windows.open({
    name: 'wake-word',
    path: `/pages/wake-word.html?${new URLSearchParams({ microphoneLabel })}`,
    bridge: 'wakeWordAPI',
    answers,
    captureDevices: 'microphone',
    width: 320,
    height: 240,
    frameless: true,
    focusable: false,
    skipTaskbar: true,
  })
  window.on('load-failed', ({ description }) => pageFailed('load-failed', description))
  return window
}
