import type { PageApi } from '../../../shared/bridge/define.ts'
import type { wakeWordAPI } from '../../../shared/bridge/small-windows.ts'
import samplerAddress from './sampler.ts?worker&url'

declare global {
  interface Window {
    wakeWordAPI: PageApi<typeof wakeWordAPI>
  }
}

const bridge = window.wakeWordAPI
/** This page plays no sound. Without a sound output, the browser needs much less processor time. */
const SOUND = { sampleRate: 16_000, latencyHint: 'playback', sinkId: { type: 'none' } } as const
/** No processing: what makes calls clearer would change the spoken words, and make the game's own sound quieter. */
const UNCHANGED = { echoCancellation: false, noiseSuppression: false, autoGainControl: false }

async function openMicrophone() {
  const wanted = new URLSearchParams(location.search).get('microphoneLabel') ?? ''
  const devices = await navigator.mediaDevices.enumerateDevices()
  const microphones = devices.filter(({ kind }) => kind === 'audioinput')
  const deviceId = bridge.chooseMicrophone(microphones, wanted)
  return navigator.mediaDevices.getUserMedia({
    audio: { ...UNCHANGED, channelCount: 1, ...(deviceId && { deviceId: { exact: deviceId } }) },
  })
}

function fail(error: unknown) {
  const { name, message } = error instanceof Error ? error : { name: 'unknown', message: String(error) }
  void bridge.failed(name, message)
}

async function listen() {
  const stream = await openMicrophone()
  const [track] = stream.getAudioTracks()
  const context = new AudioContext(SOUND)
  // If the microphone is unplugged, starts again with another one.
  track?.addEventListener('ended', () => void context.close().then(listen).catch(fail))
  await context.audioWorklet.addModule(samplerAddress)
  const sampler = new AudioWorkletNode(context, 'sampler', {
    numberOfOutputs: 0,
    channelCount: 1,
    channelCountMode: 'explicit',
  })
  sampler.port.addEventListener(
    'message',
    ({ data }: MessageEvent<ArrayBuffer>) => void bridge.audio(new Uint8Array(data)),
  )
  sampler.port.start()
  context.createMediaStreamSource(stream).connect(sampler)
  await context.resume()
  await bridge.ready(track?.label ?? '')
}

listen().catch(fail)
