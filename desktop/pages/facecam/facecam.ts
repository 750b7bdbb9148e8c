/*
 * Records a camera, with a microphone if one is asked for, and sends the recording to the host in
 * pieces. The query names the wanted devices, picture size and piece length; the bridge chooses
 * among the devices found. Then recordPieces cuts the stream, and its callbacks report the start,
 * each piece and failures over the bridge.
 */
import type { PageApi } from '../../../shared/bridge/define.ts'
import type { facecamAPI } from '../../../shared/bridge/small-windows.ts'
import { recordPieces } from './record-pieces.ts'

declare global {
  interface Window {
    facecamAPI: PageApi<typeof facecamAPI>
  }
}

const bridge = window.facecamAPI
const query = new URLSearchParams(location.search)
const textOf = (name: string) => query.get(name) ?? ''

/** Cameras or microphones. The browser only tells their names after one of them has been opened. */
async function devicesOf(kind: 'videoinput' | 'audioinput', wantedLabel: string) {
  const list = async () => (await navigator.mediaDevices.enumerateDevices()).filter((device) => device.kind === kind)
  const devices = await list()
  if (!bridge.needsLabels(devices, wantedLabel)) return devices
  const any = await navigator.mediaDevices.getUserMedia(kind === 'videoinput' ? { video: true } : { audio: true })
  // The stream was opened only to reveal the names, so its devices are released before the list is
  // read again.
  for (const track of any.getTracks()) track.stop()
  return list()
}

async function findCamera(): Promise<MediaTrackConstraints> {
  const wanted = { label: textOf('deviceLabel'), deviceId: textOf('deviceId') }
  const deviceId = bridge.chooseCamera(await devicesOf('videoinput', wanted.label), wanted)
  const size = { width: Number(textOf('width')), height: Number(textOf('height')) }
  // With exact, opening fails rather than falling back to another camera. Without an id, the
  // browser picks one.
  return { ...size, ...(deviceId !== undefined && { deviceId: { exact: deviceId } }) }
}

/** The microphone without any processing, because its recording is compared with the clip's sound. */
async function findMicrophone(): Promise<MediaTrackConstraints | false> {
  const label = textOf('microphoneLabel')
  if (textOf('microphone') !== '1' || label === '') return false
  const deviceId = bridge.chooseMicrophone(await devicesOf('audioinput', label), label)
  // A microphone that isn't found doesn't stop the recording; the camera is recorded without
  // sound.
  if (deviceId === undefined) return false
  return { deviceId: { exact: deviceId }, echoCancellation: false, noiseSuppression: false, autoGainControl: false }
}

async function record() {
  const stream = await navigator.mediaDevices.getUserMedia({ video: await findCamera(), audio: await findMicrophone() })
  const [camera] = stream.getVideoTracks()
  const [microphone] = stream.getAudioTracks()
  const recording = recordPieces(stream, {
    pieceMs: Number(textOf('segmentMs')),
    onStarted: () => void bridge.ready(camera?.label ?? '', textOf('deviceLabel'), microphone?.label ?? ''),
    onPiece: ({ startedAtMs, durationMs, data }) => bridge.segment(startedAtMs, durationMs, data),
    onFailed: (error) => void bridge.failed('recording-failed', String(error)),
  })
  bridge.onFlush(recording.flush)
  camera?.addEventListener('ended', async () => {
    // The last piece must be handed over before the host hears that the camera is gone.
    await recording.end()
    await bridge.failed('camera-ended', camera.label)
  })
}

// Failures while listing or choosing devices, or opening the microphone, also arrive under this
// code.
record().catch((error: unknown) => bridge.failed('camera-not-opened', String(error)))
