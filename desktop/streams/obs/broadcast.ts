import { randomUUID } from 'node:crypto'
import type { StreamCaptureSettings } from '../../../shared/bridge/obs.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { createNews } from '../news.ts'
import type { CameraChange, FinishedRecording, StreamEnd, StreamStart } from '../stream-events.ts'
import { watchCamera } from './camera-watch.ts'
import type { ObsClient } from './obs-client.ts'
import type { ObsAnswer } from './obs-protocol.ts'
import type { ObsStatusBoard } from './obs-status.ts'
import { createRecordingLog, type RecordingLog } from './recording-log.ts'
import type { RecordingSetup } from './recording-setup.ts'

const RESUME_WINDOW_MS = 120_000

interface StreamSession {
  id: string
  startedMs: number
  /** Null while it is live. Once it has ended it stays for as long as its recording runs. */
  endedMs: number | null
}

interface RunningRecording {
  log: RecordingLog
  startedByKestova: boolean
}

interface Connection {
  client: ObsClient
  setup: RecordingSetup
}

/**
 * Turns what OBS does into streams and recordings. Both may outlive a connection: whatever still runs when OBS is
 * reached again goes on under its old name.
 */
export function createBroadcast({
  status,
  settings,
}: {
  status: ObsStatusBoard
  settings: () => StreamCaptureSettings
}) {
  const started = createNews<StreamStart>()
  const stopped = createNews<StreamEnd>()
  const recordingFinished = createNews<FinishedRecording>()
  const cameraChanged = createNews<CameraChange>()

  let connection: Connection | undefined
  let session: StreamSession | undefined
  let recording: RunningRecording | undefined
  /** `StartRecord` was sent, and OBS has not told of the recording yet. */
  let isStarting = false
  let camera: ReturnType<typeof watchCamera> | undefined
  /** What ran when the connection was lost. */
  let dropped: { atMs: number; session: StreamSession | undefined; recording: RunningRecording | undefined } | undefined

  const isLive = () => session?.endedMs === null

  const showStatus = () =>
    status.change({
      streaming: isLive(),
      recording: recording !== undefined,
      recordingStartedByKestova: recording?.startedByKestova ?? false,
      sessionClientId: session?.id ?? null,
    })

  /** A failure that a closed connection explains is none. */
  async function ask(what: string, request: (client: ObsClient) => Promise<unknown>) {
    if (!connection) return
    const { client } = connection
    try {
      await request(client)
    } catch (error) {
      if (!client.isOpen) return
      console.warn(`[obs] ${what} failed: ${messageOf(error)}`)
      status.change({ lastError: 'request-failed' })
    }
  }

  const startRecording = () =>
    ask('StartRecord', async (client) => {
      const { outputActive } = await client.call('GetRecordStatus')
      if (outputActive) return console.log('[obs] OBS is already recording; leaving it alone')
      isStarting = true
      try {
        await client.call('StartRecord')
        console.log('[obs] started the OBS recording')
      } catch (error) {
        isStarting = false
        throw error
      }
    })

  /** Also after a stream that ended before its recording had begun, or while the connection was down. */
  async function stopOwnRecording() {
    if (isLive() || !recording?.startedByKestova || !settings().stopRecordOnStreamEnd) return
    console.log('[obs] stream ended; stopping the recording Kestova started')
    await ask('StopRecord', (client) => client.call('StopRecord'))
  }

  function streamStarted(startedMs = Date.now(), id: string = randomUUID()) {
    session = { id, startedMs, endedMs: null }
    console.log(`[obs] stream started; session ${id}`)
    const { obsVersion } = status.current
    started.tell({ sessionClientId: id, startedMs, ...(obsVersion !== undefined && { obsVersion }) })
    showStatus()
    if (!connection) return
    void connection.setup.check()
    camera?.stop()
    camera = watchCamera(connection.client, (placement) => cameraChanged.tell({ sessionClientId: id, ...placement }))
    const { captureEnabled, startRecordOnLive } = settings()
    if (captureEnabled && startRecordOnLive) void startRecording()
  }

  function endSession() {
    camera?.stop()
    if (!session || !isLive()) return
    const endedMs = Date.now()
    session.endedMs = endedMs
    stopped.tell({ sessionClientId: session.id, startedMs: session.startedMs, endedMs })
  }

  function streamStopped() {
    endSession()
    if (recording) void stopOwnRecording()
    else session = undefined
    showStatus()
  }

  function recordingStarted(path: string | null) {
    recording = { log: createRecordingLog({ path, t0Ms: Date.now() }), startedByKestova: isStarting }
    isStarting = false
    showStatus()
    void stopOwnRecording()
  }

  function finishRecording({ interrupted }: { interrupted: boolean }) {
    if (!recording) return
    const { log, startedByKestova } = recording
    const files = log.filesUntil(Date.now())
    const { recordDirectory } = status.current
    const finished: FinishedRecording = {
      sessionClientId: session?.id ?? null,
      streamStartedMs: session?.startedMs ?? null,
      streamEndedMs: session?.endedMs ?? null,
      files,
      ...(recordDirectory !== undefined && { recordDirectory }),
      startedByKestova,
      interrupted,
    }
    recording = undefined
    if (!isLive()) session = undefined
    console.log(`[obs] recording ${interrupted ? 'interrupted' : 'finished'}: ${files.length} segment(s)`)
    recordingFinished.tell(finished)
  }

  function recordingStopped(path: string | null) {
    isStarting = false
    if (path !== null) recording?.log.nameLastFile(path)
    finishRecording({ interrupted: false })
    showStatus()
  }

  async function correctRecordingStart({ client }: Connection) {
    const { outputActive, outputDuration } = await client.call('GetRecordStatus')
    // Once the output has stopped, its duration reads 0.
    if (outputActive && outputDuration > 0) recording?.log.correctStart(outputDuration)
  }

  function hearRecordState(from: Connection, outputState: string, path: string | null) {
    switch (outputState) {
      case 'OBS_WEBSOCKET_OUTPUT_STARTED':
        return recordingStarted(path)
      case 'OBS_WEBSOCKET_OUTPUT_PAUSED':
        return recording?.log.setPaused(true)
      case 'OBS_WEBSOCKET_OUTPUT_RESUMED':
        return recording?.log.setPaused(false)
      case 'OBS_WEBSOCKET_OUTPUT_STOPPING':
        // The time at which its start was told serves well enough.
        return void correctRecordingStart(from).catch(() => undefined)
      case 'OBS_WEBSOCKET_OUTPUT_STOPPED':
        return recordingStopped(path)
    }
  }

  function adoptRecording({ outputDuration, outputPaused }: ObsAnswer<'GetRecordStatus'>) {
    const now = Date.now()
    if (dropped?.recording && outputDuration > now - dropped.atMs) {
      recording = dropped.recording
      session = dropped.session
    } else {
      recording = { log: createRecordingLog({ path: null, t0Ms: now - outputDuration }), startedByKestova: false }
    }
    recording.log.setPaused(outputPaused)
  }

  function adoptStream({ outputDuration }: ObsAnswer<'GetStreamStatus'>) {
    const startedMs = Date.now() - outputDuration
    const before = dropped?.session
    if (before && Math.abs(before.startedMs - startedMs) <= RESUME_WINDOW_MS) {
      console.log(`[obs] OBS is still live after the drop; resuming session ${before.id}`)
      streamStarted(before.startedMs, before.id)
    } else {
      console.log('[obs] OBS was already live; adopting the stream as a session')
      streamStarted(startedMs)
    }
  }

  /** Takes over what already runs; what has been told meanwhile is newer than these answers. */
  async function adoptOutputs(client: ObsClient) {
    const [stream, record] = [await client.call('GetStreamStatus'), await client.call('GetRecordStatus')]
    if (record.outputActive && !recording) adoptRecording(record)
    if (stream.outputActive && !isLive()) adoptStream(stream)
    dropped = undefined
    showStatus()
    void stopOwnRecording()
  }

  return {
    onStreamStarted: started.listen,
    onStreamStopped: stopped.listen,
    onRecordingFinished: recordingFinished.listen,
    onCameraChanged: cameraChanged.listen,

    /** Hears of OBS through a new connection. */
    follow(next: Connection) {
      connection = next
      const { client } = next
      client.on('StreamStateChanged', ({ outputState }) => {
        if (outputState === 'OBS_WEBSOCKET_OUTPUT_STARTED') streamStarted()
        if (outputState === 'OBS_WEBSOCKET_OUTPUT_STOPPED') streamStopped()
      })
      client.on('RecordStateChanged', ({ outputState, outputPath }) => hearRecordState(next, outputState, outputPath))
      client.on('RecordFileChanged', ({ newOutputPath }) => recording?.log.addFile(newOutputPath))
    },
    adoptOutputs,

    /** The connection has ended. What ran may go on unseen, but is told as ended. */
    lose() {
      connection = undefined
      isStarting = false
      if (!session && !recording) return
      const lost = { atMs: Date.now(), session, recording }
      finishRecording({ interrupted: true })
      endSession()
      session = undefined
      dropped = lost
      showStatus()
    },
  }
}
