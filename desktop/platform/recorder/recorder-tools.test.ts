/*
 * Runs a local recorder from its start to a saved clip against a real media tool, with shell
 * scripts that stage its failures and a generated picture in place of the desktop. A test opens
 * the recorder with tools and picture ways, starts it, and then saves a clip or counts attempts.
 * `openRecorder` must come first, because `start` and `save` work on the shared `recorder`, which
 * is closed after each test. The scripts log their calls, which shows how many recordings a start
 * took.
 */
import { readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterEach, expect, test } from 'vitest'
import { newTempFolder } from '../../files/test/temp-folder.ts'
import { readMp4Duration } from '../../media/clips/mp4-boxes.ts'
import { colorAt, ffmpegPath } from '../../media/test/clips.ts'
import type { DesktopWindows, PictureWay } from '../../runtime/windows/desktop.ts'
import type { Replay } from '../game-platform.ts'
import { createLocalRecorder, type LocalRecorder } from './local-recorder.ts'

/** A way to see a desktop that is a filter of the real tool. */
const madeUp = (picture: string, way: Partial<PictureWay> = {}): PictureWay => ({
  name: 'lavfi',
  asksWindow: false,
  pictureOf: async () => undefined,
  // `realtime` holds the generator to the pace of a screen, as it would otherwise deliver pictures
  // as fast as it can, and `setpts` stamps them with the wall clock.
  inputOf: () => ['-f', 'lavfi', '-i', `${picture},realtime,setpts=time(0)/TB`],
  ...way,
})
/**
 * `select=0` drops every picture, so the tool can open this source but gets nothing from it.
 */
const nothing = madeUp('color=red:d=1,select=0')
const lime = madeUp('color=lime:s=320x180:r=30')

let recorder: LocalRecorder
afterEach(() => recorder.close())

function openRecorder(findTools: () => string[], pictureWays: readonly PictureWay[]) {
  const rect = { left: 0, top: 0, width: 320, height: 180 }
  const desktop: Partial<DesktopWindows> = {
    list: async () => [],
    foreground: async () => undefined,
    monitors: async () => [{ name: 'screen', scale: 1, ...rect }],
    isLocked: async () => false,
    pictureWays,
  }
  const bufferFolder = newTempFolder('buffer')
  recorder = createLocalRecorder({ findTools, desktop: desktop as DesktopWindows, bufferFolder })
}

async function start({ preset }: { preset?: string } = {}) {
  const builder = await recorder.createSettingsBuilder({ includeDefaultAudioSources: false })
  const settings = builder.addScreenSource({ monitorId: 'screen' }).build()
  if (preset) settings.videoEncoderSettings['preset'] = preset
  await recorder.startReplays({ bufferSecond: 20, rootFolder: newTempFolder('clips') }, settings)
  return settings.videoEncoderSettings.type
}

async function save(pastDuration: number) {
  const replay = await new Promise<Replay | undefined>((done, refused) => {
    // Success arrives through the callback and failure through the promise, so both have to settle
    // this one.
    recorder.captureReplay({ fileName: 'clip', pastDuration, timeout: 0 }, done).catch(refused)
  })
  return { seconds: (replay?.duration ?? 0) / 1000, path: replay?.filePath ?? '' }
}

/** The real tool, but for what a script says to some of its arguments. */
function makeTool(name: string, cases: string) {
  const path = join(newTempFolder('tool'), name)
  // `$0` is the script's own path, so the log lies beside it. A case that exits answers in the
  // tool's place; otherwise `exec` runs the real tool with the arguments as the case left them.
  writeFileSync(path, `#!/bin/sh\necho "$*" >> "$0.log"\ncase "$*" in ${cases} esac\nexec ${ffmpegPath} "$@"\n`, {
    mode: 0o755,
  })
  const calls = () => readFileSync(`${path}.log`, 'utf8')
  // A call is one line in the log and `.` stops at its end, so a recording counts once. Without a
  // match the result is undefined, not 0.
  return { path, calls, recordings: () => calls().match(/ -c:v .* -f mpegts/g)?.length }
}

/** Lets the processor play a graphics card's encoder, which works with the presets of the processor's. */
const asCard = `*-encoders*) ${ffmpegPath} "$@"; echo " V....D h264_mf  made up"; exit;; *h264_mf*-f?null*) exit;;`
/**
 * The loop takes each argument from the front and puts it or its replacement at the back, which
 * keeps their order: `-c:v h264_mf` becomes `-c:v libx264 -flags +global_header`. It has to follow
 * `asCard`, whose cases answer the encoder list and the try first.
 */
const byProcessor = `*encoder=h264_mf*) printf '  -preset <int> E\\n     ultrafast 1 E\\n  -tune <int> E\\n'; exit;;
  *h264_mf*) for each; do shift; case $each in
    h264_mf) set -- "$@" libx264 -flags +global_header;;
    -hw_encoding) set -- "$@" -aud;;
    *) set -- "$@" "$each";;
  esac; done;;`

test('a tool that shows no picture makes room for the next best, and is not tried again', async () => {
  const newer = makeTool('newer', '*-c:v*mpegts*) echo no picture >&2; exit 1;;')
  const today = makeTool('today', '')
  const tools = [today.path]
  openRecorder(() => tools, [madeUp('', { name: 'gfxcapture' }), nothing, lime])
  tools.unshift(newer.path) // it has just been fetched
  await start()
  // Each tool fails once with `nothing`. The newer one then fails with `lime` too and is left out,
  // while today's tool succeeds with it: two recordings each.
  expect([newer.recordings(), today.recordings()]).toEqual([2, 2])
  await sleep(1_500)
  expect(colorAt((await save(1_000)).path, 0.5)).toBe('lime')

  await recorder.stopReplays()
  await start()
  // Only one more, as today's tool has kept `lime` as its remaining way.
  expect([newer.recordings(), today.recordings()]).toEqual([2, 3])
})

test("a graphics card's encoder that works in a try and not in a recording makes room for the processor until the next game", async () => {
  const encoders = `*-encoders*) ${ffmpegPath} "$@"; echo " V....D h264_mf  made up"; exit;;`
  // The shell takes the first case that matches, so the try must stand before the failing
  // recording. `?` stands for the space, which would end the pattern.
  const tool = makeTool('tool', `${encoders} *h264_mf*-f?null*) exit;; *h264_mf*) exit 1;;`)
  openRecorder(() => [tool.path], [lime])
  expect(await start()).toBe('obs_x264')
  expect(tool.recordings()).toBe(2)
  expect((await recorder.queryInformation()).video.encoders).toEqual([{ type: 'obs_x264', name: 'Software (x264)' }])

  await recorder.stopReplays()
  await start()
  expect(tool.recordings()).toBe(3)
  recorder.forgetFailures?.() // another game
  await recorder.stopReplays()
  await start()
  // With the failures forgotten, the card is tried and fails again before the processor takes
  // over: 3 + 2.
  expect(tool.recordings()).toBe(5)
})

test('a graphics card that tells only once how its pictures are to be read gives clips all the same', async () => {
  const tool = makeTool('tool', asCard + byProcessor)
  openRecorder(() => [tool.path], [lime])
  expect(await start()).toBe('h264_mf')
  await sleep(3_500)
  expect(colorAt((await save(1_000)).path, 0.5)).toBe('lime')
})

test('a preset that the tool does not know for an encoder costs neither the encoder nor the recording', async () => {
  const tool = makeTool('tool', asCard + byProcessor)
  openRecorder(() => [tool.path], [lime])
  expect(await start({ preset: 'p1' })).toBe('h264_mf')
  // The log grows over both starts, so this has to be checked before the known preset is used.
  expect(tool.calls()).not.toContain('-preset')
  await recorder.stopReplays()
  expect(await start({ preset: 'ultrafast' })).toBe('h264_mf')
  expect(tool.calls()).toContain('-preset ultrafast')
})

test('a clip that begins between two pictures that stand by themselves has its true length, also with an old tool', async () => {
  const { path: oldTool } = createRequire(import.meta.url)('@ffmpeg-installer/ffmpeg') as { path: string }
  openRecorder(() => [oldTool], [lime])
  await start()
  await sleep(3_500)
  // Keyframes are a second apart, so at least one of these lengths begins between two of them.
  for (const pastMs of [1_300, 1_700]) {
    const { seconds, path } = await save(pastMs)
    expect([seconds, await readMp4Duration(path)]).toEqual([expect.closeTo(pastMs / 1000, 0), seconds])
    // `closeTo` with 0 digits allows almost half a second either way. This narrower limit catches
    // a clip that was lengthened back to its keyframe.
    expect(seconds).toBeLessThan(pastMs / 1000 + 0.2)
  }
})

test('a window that draws one picture and then stands still is in the whole clip', async () => {
  const still = 'color=lime:s=320x180:r=30,realtime,select=eq(n\\,0)'
  openRecorder(() => [ffmpegPath], [madeUp(still, { asksWindow: true })])
  await start()
  await sleep(5_000)
  const { seconds, path } = await save(4_000)
  expect(seconds).toBeGreaterThanOrEqual(4)
  expect(seconds).toBeLessThan(5)
  expect([0.1, 2, 3.8].map((second) => colorAt(path, second))).toEqual(['lime', 'lime', 'lime'])
})
