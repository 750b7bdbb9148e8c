/** Plays OBS: speaks its protocol over a real websocket and writes real recordings. */
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { OBSEventTypes } from 'obs-websocket-js/json'
import { type WebSocket, WebSocketServer } from 'ws'
import { createRecordingFile, type RecordingFile } from './recording-file.ts'

/**
 * Matches the 10 pictures a second of a recording file, so a tick adds about one.
 */
const GROWS_EVERY_MS = 100
const FLASH_MS = 300
const WRONG_PASSWORD_CODE = 4009

interface ProgramOptions {
  /** Holds its recordings. */
  folder: string
  /** None: it asks for no password. */
  password?: string
  /** Where other programs find its own settings, such as `XDG_CONFIG_HOME`. */
  settingsFolder?: string
  /**
   * How long after its start and its end a recording is written: OBS waits for a key frame of the stream, and the encoder
   * holds pictures back.
   */
  writesAfterMs?: number
  /** How it writes its paths to others. */
  tellPath?: (path: string) => string
  /** Before 30.2, OBS tells of no file but the first. */
  tellsFiles?: boolean
  /** The one that a crashed program had before. */
  port?: number
}

export interface SceneItem {
  sourceName?: string
  inputKind?: string
  isGroup?: boolean
  sourceType?: string
  sceneItemEnabled?: boolean
  sceneItemTransform?: Readonly<Record<string, number | string | boolean>>
}

/**
 * The function answer tells a refusal by its "comment", so the data of a successful answer must
 * not have a field of that name.
 */
interface Refusal {
  code: number
  comment: string
}

const refusal = (code: number, comment: string): Refusal => ({ code, comment })
const hash = (text: string) => createHash('sha256').update(text).digest('base64')

/** The time that an output ran, without its pauses. */
function createStopwatch() {
  // Undefined means paused. Otherwise the current stretch began then, and beforeMs holds the
  // stretches before it.
  let runsSinceMs: number | undefined = Date.now()
  let beforeMs = 0
  const elapsedMs = () => beforeMs + (runsSinceMs === undefined ? 0 : Date.now() - runsSinceMs)
  return {
    elapsedMs,
    get isPaused() {
      return runsSinceMs === undefined
    },
    // The elapsed time has to be saved before the start changes. Running 4 s, pausing 3 s and
    // running 2 s gives 4000 + 2000 = 6000 ms. Setting the same state twice loses nothing.
    setPaused(isPaused: boolean) {
      beforeMs = elapsedMs()
      runsSinceMs = isPaused ? undefined : Date.now()
    },
  }
}

interface Recording {
  time: ReturnType<typeof createStopwatch>
  firstPath: string
  file: RecordingFile
  /**
   * What the stopwatch shows when the first picture of the current file is due. A split moves it
   * on, while the stopwatch runs through.
   */
  fileStartsMs: number
}

export type StreamingProgram = Awaited<ReturnType<typeof startStreamingProgram>>

export async function startStreamingProgram(options: ProgramOptions) {
  const { folder, password, settingsFolder, writesAfterMs = 0, tellPath = (path) => path, tellsFiles = true } = options
  mkdirSync(folder, { recursive: true })
  const server = new WebSocketServer({ host: '127.0.0.1', port: options.port ?? 0 })
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  // Holds a client from the time it has identified itself, so events do not reach one that failed
  // the password.
  const clients = new Set<WebSocket>()
  const calls: string[] = []

  const profile = new Map<string, string>()
  const scenes = new Map<string, SceneItem[]>([['Scene', []]])
  let freeMb = 500_000
  let stream: ReturnType<typeof createStopwatch> | undefined
  let recording: Recording | undefined
  // Counts what is there already, so a program started again in the same folder goes on numbering:
  // after two files comes "stream 3.mkv".
  let files = readdirSync(folder).length

  if (settingsFolder) {
    const ownFolder = join(settingsFolder, 'obs-studio', 'plugin_config', 'obs-websocket')
    mkdirSync(ownFolder, { recursive: true })
    const settings = { server_enabled: true, server_port: port, auth_required: password !== undefined }
    writeFileSync(join(ownFolder, 'config.json'), JSON.stringify({ ...settings, server_password: password ?? '' }))
  }

  function tell<Event extends keyof OBSEventTypes>(eventType: Event, eventData?: OBSEventTypes[Event]) {
    for (const client of clients) client.send(JSON.stringify({ op: 5, d: { eventType, eventIntent: 0, eventData } }))
  }

  // Reads the state at the time of the call, so the order in goLive and endStream matters:
  // STOPPING goes out as active, STOPPED as inactive.
  const tellStream = (state: string) =>
    tell('StreamStateChanged', { outputActive: stream !== undefined, outputState: `OBS_WEBSOCKET_OUTPUT_${state}` })

  // The path is null in states that have none, though the event's type asks for a string.
  const tellRecording = (state: string, outputPath: string | null = null) =>
    tell('RecordStateChanged', {
      outputActive: recording !== undefined,
      outputState: `OBS_WEBSOCKET_OUTPUT_${state}`,
      outputPath: outputPath as string,
    })

  const nextFile = () => createRecordingFile(join(folder, `stream ${++files}.mkv`))

  let isWhite = false
  // Writes the pictures that are missing up to now. Until writesAfterMs is over the length is
  // negative and nothing is written: with 500, it is -200 after 300 ms.
  function grow() {
    recording?.file.growTo(recording.time.elapsedMs() - recording.fileStartsMs, isWhite)
  }
  const growing = setInterval(grow, GROWS_EVERY_MS)

  function goLive() {
    stream = createStopwatch()
    tellStream('STARTING')
    tellStream('STARTED')
  }

  function endStream() {
    tellStream('STOPPING')
    stream = undefined
    tellStream('STOPPED')
  }

  function startRecording() {
    const file = nextFile()
    recording = { time: createStopwatch(), firstPath: file.path, file, fileStartsMs: writesAfterMs }
    tellRecording('STARTING')
    tellRecording('STARTED', tellPath(recording.file.path))
  }

  // The last pictures are written before the clock stops. The recording stays set through the
  // delay and the closing, so its status is still active and a StartRecord is refused; STOPPED
  // goes out once the file is whole.
  async function stopRecording() {
    if (!recording) return
    grow()
    recording.time.setPaused(true)
    tellRecording('STOPPING')
    const { file, firstPath } = recording
    await delay(writesAfterMs)
    await file.close()
    recording = undefined
    tellRecording('STOPPED', tellPath(tellsFiles ? file.path : firstPath))
  }

  // Writing first keeps the pictures up to this moment; the clock then decides how far the file
  // may grow.
  function setPaused(isPaused: boolean) {
    grow()
    recording?.time.setPaused(isPaused)
    tellRecording(isPaused ? 'PAUSED' : 'RESUMED')
  }

  /** Shows a white picture for a moment, and answers when that began. */
  async function flash() {
    // Fills the file with dark pictures up to now, so that white begins here. The second call
    // writes the rest of the 300 ms, about three pictures in all, before the shade changes back.
    grow()
    const atMs = Date.now()
    isWhite = true
    await delay(FLASH_MS)
    grow()
    isWhite = false
    return atMs
  }

  /** Goes on in another file, as OBS does after a set time or size. */
  async function splitFile() {
    if (!recording) return
    grow()
    const before = recording.file
    // No await may come between this line and the next, or the timer would measure the new file
    // from the old start. Split at 5000 ms, the file is 2000 ms long when the stopwatch shows
    // 7000.
    recording.file = nextFile()
    recording.fileStartsMs = recording.time.elapsedMs()
    if (tellsFiles) tell('RecordFileChanged', { newOutputPath: tellPath(recording.file.path) })
    await before.close()
  }

  // An object becomes the answer's data, undefined is success without data, and a refusal is
  // failure.
  const answers: Record<string, (data: Readonly<Record<string, string>>) => object | Refusal | undefined> = {
    GetVersion: () => ({ obsVersion: '30.2.0', obsWebSocketVersion: '5.5.0', rpcVersion: 1 }),
    GetStats: () => ({ availableDiskSpace: freeMb }),
    GetRecordDirectory: () => ({ recordDirectory: tellPath(folder) }),
    GetStreamStatus: () => ({ outputActive: stream !== undefined, outputDuration: stream?.elapsedMs() ?? 0 }),
    GetRecordStatus: () => ({
      outputActive: recording !== undefined,
      outputPaused: recording?.time.isPaused ?? false,
      outputDuration: Math.max(0, (recording?.time.elapsedMs() ?? 0) - writesAfterMs),
    }),
    // Starts a turn later, so that the answer leaves before the events. StopRecord does the same
    // and names the file that is being written, while STOPPED may name the first.
    StartRecord() {
      if (recording) return refusal(500, 'The output is already running')
      setImmediate(startRecording)
      return undefined
    },
    StopRecord() {
      if (!recording) return refusal(501, 'The output is not running')
      setImmediate(() => void stopRecording())
      return { outputPath: tellPath(recording.file.path) }
    },
    // Category and name are joined with a dot, the form that setProfile takes its names in. The
    // value is null when nothing was set.
    GetProfileParameter: ({ parameterCategory, parameterName }) => ({
      parameterValue: profile.get(`${parameterCategory}.${parameterName}`) ?? null,
      defaultParameterValue: null,
    }),
    SetProfileParameter({ parameterCategory, parameterName, parameterValue = '' }) {
      profile.set(`${parameterCategory}.${parameterName}`, parameterValue)
      return undefined
    },
    GetVideoSettings: () => ({ baseWidth: 1920, baseHeight: 1080 }),
    GetCurrentProgramScene: () => ({ currentProgramSceneName: 'Scene' }),
    GetSceneItemList: ({ sceneName = '' }) => ({ sceneItems: scenes.get(sceneName) ?? [] }),
    GetGroupSceneItemList: ({ sceneName = '' }) => ({ sceneItems: scenes.get(sceneName) ?? [] }),
  }

  function answer(requestType: string, requestData: Readonly<Record<string, string>> = {}) {
    calls.push(requestType)
    const given = answers[requestType]
    const outcome = given ? given(requestData) : refusal(204, 'Unknown request')
    return outcome && 'comment' in outcome
      ? { requestStatus: { result: false, ...outcome } }
      : { requestStatus: { result: true, code: 100 }, responseData: outcome }
  }

  server.on('connection', (client) => {
    // Fresh for this connection, so an answer to one challenge does not fit another.
    const [salt, challenge] = [randomBytes(8).toString('base64'), randomBytes(8).toString('base64')]
    const send = (op: number, d: object) => client.send(JSON.stringify({ op, d }))
    client.on('close', () => clients.delete(client))
    client.on('message', (message) => {
      const { op, d } = JSON.parse((message as Buffer).toString()) as { op: number; d: Record<string, never> }
      if (op === 1) {
        // The password is hashed with the salt, and that result with the challenge. The client
        // does the same with both values from the greeting, so the password itself is not sent.
        if (password !== undefined && d['authentication'] !== hash(hash(password + salt) + challenge))
          return client.close(WRONG_PASSWORD_CODE, 'Authentication failed.')
        clients.add(client)
        send(2, { negotiatedRpcVersion: 1 })
      }
      if (op === 6) {
        const { requestType, requestId, requestData } = d
        send(7, { requestType, requestId, ...answer(requestType ?? '', requestData) })
      }
    })
    // The greeting comes unasked. Without an "authentication" part the client knows that no
    // password is wanted.
    send(0, {
      obsWebSocketVersion: '5.5.0',
      rpcVersion: 1,
      ...(password !== undefined && { authentication: { challenge, salt } }),
    })
  })

  return {
    port,
    /** The requests it was sent, in order. */
    calls: calls as readonly string[],
    isRecording: () => recording !== undefined,
    goLive,
    endStream,
    startRecording,
    stopRecording,
    flash,
    splitFile,
    pauseRecording: () => setPaused(true),
    resumeRecording: () => setPaused(false),
    /** Ends its clients' connections; its outputs go on. */
    dropConnections(code = 1012) {
      for (const client of clients) client.close(code)
    },
    /** Fills a scene, a nested one or a group; "Scene" is the one that viewers see. */
    setScene(name: string, items: SceneItem[]) {
      scenes.set(name, items)
      tell('CurrentProgramSceneChanged', { sceneName: 'Scene', sceneUuid: '' })
    },
    setProfile(parameters: Readonly<Record<string, string>>) {
      for (const [name, value] of Object.entries(parameters)) profile.set(name, value)
      tell('CurrentProfileChanged', { profileName: 'Profile' })
    },
    setFreeSpace(mb: number) {
      freeMb = mb
    },
    /** Ends at once; a running recording keeps what is on disk. */
    crash() {
      // The timer stops first, so nothing is written to a file whose writer was killed.
      clearInterval(growing)
      recording?.file.crash()
      for (const client of clients) client.terminate()
      server.close()
    },
    // Unlike a crash, this waits until a running recording is whole on disk. No STOPPED is told.
    async close() {
      clearInterval(growing)
      for (const client of clients) client.terminate()
      server.close()
      await recording?.file.close()
    },
  }
}
