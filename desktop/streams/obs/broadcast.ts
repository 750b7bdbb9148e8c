import { randomUUID } from 'node:crypto'
import type { StreamCaptureSettings } from '../../../shared/bridge/obs.ts'
import { defined } from '../../../shared/defined.ts'
import { messageOf } from '../../../shared/message-of.ts'
import { createNews } from '../../../shared/news.ts'
import type { CameraChange, FinishedRecording, StreamEnd, StreamStart } from '../stream-events.ts'
import type { BroadcastMemory, LastSeenBroadcast, StreamSession } from './broadcast-memory.ts'
import { watchCamera } from './camera-watch.ts'
import type { ObsClient } from './obs-client.ts'
import type { ObsAnswer } from './obs-protocol.ts'
import type { ObsStatusBoard } from './obs-status.ts'
import { createRecordingLog, MAX_WRITING_DELAY_MS, type RecordingLog } from './recording-log.ts'
import type { RecordingSetup } from './recording-setup.ts'

const RESUME_WINDOW_MS = 120_000
/**
 * How often the state is stored. If this program is killed, a stream that was running counts as ended at the last
 * stored time.
 */
const REMEMBER_EVERY_MS = 30_000

interface RunningRecording {
  log: RecordingLog
  startedByKestova: boolean
  /** The first stream that was live during the recording. */
  session: StreamSession | undefined
  /** When OBS took its last picture. It goes on writing for a while. */
  lastPictureMs?: number
  /** Kestova has told OBS to end it. */
  isEnding?: boolean
  /** Listeners have been told that it isn't followed any more. */
  isTold?: boolean
}

interface Connection {
  client: ObsClient
  setup: RecordingSetup
}

/** What was running at the last contact with OBS. */
interface DroppedBroadcast {
  atMs: number
  session: StreamSession | undefined
  recording: RunningRecording | undefined
}

function recall({ atMs, session, recording }: LastSeenBroadcast): DroppedBroadcast {
  if (!recording) return { atMs, session, recording }
  const { startedByKestova, isTold = false, session: recorded, ...written } = recording
  // The stream that was live and the one that was recorded are mostly the same, and end together.
  const ownSession = recorded?.id === session?.id ? session : recorded
  const log = createRecordingLog(written)
  return { atMs, session, recording: { log, startedByKestova, isTold, session: ownSession } }
}

/** Whether an output is another one than before: it is shorter than at the last contact, so OBS must have restarted. */
const isShorter = (outputDuration: number, seenMs: number) => outputDuration < seenMs - MAX_WRITING_DELAY_MS

/**
 * Turns the events of OBS into streams and recordings. Both may go on while the connection is lost, or this program
 * restarts. If one is still running when OBS is reached again, it keeps its id.
 */
export function createBroadcast({
  status,
  settings,
  memory,
}: {
  status: ObsStatusBoard
  settings: () => StreamCaptureSettings
  memory: BroadcastMemory
}) {
  const started = createNews<StreamStart>()
  const stopped = createNews<StreamEnd>()
  const recordingFinished = createNews<FinishedRecording>()
  const cameraChanged = createNews<CameraChange>()

  let connection: Connection | undefined
  /** The stream that is live. */
  let session: StreamSession | undefined
  let recording: RunningRecording | undefined
  /** `StartRecord` was sent, and OBS hasn't reported the recording yet. */
  let isStarting = false
  let camera: ReturnType<typeof watchCamera> | undefined
  /** The state before this connection, until OBS has reported the present one. */
  let dropped: DroppedBroadcast | undefined = recall(memory.current)

  function remember() {
    const now = { atMs: Date.now(), session, recording }
    const { atMs, session: live, recording: running } = (!session && !recording && dropped) || now
    const { log, startedByKestova = false, isTold, session: recorded } = running ?? {}
    const lastRecording = log && defined({ ...log.written, startedByKestova, isTold, session: recorded })
    const { recordDirectory } = status.current
    void memory.write(defined({ atMs, session: live, recording: lastRecording, recordDirectory }))
  }

  function keepRemembering(client: ObsClient) {
    const timer = setInterval(() => {
      if (!client.isOpen) clearInterval(timer)
      else if (session || recording) remember()
    }, REMEMBER_EVERY_MS).unref()
  }

  function noteChange() {
    status.change({
      streaming: session !== undefined,
      recording: recording !== undefined,
      recordingStartedByKestova: recording?.startedByKestova ?? false,
      sessionClientId: (session ?? recording?.session)?.id ?? null,
    })
    remember()
  }

  /** Sends a request. A failure isn't logged when the connection has closed. */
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

  async function recordStream() {
    const { captureEnabled, startRecordOnLive } = settings()
    if (!captureEnabled || !startRecordOnLive) return
    await ask('StartRecord', async (client) => {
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
  }

  /** Also after a stream that ended before its recording had begun, or while the connection was down. */
  async function stopOwnRecording() {
    if (session || !recording?.startedByKestova || !settings().stopRecordOnStreamEnd) return
    console.log('[obs] stream ended; stopping the recording Kestova started')
    recording.isEnding = true
    await ask('StopRecord', (client) => client.call('StopRecord'))
  }

  function streamStarted(next: StreamSession = { id: randomUUID(), startedMs: Date.now(), endedMs: null }) {
    const { id, startedMs } = next
    session = next
    if (recording) recording.session ??= next
    console.log(`[obs] stream started; session ${id}`)
    noteChange()
    const { obsVersion } = status.current
    started.tell({ sessionClientId: id, startedMs, ...(obsVersion !== undefined && { obsVersion }) })
    if (!connection) return
    void connection.setup.check()
    camera?.stop()
    camera = watchCamera(connection.client, (placement) => cameraChanged.tell({ sessionClientId: id, ...placement }))
    void recordStream()
  }

  function endSession() {
    camera?.stop()
    if (!session) return
    const { id, startedMs } = session
    const endedMs = Date.now()
    session.endedMs = endedMs
    session = undefined
    noteChange()
    stopped.tell({ sessionClientId: id, startedMs, endedMs })
  }

  function streamStopped() {
    endSession()
    void stopOwnRecording()
  }

  function recordingStarted(path: string | null) {
    const log = createRecordingLog({ files: [{ path, t0Ms: Date.now() }], pauses: [] })
    recording = { log, startedByKestova: isStarting, session }
    isStarting = false
    noteChange()
    void stopOwnRecording()
  }

  function tellRecording(
    { log, startedByKestova, session: recorded, lastPictureMs }: RunningRecording,
    endedMs: number,
    interrupted: boolean,
  ) {
    const files = log.filesUntil(endedMs)
    const { recordDirectory } = status.current
    console.log(`[obs] recording ${interrupted ? 'interrupted' : 'finished'}: ${files.length} segment(s)`)
    recordingFinished.tell({
      sessionClientId: recorded?.id ?? null,
      streamStartedMs: recorded?.startedMs ?? null,
      streamEndedMs: recorded?.endedMs ?? null,
      files,
      ...(lastPictureMs !== undefined && { lastPictureMs }),
      ...(recordDirectory !== undefined && { recordDirectory }),
      startedByKestova,
      interrupted,
    })
  }

  function finishRecording({ interrupted }: { interrupted: boolean }) {
    if (!recording) return
    const finished = recording
    finished.isTold = interrupted
    recording = undefined
    noteChange()
    tellRecording(finished, Date.now(), interrupted)
  }

  /** Reports what was running at the last contact as ended, unless it is known to go on. */
  function tellUnseen() {
    if (!dropped) return
    const { atMs, session: live, recording: running } = dropped
    if (running && !running.isTold && running !== recording) {
      running.isTold = true
      remember()
      tellRecording(running, atMs, true)
    }
    if (live?.endedMs === null && live !== session) {
      live.endedMs = atMs
      remember()
      stopped.tell({ sessionClientId: live.id, startedMs: live.startedMs, endedMs: atMs })
    }
  }

  function recordingStopped(path: string | null) {
    isStarting = false
    if (path !== null) recording?.log.nameLastFile(path)
    const wasInTheWay = session && recording?.isEnding
    finishRecording({ interrupted: false })
    if (wasInTheWay) void recordStream() // the next stream began before this one's recording was over
  }

  function hearRecordState(outputState: string, path: string | null) {
    switch (outputState) {
      case 'OBS_WEBSOCKET_OUTPUT_STARTED':
        return recordingStarted(path)
      case 'OBS_WEBSOCKET_OUTPUT_PAUSED':
      case 'OBS_WEBSOCKET_OUTPUT_RESUMED':
        recording?.log.setPaused(outputState === 'OBS_WEBSOCKET_OUTPUT_PAUSED')
        return remember()
      case 'OBS_WEBSOCKET_OUTPUT_STOPPING':
        if (recording) recording.lastPictureMs = Date.now()
        return
      case 'OBS_WEBSOCKET_OUTPUT_STOPPED':
        return recordingStopped(path)
    }
  }

  /** Whether this recording was already running at the last contact. It may have been paused since. */
  function isDroppedRecording(outputDuration: number) {
    if (!dropped?.recording) return false
    const { log } = dropped.recording
    const unseenMs = Date.now() - dropped.atMs
    const missingMs = Math.abs(log.writtenMs(Date.now()) - outputDuration)
    return (
      !isShorter(outputDuration, log.writtenMs(dropped.atMs)) &&
      Math.min(unseenMs - outputDuration, missingMs) < MAX_WRITING_DELAY_MS
    )
  }

  function adoptRecording({ outputDuration, outputPaused }: ObsAnswer<'GetRecordStatus'>) {
    recording = (isDroppedRecording(outputDuration) && dropped?.recording) || {
      log: createRecordingLog({ files: [{ path: null, t0Ms: Date.now() - outputDuration }], pauses: [] }),
      startedByKestova: false,
      session,
    }
    recording.log.setPaused(outputPaused)
  }

  function adoptStream({ outputDuration }: ObsAnswer<'GetStreamStatus'>) {
    const startedMs = Date.now() - outputDuration
    const { session: before, atMs = 0 } = dropped ?? {}
    const isClose = before && Math.abs(before.startedMs - startedMs) <= RESUME_WINDOW_MS
    if (isClose && !isShorter(outputDuration, atMs - before.startedMs)) {
      console.log(`[obs] OBS is still live after the drop; resuming session ${before.id}`)
      before.endedMs = null
      streamStarted(before)
    } else {
      console.log('[obs] OBS was already live; adopting the stream as a session')
      streamStarted({ id: randomUUID(), startedMs, endedMs: null })
    }
  }

  /** Asks OBS what is running. Events that arrive meanwhile are newer than these answers, and win. */
  async function adoptOutputs(client: ObsClient) {
    const [stream, record] = [await client.call('GetStreamStatus'), await client.call('GetRecordStatus')]
    if (record.outputActive && !recording) adoptRecording(record)
    if (stream.outputActive && !session) adoptStream(stream)
    tellUnseen()
    dropped = undefined
    noteChange()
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
      keepRemembering(client)
      client.on('StreamStateChanged', ({ outputState }) => {
        if (outputState === 'OBS_WEBSOCKET_OUTPUT_STARTED') streamStarted()
        if (outputState === 'OBS_WEBSOCKET_OUTPUT_STOPPED') streamStopped()
      })
      client.on('RecordStateChanged', ({ outputState, outputPath }) => hearRecordState(outputState, outputPath))
      client.on('RecordFileChanged', ({ newOutputPath }) => {
        recording?.log.addFile(newOutputPath)
        remember()
      })
    },
    adoptOutputs,
    tellUnseen,
    remember,

    /** The connection has ended. What ran may go on unseen, but is told as ended. */
    lose() {
      connection = undefined
      isStarting = false
      if (!session && !recording) return
      const lost = { atMs: Date.now(), session, recording }
      finishRecording({ interrupted: true })
      endSession()
      dropped = lost
      remember()
    },
  }
}
