/*
 * Runs the recorder with the real media tool against a test desktop that lives as long as all the
 * tests. Two tones tell the sounds apart: 440 Hz is the game on the speakers, 3_000 Hz is the
 * voice, and the loudness at these pitches shows what went into which track. Each test gets a
 * fresh folder and recorder, starts a buffer with `start`, lets real time pass and cuts clips with
 * `save`. What a test changes on the desktop stays for the next ones unless it is put back.
 */
import { execFile } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readdirSync } from 'node:fs'
import { mkdtemp, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { findMediaTool } from '../../media/tool/media-tool.ts'
import { audioStreams, probeStreams, videoSize } from '../../media/tool/probe-streams.ts'
import { JUST_STARTING, NOTHING_SEEN, type Replay, type ReplayOptions, type SettingsBuilder } from '../game-platform.ts'
import { loudness } from '../test/loudness.ts'
import { openDesktop, type Desktop } from '../../runtime/windows/desktop.ts'
import { startTestDesktop, type TestDesktop } from '../test/test-desktop.ts'
import { grabWindow } from '../window-picture.ts'
import { createLocalRecorder, type LocalRecorder } from './local-recorder.ts'
import { listRecordableWindows } from './picture-source.ts'

const ffmpeg = findMediaTool() ?? 'ffmpeg'
const execute = promisify(execFile)

let desktop: TestDesktop
let opened: Desktop
let folder: string
let recorder: LocalRecorder

beforeAll(async () => {
  desktop = await startTestDesktop()
  opened = await openDesktop()
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=size=640x360:rate=30', '-window_title', 'Moving picture']
  desktop.run('ffplay', '-v', 'quiet', ...picture)
  // `-re` plays the tone at its natural speed; without it the tool would make the sound as fast as
  // it can.
  desktop.run(
    ffmpeg,
    '-v',
    'quiet',
    '-re',
    '-f',
    'lavfi',
    '-i',
    'sine=440',
    '-f',
    'pulse',
    '-device',
    'speakers',
    'game',
  )
  desktop.run(ffmpeg, '-v', 'quiet', '-re', '-f', 'lavfi', '-i', 'sine=3000', '-f', 'pulse', '-device', 'voice', 'me')
  // The players run in the background, so their window and tones need a moment before the first
  // test.
  await sleep(1_000)
})
afterAll(async () => {
  opened.close()
  await desktop.close()
})

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestova-replay-'))
  recorder = createRecorder(ffmpeg)
})
afterEach(async () => {
  // The true clock and console return before the recorder closes, as one test replaces both. The
  // folder goes last, because the buffer lies in it.
  vi.restoreAllMocks()
  await recorder.close()
  await rm(folder, { recursive: true, force: true })
})

const createRecorder = (tool: string) =>
  createLocalRecorder({ findTools: () => [tool], desktop: opened.windows, bufferFolder: join(folder, 'buffer') })

/** Records with a script in the place of the media tool. */
async function recordWith(script: string) {
  const tool = join(folder, 'tool')
  // The script gets the arguments meant for the media tool as "$@" and must be executable to be
  // started in its place. Call this before `start`, which uses whatever recorder is set by then.
  await writeFile(tool, `#!/bin/bash\n${script}`, { mode: 0o755 })
  recorder = createRecorder(tool)
}

/**
 * A function, because the folder is another one for each test.
 */
const options = (): ReplayOptions => ({ bufferSecond: 20, rootFolder: join(folder, 'clips') })

async function start(choose: (builder: SettingsBuilder) => SettingsBuilder, more: Partial<ReplayOptions> = {}) {
  // Without the default sources, a recording has just the sounds that its test adds.
  const builder = await recorder.createSettingsBuilder({ includeDefaultAudioSources: false })
  await recorder.startReplays({ ...options(), ...more }, choose(builder).build())
}

/**
 * Resolves with whatever the recorder reports, which can also be an `error` in place of a file. It
 * rejects only when the request itself is refused, as when no buffer runs.
 */
const save = (fileName: string, pastDuration: number) =>
  new Promise<Replay | undefined>((done, refused) => {
    recorder.captureReplay({ fileName, pastDuration, timeout: 0 }, done).catch(refused)
  })

/** Holds up the recording, as on a machine that is too busy. */
async function stallTool() {
  // Looks only among the children of this process, for the one that grabs the screen. There must
  // be exactly one: two lines of output would give NaN as the number.
  const { stdout: tool } = await execute('pgrep', ['-P', String(process.pid), '-f', 'x11grab'])
  process.kill(Number(tool), 'SIGSTOP')
  // The caller has to call this, as a stopped process does nothing until it is told to go on.
  return () => process.kill(Number(tool), 'SIGCONT')
}

test('saves the last seconds with their true length and start, the microphone also alone', async () => {
  await start(
    (builder) =>
      builder
        .addScreenSource({ monitorId: 'screen-0' })
        .addAudioCapture({ id: 'speakers.monitor', name: 'Speakers' }, { tracks: 1 })
        .addAudioCapture({ id: 'microphone', name: 'Microphone' }, { tracks: 5 }),
    { audioTrack: 5 },
  )
  await sleep(6_000)
  const askedAt = Date.now()
  const replay = await save('kestova-clip-1', 4_300)

  const file = join(folder, 'clips', 'kestova-clip-1.mp4')
  expect(replay).toMatchObject({ filePath: file })
  // A clip may begin a little before the moment asked for, but never after it: 4_300 ms may become
  // up to 4_500.
  expect(replay?.duration).toBeGreaterThanOrEqual(4_300)
  expect(replay?.duration).toBeLessThan(4_500)
  // The bench measures this closely; here a busy machine may be a second late.
  expect(Math.abs((replay?.startTimeEpoch ?? 0) - (askedAt - 4_300))).toBeLessThan(1_500)

  const probe = await probeStreams(ffmpeg, file)
  expect(probe && videoSize(probe)).toEqual({ width: 1280, height: 720 })
  expect(probe && audioStreams(probe)).toHaveLength(2)
  const [game, voice, gameBesideVoice] = await Promise.all([
    loudness(file, 0, 440),
    loudness(file, 1, 3_000),
    loudness(file, 1, 440),
  ])
  // A level above -40 shows that a tone is there. The difference of 20 shows that the game didn't
  // leak into the microphone's own track.
  expect(game).toBeGreaterThan(-40)
  expect(voice).toBeGreaterThan(-40)
  expect(game - gameBesideVoice).toBeGreaterThan(20)
})

test('without a microphone source nothing of the microphone is in the file', async () => {
  await start((builder) =>
    builder
      .addWindowSource({ executable: 'ffplay' })
      .addAudioCapture({ id: 'speakers.monitor', name: '' }, { tracks: 1 }),
  )
  await sleep(2_500)
  const replay = await save('clip', 1_500)
  const file = replay?.filePath ?? ''
  const probe = await probeStreams(ffmpeg, file)
  expect(probe && [videoSize(probe), audioStreams(probe).length]).toEqual([{ width: 640, height: 360 }, 1])
  const [game, voice] = await Promise.all([loudness(file, 0, 440), loudness(file, 0, 3_000)])
  expect(game).toBeGreaterThan(-40)
  expect(game - voice).toBeGreaterThan(20)
})

const record = (microphones: readonly string[]) => (builder: SettingsBuilder) => {
  builder.addScreenSource({ monitorId: 'screen-0' }).addAudioDefaultCapture?.('output')
  // The builder is changed in place. It is returned by name because the chain above ends in an
  // optional call, which may give undefined.
  for (const id of microphones) builder.addAudioCapture({ id, name: '' }, { tracks: 5 })
  return builder
}

test('another choice of microphone keeps the seconds held, and one that is switched off is forgotten', async () => {
  async function change(microphones: readonly string[]) {
    const builder = await recorder.createSettingsBuilder({ includeDefaultAudioSources: false })
    // Track 5 is asked for only while a microphone feeds it.
    const audioTrack = microphones.length > 0 ? 5 : 1
    await recorder.adjustReplays?.({ bufferSecond: 20, audioTrack }, record(microphones)(builder).build())
  }
  await start(record([]))
  await sleep(7_000) // longer than the media tool looks for tracks by itself
  await change(['microphone'])
  // Nearly all of these 6 seconds are from before the microphone was added, and they must still
  // make a file.
  expect(await save('just-switched-on', 6_000)).toHaveProperty('filePath')
  await sleep(2_000)
  // About 9 seconds have passed, 7 of them before the change, so this clip spans both choices.
  const both = await save('both', 8_500)
  expect(both?.duration).toBeGreaterThanOrEqual(8_500)
  const file = both?.filePath ?? ''
  expect([await loudness(file, 0, 440), await loudness(file, 1, 3_000)].every((level) => level > -40)).toBe(true)

  await change([])
  await sleep(2_000)
  // Only about 2 of these 5 seconds came after the microphone was switched off. The voice must be
  // missing from the earlier 3 as well.
  const without = await save('without', 5_000)
  expect(without?.duration).toBeGreaterThanOrEqual(5_000)
  const [game, voice] = await Promise.all([440, 3_000].map((hertz) => loudness(without?.filePath ?? '', 0, hertz)))
  expect(game).toBeGreaterThan(-40)
  expect((game ?? 0) - (voice ?? 0)).toBeGreaterThan(20)
})

// Each row gives the kind of sound, the command that chooses a device, the devices before and
// after, and the pitch to be heard on the second one.
test.each([
  ['input', 'set-default-source', 'headset', 'microphone', 3_000],
  ['output', 'set-default-sink', 'speakers', 'headphones', 440], // the game's sound moves there, too
] as const)(
  'a player who changes over to another %s in the middle of a game is heard there',
  async (kind, choose, before, after, hertz) => {
    await execute('pactl', [choose, before])
    await start((builder) => {
      builder.addAudioDefaultCapture?.(kind)
      return builder.addScreenSource({ monitorId: 'screen-0' })
    })
    await execute('pactl', [choose, after])
    await sleep(4_000)
    // The last 1.5 of 4 seconds, so that the change is well over when the clip begins.
    const replay = await save('clip', 1_500)
    // The desktop is shared, and other tests expect the game on the default output.
    await execute('pactl', ['set-default-sink', 'speakers'])
    expect(await loudness(replay?.filePath ?? '', 0, hertz)).toBeGreaterThan(-40)
  },
)

test('a second buffer is refused while one runs, a cut while none does, and a stop leaves only clips', async () => {
  await start((builder) => builder.addScreenSource({ monitorId: 'screen-0' }))
  await expect(start((builder) => builder.addScreenSource({ monitorId: 'screen-0' }))).rejects.toMatchObject({
    code: -997,
    codeStr: 'AlreadyRunning',
  })
  expect(await recorder.getReplayState()).toBe('active')
  const goOn = await stallTool()
  await sleep(1_500) // so that no picture of the clip has come yet
  // Not awaited: the clip is still waiting for its pictures when the stop comes, and the stop must
  // let it finish.
  const lastClip = save('clip-before-the-stop', 1_000)
  goOn()
  await recorder.stopReplays()
  expect(await lastClip).toMatchObject({ filePath: join(folder, 'clips', 'clip-before-the-stop.mp4') })
  expect(await recorder.getReplayState()).toBe('stopped')
  await expect(save('clip', 1_000)).rejects.toThrow('not active')
  expect(await readdir(join(folder, 'clips'))).toEqual(['clip-before-the-stop.mp4'])
  expect(await readdir(join(folder, 'buffer'))).toEqual([])
})

/**
 * One picture shrunk to 8 by 8 points of three bytes, so 192 bytes on the standard output. A
 * window and a clip read this way can be compared byte by byte.
 */
const fewPixels = ['-frames:v', '1', '-vf', 'format=rgb24,scale=8:8', '-f', 'rawvideo', '-']

/** Opens a window with a made-up picture and waits until it can be recorded. */
async function openPicture(title: string, picture: string) {
  const player = desktop.run('ffplay', '-v', 'quiet', '-f', 'lavfi', '-i', picture, '-window_title', title)
  await vi.waitUntil(async () => (await listRecordableWindows(opened.windows)).some((window) => window.title === title))
  return player
}

test('a recording follows its window to another size, and keeps what it has when the window closes', async () => {
  const player = await openPicture('Small', 'testsrc2=size=320x240:rate=30')
  await start((builder) => builder.addWindowSource({ executable: 'ffplay', windowTitle: 'Small' }))
  await sleep(2_000)
  await execute('wmctrl', ['-r', 'Small', '-e', '0,50,50,640,480'])
  await sleep(4_000)
  // The window closes while the grabbing is held up, so its last pictures are still to be handled
  // when the clip is asked for.
  const goOn = await stallTool()
  player.kill()
  await once(player, 'exit')
  const closedAt = Date.now()
  await sleep(300)
  // Reaches back over about 0.3 seconds without a window and 4 at the larger size into the last of
  // the smaller one.
  const saving = save('clip', 5_000)
  await sleep(200)
  goOn()
  const replay = await saving
  expect(replay?.duration).toBeGreaterThanOrEqual(5_000)
  expect(replay?.duration).toBeLessThan(5_600)

  const pictures = await execute(ffmpeg, ['-i', replay?.filePath ?? '', '-vf', 'showinfo', '-an', '-f', 'null', '-'])
  const times = [...pictures.stderr.matchAll(/ pts_time:(\S+)/g)].map(([, seconds]) => Number(seconds))
  expect(times.at(-1)).toBeGreaterThan(4.9)
  const sizes = [...pictures.stderr.matchAll(/ s:(\d+x\d+) /g)].map(([, size]) => size)
  // A set keeps the order of first appearance, so this also checks that the small size came first.
  expect([...new Set(sizes)]).toEqual(['320x240', '640x480'])

  await sleep(5_500) // a clip has no end without a picture
  // Asks for everything since the window closed and 3 seconds more. If it closed 6 seconds ago,
  // that is 9 seconds, of which only about the first 3 have pictures.
  const later = await save('later', Date.now() - closedAt + 3_000)
  expect(later?.duration).toBeGreaterThan(0)
  expect(later?.duration).toBeLessThan(3_600)
})

test('a recording that goes on with lighter settings misses nothing, also when the machine is busy', async () => {
  // The first picture ends late, and so does the lighter one begin.
  await recordWith(`case "$*" in
    *x11grab*,360*) sleep 1;;
    *x11grab*) ${ffmpeg} "$@" & trap "kill $!; sleep 2" TERM; wait; exit;;
    esac
    exec ${ffmpeg} "$@"`)
  await start((builder) => builder.addScreenSource({ monitorId: 'screen-0' }))
  await sleep(3_000)
  const lighter = (await recorder.createSettingsBuilder()).addScreenSource({ monitorId: 'screen-0' }).build()
  // Halves the screen's 1280x720 to 640x360. The 360 in the arguments is also what makes the
  // script above start this recording a second late.
  lighter.videoSettings.maxHeight = 360
  await recorder.adjustReplays?.({ bufferSecond: 20 }, lighter)
  await sleep(1_000)
  const askedAt = Date.now()
  const replay = await save('clip', 4_000)
  // The clip must reach the moment of asking, though the lighter recording was slow to begin.
  expect((replay?.startTimeEpoch ?? 0) + (replay?.duration ?? 0)).toBeGreaterThanOrEqual(askedAt)
  const { stderr } = await execute(ffmpeg, ['-i', replay?.filePath ?? '', '-vf', 'showinfo', '-an', '-f', 'null', '-'])
  const sizes = [...stderr.matchAll(/ s:(\d+x\d+) /g)].map(([, size]) => size)
  expect([...new Set(sizes)]).toEqual(['1280x720', '640x360'])
})

test('a window that is minimised when the recording begins is only a pause', async () => {
  const player = await openPicture('Hidden', 'testsrc2=size=320x240:rate=30')
  // `--sync` waits until the window is really minimised; otherwise the recording could catch a
  // picture first.
  await execute('xdotool', ['search', '--name', '^Hidden$', 'windowminimize', '--sync'])
  await start((builder) => builder.addWindowSource({ executable: 'ffplay', windowTitle: 'Hidden' }))
  expect(await save('nothing', 1_000)).toMatchObject({ error: NOTHING_SEEN })
  await execute('wmctrl', ['-a', 'Hidden'])
  // Clips are tried until one is long enough. A try that ends in an error has no duration and
  // counts as 0.
  await vi.waitUntil(async () => ((await save('clip', 1_000))?.duration ?? 0) >= 1_000)
  player.kill()
})

test('after the machine has slept, the next seconds are recorded', async () => {
  // Raises just the first digit of the present time: 1.7e12 ms becomes 2.7e12. The script turns
  // that 2 back into a 1, so the tool goes on with the real time.
  const SLEPT_MS = 1e12
  // Only this process believes that it has slept: one digit of the times that it tells its tool is another one's.
  await recordWith(`exec ${ffmpeg} "\${@//PTS-2/PTS-1}"`)
  await start((builder) => builder.addScreenSource({ monitorId: 'screen-0' }))
  // Taken before the spy is set, or the replacement would call itself without end.
  const { now } = Date
  vi.spyOn(Date, 'now').mockImplementation(() => now() + SLEPT_MS)
  // Waits until the recorder logs that the clock has leapt, as a clip asked for earlier could
  // still come from the old buffer.
  await new Promise<void>((isNoticed) =>
    vi.spyOn(console, 'log').mockImplementation((text) => void (String(text).includes('leapt') && isNoticed())),
  )
  expect(await save('early', 2_000)).toMatchObject({ error: JUST_STARTING })
  await vi.waitUntil(async () => ((await save('clip', 2_000))?.duration ?? 0) >= 2_000)
  const askedAt = Date.now()
  const last = await save('last', 2_000)
  // Both times are on the shifted clock, so the clip has to carry the new time, not the one from
  // before the sleep.
  expect(Math.abs((last?.startTimeEpoch ?? 0) + 2_000 - askedAt)).toBeLessThan(3_000)
})

test('a drive that leaves while a clip is saved to it costs no clip', async () => {
  const spareFolder = join(folder, 'spare')
  await start((builder) => builder.addScreenSource({ monitorId: 'screen-0' }), { spareFolder })
  await sleep(4_000)
  const goOn = await stallTool()
  const saving = save('clip', 3_000)
  // The drive may leave only once something of the clip has been written there.
  await vi.waitUntil(() => existsSync(join(folder, 'clips')) && readdirSync(join(folder, 'clips')).length > 0)
  await rename(join(folder, 'clips'), join(folder, 'moved'))
  // A plain file takes the folder's name, so the recorder can't simply make the folder again.
  await writeFile(join(folder, 'clips'), 'no folder can be made here')
  goOn()
  const replay = await saving
  expect(replay?.duration).toBeGreaterThanOrEqual(3_000)
  expect(replay?.duration).toBeLessThan(3_200)
  expect(existsSync(replay?.filePath ?? '')).toBe(true)
})

test('a clip shows the true colours of its window, and nothing that lies over it', async () => {
  const player = await openPicture('Green', 'color=lime:size=640x360:rate=30')
  await start((builder) => builder.addWindowSource({ executable: 'ffplay', windowTitle: 'Green' }))
  // Puts another window over the recorded one, whose picture must not show up in the clip.
  await execute('wmctrl', ['-a', 'Moving picture'])
  await sleep(2_500)
  const replay = await save('clip', 1_000)
  const green = (await listRecordableWindows(opened.windows)).find(({ title }) => title === 'Green')
  const window = green && (await opened.windows.read(green.id))
  // An empty buffer stands for a window that wasn't found, and fails the check of its green below.
  const inWindow = window ? await grabWindow(opened.windows, [ffmpeg], window, fewPixels) : Buffer.alloc(0)
  player.kill()

  const clip = ['-i', replay?.filePath ?? '', ...fewPixels]
  // Raw bytes are needed, as decoding them to text would change the values.
  const { stdout: inClip, stderr: about } = await execute(ffmpeg, clip, { encoding: 'buffer' })
  expect(about.toString()).toContain('bt709')
  // Byte 1 is the green of the first point, near 255 for lime. This makes sure that the comparison
  // has the right picture to go by.
  expect(inWindow[1]).toBeGreaterThan(240)
  // The greatest difference over all the colour values; below 8 leaves room for the losses of
  // encoding.
  expect(Math.max(...inClip.map((value, at) => Math.abs(value - (inWindow[at] ?? 0))))).toBeLessThan(8)
})
