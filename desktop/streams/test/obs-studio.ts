/** Starts OBS itself, without a display and with settings of its own, and plays its streamer. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { OBSWebSocket } from 'obs-websocket-js/json'
import { findMediaTool } from '../../media/tool/media-tool.ts'

const START_LIMIT_MS = 20_000
const FLASH_MS = 300
/**
 * All four bytes are full, so this is opaque white in whatever order the channels are read.
 */
const WHITE = 0xff_ff_ff_ff

/**
 * Port 0 lets the system choose a port. The number is read before the server closes, because a
 * closed server has no address.
 */
async function freePort() {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  server.close()
  return port
}

/**
 * A section such as { General: { Name: 'Test' } } becomes "[General]" and "Name=Test" on lines of
 * their own, with an empty line before the next section. Values go in unescaped, so they must hold
 * no line break.
 */
const iniText = (sections: Readonly<Record<string, Readonly<Record<string, string | number | boolean>>>>) =>
  Object.entries(sections)
    .map(
      ([name, values]) =>
        `[${name}]\n${Object.entries(values)
          .map((entry) => `${entry.join('=')}\n`)
          .join('')}`,
    )
    .join('\n')

/**
 * Has to run before OBS starts, as that reads its settings then. The folder "obs-studio" lies
 * where XDG_CONFIG_HOME will point, and the names "Test" must match those on the command line.
 */
function writeSettings(settingsFolder: string, given: ObsOptions & { port: number; server: string }) {
  const own = join(settingsFolder, 'obs-studio')
  const profile = join(own, 'basic', 'profiles', 'Test')
  mkdirSync(profile, { recursive: true })
  mkdirSync(given.folder, { recursive: true })
  const remote = { FirstLoad: false, ServerEnabled: true, ServerPort: given.port, AuthRequired: true }
  writeFileSync(
    join(own, 'global.ini'),
    iniText({
      General: { FirstRun: true, EnableAutoUpdates: false },
      OBSWebSocket: { ...remote, ServerPassword: given.password },
      Basic: { Profile: 'Test', ProfileDir: 'Test', SceneCollection: 'Test', SceneCollectionFile: 'Test' },
    }),
  )
  // "Stream" records with the encoder of the stream, which rules out pausing; "Small" gives the
  // recording its own.
  const RecQuality = given.sharesEncoder ? 'Stream' : 'Small'
  const output = { FilePath: given.folder, RecFormat: 'mkv', RecQuality, StreamEncoder: 'x264', VBitrate: 500 }
  writeFileSync(
    join(profile, 'basic.ini'),
    iniText({
      General: { Name: 'Test' },
      Output: { Mode: 'Simple' },
      SimpleOutput: output,
      Video: { BaseCX: 640, BaseCY: 360, OutputCX: 640, OutputCY: 360 },
    }),
  )
  // The key is the last part of the address that goLive lets its viewer listen at, so both must
  // change together.
  const service = { type: 'rtmp_custom', settings: { server: given.server, key: 'test' } }
  writeFileSync(join(profile, 'service.json'), JSON.stringify(service))
}

interface ObsOptions {
  folder: string
  password: string
  /** Records what it streams. Only a recording with an encoder of its own can be paused. */
  sharesEncoder?: boolean
}

export async function startObsStudio(options: ObsOptions & { settingsFolder: string }) {
  const [port, streamPort] = [await freePort(), await freePort()]
  const server = `rtmp://127.0.0.1:${streamPort}/live`
  writeSettings(options.settingsFolder, { ...options, port, server })
  const program = spawn(
    'xvfb-run',
    ['--auto-servernum', 'obs', '--multi', '--profile', 'Test', '--collection', 'Test'],
    {
      env: { ...process.env, XDG_CONFIG_HOME: options.settingsFolder },
      stdio: 'ignore',
      detached: true, // so that its display ends with it
    },
  )
  const streamer = new OBSWebSocket()
  const patience = AbortSignal.timeout(START_LIMIT_MS)
  // OBS needs a while to open its websocket, so failed attempts are repeated 200 ms apart. The
  // first one that fails after 20 s passes its error on.
  for (;;)
    try {
      await streamer.connect(`ws://127.0.0.1:${port}`, options.password)
      break
    } catch (error) {
      if (patience.aborted) throw error
      await delay(200)
    }

  const { currentProgramSceneName: sceneName } = await streamer.call('GetCurrentProgramScene')
  // Starts hidden and is as large as the 640 by 360 canvas, so showing it covers the whole
  // picture. Its item id is what flash switches on and off.
  const { sceneItemId } = await streamer.call('CreateInput', {
    sceneName,
    inputName: 'Flash',
    inputKind: 'color_source_v3',
    inputSettings: { color: WHITE, width: 640, height: 360 },
    sceneItemEnabled: false,
  })
  const showWhite = (sceneItemEnabled: boolean) =>
    streamer.call('SetSceneItemEnabled', { sceneName, sceneItemId, sceneItemEnabled })

  let viewer: ReturnType<typeof spawn> | undefined
  return {
    port,
    async goLive() {
      // ffmpeg is the server here: it waits for one connection, reads the stream and throws the
      // result away.
      viewer = spawn(findMediaTool() ?? '', ['-v', 'quiet', '-listen', '1', '-i', `${server}/test`, '-f', 'null', '-'])
      // The viewer may take a while to be there, and OBS gives up at once.
      do {
        await delay(500)
        await streamer.call('StartStream')
        await delay(500)
      } while (!(await streamer.call('GetStreamStatus')).outputActive)
    },
    endStream: () => streamer.call('StopStream'),
    startRecording: () => streamer.call('StartRecord'),
    stopRecording: () => streamer.call('StopRecord'),
    pauseRecording: () => streamer.call('PauseRecord'),
    resumeRecording: () => streamer.call('ResumeRecord'),
    /** Shows a white picture for a moment, and answers when that began. */
    async flash() {
      // Taken before the request goes out, so the white cannot begin earlier than this.
      const atMs = Date.now()
      await showWhite(true)
      await delay(FLASH_MS)
      await showWhite(false)
      return atMs
    },
    isRecording: async () => (await streamer.call('GetRecordStatus')).outputActive,
    async close() {
      await streamer.disconnect()
      viewer?.kill()
      // A negative number signals the whole process group that "detached" made, which takes OBS
      // along with xvfb-run. Without a pid nothing was started, and with an exit code it is over
      // already.
      if (program.pid !== undefined && program.exitCode === null) process.kill(-program.pid)
    },
  }
}
