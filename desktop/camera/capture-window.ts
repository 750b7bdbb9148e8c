import type { Handlers } from '../../shared/bridge/define.ts'
import { facecamAPI } from '../../shared/bridge/small-windows.ts'
import type { BridgeHost, Windows } from '../runtime/runtime.ts'
import type { CameraPiece } from './footage.ts'

/** What the page is to record. Empty labels leave the choice to the system. */
export interface WantedDevices {
  deviceId: string
  deviceLabel: string
  microphone: boolean
  microphoneLabel: string
}

export interface CaptureWindowListeners {
  onPiece(piece: CameraPiece): Promise<void>
  /** The camera and the microphone that the page records; empty names when it records none. */
  onReady(label: string, microphone: string): void
  onFailed(reason: string, detail?: string): void
  /** It has closed or crashed by itself. */
  onGone(): void
}

/** The page that records the camera, in a window that nobody sees. */
export interface CaptureWindow {
  /** Has the page hand over at once what it is recording. */
  flush(): void
  /** No listener is called any more. */
  close(): Promise<void>
}

const NAME = 'facecam'
const WIDTH = 640
const HEIGHT = 480
const SEGMENT_MS = 5000

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const isPositive = (value: unknown) => Number.isFinite(value) && (value as number) > 0

export function openCaptureWindow(
  { windows, bridge }: { windows: Pick<Windows, 'open'>; bridge: Pick<BridgeHost, 'send'> },
  { deviceId, deviceLabel, microphone, microphoneLabel }: WantedDevices,
  listeners: CaptureWindowListeners,
): CaptureWindow {
  let isClosing = false

  const answers: Handlers<typeof facecamAPI> = {
    async segment(startedAtEpochMs, durationMs, data) {
      if (isClosing || !isPositive(startedAtEpochMs) || !isPositive(durationMs) || !(data instanceof Uint8Array)) return
      await listeners.onPiece({ startedAtEpochMs, durationMs, data })
    },
    ready(label, _requested, heard) {
      if (!isClosing) listeners.onReady(text(label), text(heard))
    },
    failed(reason, detail) {
      if (!isClosing) listeners.onFailed(text(reason) || 'unknown', text(detail) || undefined)
    },
  }
  const query = new URLSearchParams({
    deviceId,
    deviceLabel,
    microphone: microphone ? '1' : '0',
    microphoneLabel,
    segmentMs: String(SEGMENT_MS),
    width: String(WIDTH),
    height: String(HEIGHT),
  })
  const window = windows.open({
    name: NAME,
    path: `/pages/facecam.html?${query}`,
    bridge: 'facecamAPI',
    answers,
    captureDevices: 'camera',
    width: WIDTH,
    height: HEIGHT,
    frameless: true,
    focusable: false,
    skipTaskbar: true,
  })
  window.on('load-failed', ({ description }) => answers.failed('load-failed', description)) // or it has crashed
  window.on('closed', () => {
    if (!isClosing) listeners.onGone()
  })

  return {
    flush: () => bridge.send(facecamAPI.onFlush, undefined, NAME),
    close() {
      isClosing = true
      return window.close()
    },
  }
}
