/*
 * Renders short synthetic clips with real ffmpeg runs and reads the results back as pixel colours,
 * frame numbers, loudness and durations. The source clips are made once before the tests and
 * shared by them; `render` fills in a default job, turns it into arguments with
 * `buildCompositionArgs`, runs ffmpeg and returns the path of a new output. Expected values
 * therefore follow from the colours, tones and numbering of those sources. The closing table runs
 * no ffmpeg: it checks that an impossible job already fails while its arguments are built.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { resolveCaptionStyle } from '../../../shared/captions/resolved-style.ts'
import { writeCaptionFilm } from '../captions/caption-film.ts'
import { readMp4Duration } from '../clips/mp4-boxes.ts'
import { brightnessAt, colorAt, ffmpegPath, loudnessOf, makeClip, makeHdrFilm, pixelAt } from '../test/clips.ts'
import { makeNumberedFilm, numberedFrames, playNumberedFilm } from '../test/numbered-film.ts'
import { argList } from '../tool/arg-list.ts'
import { pictureFacts, probeStreams } from '../tool/probe-streams.ts'
import { runFfmpeg } from '../tool/run-ffmpeg.ts'
import { buildCompositionArgs, type CompositionJob, type FacecamLayer } from './composition.ts'

/**
 * The folder's name has an apostrophe, a comma, brackets, a colon and spaces, so paths inside it
 * exercise the quoting wherever a test uses them.
 */
const folder = mkdtempSync(join(tmpdir(), "kestova-it's, [composed]: "))
const at = (name: string) => join(folder, name)
const [clip, silent, camera, numbered] = [at('clip.mp4'), at('silent.mp4'), at('camera.mp4'), at('numbered.mp4')]

beforeAll(() => {
  // Each colour lasts one second, so this clip is red for two. Its sound is a 440 Hz tone, while
  // the camera's is 1000 Hz, which lets a mix be measured one source at a time.
  makeClip(clip, { colors: ['red', 'red'] })
  makeClip(silent, { colors: ['red', 'red'], gameHz: null })
  makeClip(camera, { colors: ['lime', 'blue'], gameHz: 1000 })
  // Its frames can be told apart by number, and it clicks at whole seconds; the timing tests
  // compare positions against both.
  makeNumberedFilm(numbered, { seconds: 6 })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

let runs = 0
/**
 * The job is spread last and not merged deeply: a test that gives `encode` or `audio` replaces
 * that whole object. Sound is copied by default, so a test with an `inputWindow` must choose
 * another audio mode. The counter keeps outputs from overwriting each other.
 */
async function render(job: Partial<CompositionJob>) {
  const output = at(`${runs++}.mp4`)
  const encode = { width: 320, height: 180 }
  const args = buildCompositionArgs({ input: clip, output, layers: [], audio: { mode: 'copy' }, encode, ...job })
  await runFfmpeg(ffmpegPath, args, 20_000, 'composite')
  return output
}

/** The lower right corner, of numbered films. */
const CAMERA = 'crop=iw*0.4:ih*0.1:iw*0.6:ih*0.75'

const facecam = (layer: Partial<FacecamLayer>): FacecamLayer => ({
  kind: 'facecam',
  source: camera,
  corner: 'bottom-right',
  widthPercent: 0.25,
  ...layer,
})

test('the camera sits in its corner, for as long as the clip', async () => {
  const output = await render({ layers: [facecam({})] })
  // A quarter of 320 makes the camera 80 pixels wide, and x 270 lies inside it. At x 317 the clip
  // shows again, because a margin separates the camera from the edge.
  expect([colorAt(output, 0.5, 310 - 40, 150), colorAt(output, 1.5, 270, 150)]).toEqual(['lime', 'blue'])
  expect([colorAt(output, 0.5, 20, 20), colorAt(output, 0.5, 317, 150)]).toEqual(['red', 'red'])
  // The camera is padded by a held second, yet the output must still end with the clip.
  expect(await readMp4Duration(output)).toBeCloseTo(2, 1)
  expect(loudnessOf(output, 440)).toBeCloseTo(1, 1)
})

/**
 * These are seconds of the output. The camera runs on while hidden, so at 1.5 it shows its own
 * second 1.5, which is blue, and not the point where it was last seen.
 */
const twice = [
  { startSec: 0, endSec: 0.2 },
  { startSec: 1.2, endSec: 2 },
]
// Each row pairs seconds of the output with the colour expected in the camera's corner. With
// `inSec: 1`, output second 1.5 asks for camera second 2.5, past its end, so the held last frame
// must show. An empty `shows` becomes the condition `0`, which hides the camera throughout.
test.each<[string, Partial<FacecamLayer>, [number, string][]]>([
  [
    'starts later',
    { startSec: 1 },
    [
      [0.5, 'red'],
      [1.5, 'lime'],
    ],
  ],
  [
    'is read from a later point and held at its end',
    { inSec: 1 },
    [
      [0.02, 'blue'],
      [1.5, 'blue'],
    ],
  ],
  ['is never shown', { shows: [] }, [[0.5, 'red']]],
  [
    'is shown twice',
    { shows: twice },
    [
      [0.1, 'lime'],
      [0.7, 'red'],
      [1.5, 'blue'],
    ],
  ],
])('a camera that %s', async (_, layer, looks) => {
  const output = await render({ layers: [facecam(layer)] })
  expect(looks.map(([sec]) => [sec, colorAt(output, sec, 270, 150)])).toEqual(looks)
})

// With `inSec` of 4/30, camera frame 24 at 0.8 s is moved to about 0.6662 s, just before output
// frame 20 at 0.6667 s. With `startSec` of 2/30, frame 18 at 0.6 s lands on the same moment.
// Without that half millisecond of lead, rounding could pick a neighbour.
test.each([
  [{ inSec: 4 / 30 }, 20 + 4],
  [{ startSec: 2 / 30 }, 20 - 2],
])('each frame of a camera with %j lies on its own frame of the clip', async (layer, number) => {
  // At 0.4 of the width and without a margin, the camera fills the right 40 percent of the frame,
  // which is the width that the `CAMERA` crop cuts out.
  const track = facecam({ source: numbered, widthPercent: 0.4, marginPercent: 0, ...layer })
  const output = await render({ input: numbered, layers: [track] })
  expect(numberedFrames(output, CAMERA)[20]?.number).toBe(number)
})

test('a border goes around the camera, and its corners are round', async () => {
  const border = { color: '#ffffff', thicknessPercent: 0.1, radiusPercent: 0.5 }
  const box = { xPercent: 0.25, yPercent: 0, widthPercent: 0.5, heightPercent: 1 }
  const output = await render({ layers: [facecam({ box, border })] })
  // The box spans x 80 to 240. At half height, 81, 90 and 230 fall on the border and 160 on the
  // camera; the point at 84, 4 lies in the box too, but outside its rounded corner, so the clip
  // shows.
  const across = [81, 90, 160, 230].map((x) => colorAt(output, 0.5, x, 90))
  expect([colorAt(output, 0.5, 84, 4), ...across]).toEqual(['red', 'white', 'white', 'lime', 'white'])
  expect(colorAt(output, 1.8, 160, 90)).toBe('blue')
  expect(await readMp4Duration(output)).toBeCloseTo(2, 1)
})

test('a picture as border keeps its transparent middle', async () => {
  const image = at('border.png')
  // Alpha is 255 only where X is more than 20 away from 32: columns 0 to 11 and 53 to 63 are
  // opaque blue, and those between are transparent.
  const ring = "color=blue:s=64x64,format=rgba,geq=r=0:g=0:b=255:a='255*gt(abs(X-32),20)':[frame]".replace(':[', '[')
  await runFfmpeg(
    ffmpegPath,
    ['-y', '-filter_complex', ring, '-map', '[frame]', '-frames:v', '1', image],
    9000,
    'border',
  )
  // A border has to be drawn at a known size, so a camera placed by width alone must bring its
  // `sourceSize`; the last table checks the error raised without it.
  const layer = facecam({ border: { image }, sourceSize: { width: 320, height: 180 }, corner: 'top-left' })
  const output = await render({ layers: [layer] })
  expect([10, 46].map((x) => colorAt(output, 0.5, x, 20))).toEqual(['blue', 'lime'])
})

// In the tall frame, y 20 lies in the band above a letterboxed wide clip and y 160 in its middle.
// Filled and blurred both give red at the top, since the clip is red throughout. The box in the
// last row begins at 160, 90.
test.each<[string, CompositionJob['encode'], [number, number, string][]]>([
  [
    'letterboxed',
    { width: 180, height: 320 },
    [
      [90, 20, 'black'],
      [90, 160, 'red'],
    ],
  ],
  [
    'filled',
    { width: 180, height: 320, fit: 'fill' },
    [
      [90, 20, 'red'],
      [90, 160, 'red'],
    ],
  ],
  [
    'blurred',
    { width: 180, height: 320, fit: 'blur' },
    [
      [90, 20, 'red'],
      [90, 160, 'red'],
    ],
  ],
  [
    'in a box',
    { width: 320, height: 180, clipBox: { xPercent: 0.5, yPercent: 0.5, widthPercent: 0.5, heightPercent: 0.5 } },
    [
      [20, 20, 'black'],
      [300, 170, 'red'],
    ],
  ],
])('a clip is %s', async (_, encode, points) => {
  const output = await render({ encode })
  expect(points.map(([x, y]) => colorAt(output, 0.5, x, y))).toEqual(points.map(([, , color]) => color))
})

test('of a clip larger than the frame, the visible part is drawn', async () => {
  // Three equal bars; a box of one and a half widths, a quarter out on each side, shows the middle two thirds.
  const bars = at('bars.mp4')
  const graph =
    'color=red:s=100x180:d=1[a];color=lime:s=100x180:d=1[b];color=blue:s=100x180:d=1[c];[a][b][c]hstack=3[v]'
  await runFfmpeg(ffmpegPath, ['-y', '-filter_complex', graph, '-map', '[v]', bars], 9000, 'bars')
  const clipBox = { xPercent: -0.25, yPercent: 0, widthPercent: 1.5, heightPercent: 1.5 }
  const output = await render({ input: bars, encode: { width: 300, height: 180, clipBox } })
  // The box is 450 pixels wide and begins at -75, so each bar takes 150: red ends at x 75 and lime
  // at 225. The points lie 15 pixels to either side of those two seams.
  expect([60, 90, 210, 240].map((x) => colorAt(output, 0.5, x, 90))).toEqual(['red', 'lime', 'lime', 'blue'])
})

test('captions are drawn from a file whose path holds every special sign', async () => {
  // `escapePath` escapes twice, once for the filter's option and once for the graph. An apostrophe
  // ends up as `\\\'` and a colon as `\\:`, while a semicolon matters only to the graph and
  // becomes `\;`.
  const subtitles = at("it's; 1,[2]:3 é.ass")
  const style = 'Style: Bar,Sans,20,&H00FFFFFF,&H00FFFFFF,&H00FFFFFF,&H00FFFFFF,0,0,0,0,100,100,0,0,1,0,0,7,0,0,0,1'
  // A drawn shape needs no font. The style aligns to the top left and the script's size equals the
  // frame's, so the square covers x 100 to 160 and y 60 to 120, with 130, 90 at its centre.
  const square = String.raw`{\p1\pos(100,60)}m 0 0 l 60 0 60 60 0 60`
  const lines = ['[Script Info]', 'ScriptType: v4.00+', 'PlayResX: 320', 'PlayResY: 180', '[V4+ Styles]', style]
  lines.push('[Events]', `Dialogue: 0,0:00:00.00,0:00:01.00,Bar,,0,0,0,,${square}`)
  writeFileSync(subtitles, lines.join('\n'))
  const output = await render({ layers: [{ kind: 'captions', source: subtitles }] })
  expect([colorAt(output, 0.5, 130, 90), colorAt(output, 1.5, 130, 90)]).toEqual(['white', 'red'])
})

test('a film of captions shows each at its time and place, from the first picture to the last', async () => {
  const square = at('square.png')
  const white = ['-f', 'lavfi', '-i', 'color=white:s=40x40,format=rgba', '-frames:v', '1', square]
  await runFfmpeg(ffmpegPath, ['-y', ...white], 9000, 'square')
  const png = readFileSync(square, 'base64')
  const film = at("it's a film.png")
  const cues = [
    { startSec: 0, endSec: 0.5, text: 'left' },
    { startSec: 1, endSec: 2, text: 'right' },
  ]
  await writeCaptionFilm(film, cues, {
    style: resolveCaptionStyle(),
    frame: { width: 320, height: 180 },
    // Yields one ready picture for each look instead of rendering text. The square is 40 pixels
    // wide, so the points read below, x 40 and 280 at y 120, are the centres of its two places.
    async *draw(_, looks) {
      for (const { cue } of looks) yield { png, x: cue.text === 'left' ? 20 : 260, y: 100 }
    },
  })
  const output = await render({ layers: [{ kind: 'captions', source: film, isFilm: true }] })
  const seen = [0, 0.4, 0.6, 0.9, 1.1, 1.9].map((sec) => [40, 280].map((x) => colorAt(output, sec, x, 120)))
  const [left, none, right] = [
    ['white', 'red'],
    ['red', 'red'],
    ['red', 'white'],
  ]
  expect(seen).toEqual([left, left, none, none, right, right])
})

test('each frame of a film lies on the frame of the clip that it was made for', async () => {
  const film = at('film.webm')
  // Six frames, blue for even numbers and lime for odd ones, so a shift by a single frame swaps
  // the colours.
  const blinking = 'color=s=320x180:r=30:d=0.2,format=gbrp,geq=r=0:g=255*mod(N\\,2):b=255-255*mod(N\\,2)'
  await runFfmpeg(ffmpegPath, ['-y', '-f', 'lavfi', '-i', blinking, '-c:v', 'libvpx-vp9', film], 9000, 'film')
  const layer = { kind: 'overlay-video', source: film, alpha: true, startSec: 0.51, fps: 30 } as const
  const output = await render({ layers: [layer] })
  // The start rounds to frame 15 (0.51 × 30 = 15.3), and the film is laid half a frame earlier.
  // Reading 10 ms before each frame from 14 to 21 gives red, the six film frames, and red again.
  const frames = Array.from({ length: 8 }, (_, index) => colorAt(output, (14 + index) / 30 - 0.01))
  expect(frames).toEqual(['red', 'blue', 'lime', 'blue', 'lime', 'blue', 'lime', 'red'])
})

test('sounds are mixed at their own loudness', async () => {
  const cues = [{ source: camera, startSec: 1, durationSec: 1, gain: 1 }]
  const mixed = await render({ audio: { mode: 'encode', cues } })
  // A tone that sounds for one of the two seconds measures 0.5. The clip's own tone must stay at
  // 1: a mix that divided by its number of inputs would lower it.
  expect([loudnessOf(mixed, 440), loudnessOf(mixed, 1000)]).toEqual([expect.closeTo(1, 1), expect.closeTo(0.5, 1)])
  const overSilence = await render({
    input: silent,
    audio: { mode: 'encode', cues, baseHasAudio: false, silentBedSec: 2 },
  })
  expect([loudnessOf(overSilence, 440), loudnessOf(overSilence, 1000)]).toEqual([
    expect.closeTo(0, 1),
    expect.closeTo(0.5, 1),
  ])
  // `mixLayers` holds indexes into the job's `layers`. The camera sounds for the full two seconds
  // here, hence 1 and not 0.5.
  const camAlso = await render({ layers: [facecam({})], audio: { mode: 'encode', mixLayers: [0] } })
  expect(loudnessOf(camAlso, 1000)).toBeCloseTo(1, 1)

  const source = at('one-channel.wav')
  await runFfmpeg(ffmpegPath, [...argList`-y -i ${camera} -vn -ac 1`, source], 9000, 'one channel')
  const withOneChannel = await render({
    audio: { mode: 'encode', cues: [{ source, startSec: 1, durationSec: 1, gain: 1 }] },
  })
  expect([440, 1000].map((hz) => loudnessOf(withOneChannel, hz))).toEqual([
    expect.closeTo(1, 1),
    expect.closeTo(0.5, 1),
  ])
})

test('sounds are laid where they belong, also where the clip has none of its own for a while', async () => {
  const input = at('gap.mp4')
  // Dropping sound leaves the remaining timestamps alone, so the clicks at 2, 4 and 5 survive with
  // gaps between them. If the mix closed the gaps, the click at 2 would come at about 0.5.
  const sound = ['-af', "aselect='between(t,1.5,2.2)+gt(t,3.5)'", ...argList`-c:v copy -c:a aac`]
  await runFfmpeg(ffmpegPath, ['-y', '-i', numbered, ...sound, input], 9000, 'gap')
  const cue = { source: numbered, startSec: 4.5, durationSec: 0.5, gain: 1 } // a click at its start
  const { clicks } = playNumberedFilm(await render({ input, audio: { mode: 'encode', cues: [cue] } }))
  expect(clicks).toEqual([2, 4, 4.5, 5].map((sec) => expect.closeTo(sec, 1)))
})

test('a game whose window changes its size keeps its camera, and the sounds that are laid over it', async () => {
  const resized = at('resized.ts')
  // Transport streams can be joined byte by byte, which gives one file whose picture size changes
  // after a second. The camera starts before that change and the cue after it, so both must
  // outlast it.
  const parts = ['320x180', '640x360'].map((size) => {
    const part = makeClip(at(`${size}.ts`), { colors: ['red'], size, gameHz: null })
    return readFileSync(part)
  })
  writeFileSync(resized, Buffer.concat(parts))
  const cues = [{ source: camera, startSec: 1.4, durationSec: 0.5, gain: 1 }]
  const output = await render({
    input: resized,
    layers: [facecam({ startSec: 0.5 })],
    audio: { mode: 'encode', cues, baseHasAudio: false, silentBedSec: 2 },
  })
  expect([0.3, 0.8, 1.3, 1.8].map((sec) => colorAt(output, sec, 270, 150))).toEqual(['red', 'lime', 'lime', 'blue'])
  expect(loudnessOf(output, 1000)).toBeCloseTo(0.25, 1)
})

/** A plain colour, 160 pixels wide. */
function makePlainFilm(path: string, color: string, filter: string, codec: string) {
  const args = argList`-y -f lavfi -i ${`color=${color}:s=160x180:r=30:d=0.5,format=rgba`}`
  return runFfmpeg(ffmpegPath, [...args, ...argList`-vf ${filter} -c:v ${codec} ${path}`], 9000, 'colour')
}

test.each([
  ['nothing', 'smpte170m', 'unknown'],
  ['the usual', 'bt709', 'bt709'],
  ['the older', 'smpte170m', 'smpte170m'],
])('a clip that says %s of its colours keeps them, as does what is laid over it', async (_, colors, told) => {
  const [input, film] = [at(`${told}.mp4`), at('half.webm')]
  // `colors` decides how the values are stored and `told` what the file says about them, so the
  // two can differ, as in the first row.
  const whole = `scale=320:180:out_color_matrix=${colors}:out_range=tv,format=yuv420p,setparams=colorspace=${told}`
  const half = 'pad=320:180:0:0:black@0,scale=out_color_matrix=bt709:out_range=tv,format=yuva420p'
  await makePlainFilm(input, '0xc04020', whole, 'libx264')
  await makePlainFilm(film, '0x20c040', `${half},setparams=colorspace=unknown`, 'libvpx-vp9')
  const probe = await probeStreams(ffmpegPath, input)
  const output = await render({
    input,
    layers: [{ kind: 'overlay-video', source: film, alpha: true }, facecam({ source: input, corner: 'top-right' })],
    encode: { width: 320, height: 180, ...(probe && pictureFacts(probe)) },
  })
  const [orange, green] = [
    [0xc0, 0x40, 0x20],
    [0x20, 0xc0, 0x40],
  ].map((channels) => channels.map((value) => expect.closeTo(value, -1)))
  // The film is opaque only in its left half: x 80 shows it, 200 the bare clip, and 280 the
  // camera, which reads the same file as the clip and so must match it. A precision of -1 allows a
  // difference of 5 per channel.
  expect([80, 200, 280].map((x) => pixelAt(output, 0.2, x, 30))).toEqual([green, orange, orange])
})

test('under a camera, a clip of high dynamic range gets the usual one, and white and red stay as they are', async () => {
  const paperWhite = 'color=s=320x180:r=30:d=1,format=yuv420p10le,lutyuv=y=572:u=512:v=512'
  const input = makeHdrFilm(at('bright.mp4'), paperWhite)
  const output = await render({ input, layers: [facecam({})], encode: { width: 320, height: 180, isHdr: true } })
  // Only the base picture goes through the range conversion, before any layer is laid on it, so
  // the camera's lime must come out unchanged.
  expect([brightnessAt(output, 0.5) > 190, colorAt(output, 0.5, 270, 150)]).toEqual([true, 'lime'])
  const probe = await probeStreams(ffmpegPath, output)
  expect(probe && pictureFacts(probe)).toEqual({ colors: 'bt709', isHdr: false, fps: 30 })

  const red = makeHdrFilm(at('red.mp4'), 'color=red:s=320x180:r=30:d=1')
  const drawn = await render({ input: red, encode: { width: 320, height: 180, isHdr: true } })
  expect(pixelAt(drawn, 0.5)[0]).toBeGreaterThan(245)
})

test('a stretch of the clip is used', async () => {
  const window = { startSec: 0.5, endSec: 1.5, frameSec: 1 / 30, earlySec: 0 }
  const output = await render({ input: camera, inputWindow: window, audio: { mode: 'encode' } })
  // The camera turns blue at its second 1, which is second 0.5 of a stretch that begins at 0.5.
  expect([colorAt(output, 0.2), colorAt(output, 0.8)]).toEqual(['lime', 'blue'])
  expect(await readMp4Duration(output)).toBeCloseTo(1, 1)
})

test('while the picture of a film stands still, its camera goes on, and a stretch can begin there', async () => {
  const source = makeNumberedFilm(at('whole.mp4'), { seconds: 3 })
  const input = at('still.mkv')
  // Frames 21 to 59 are removed but the others keep their times, so frame 20 stands until frame
  // 60.
  await runFfmpeg(ffmpegPath, argList`-y -i ${source} -vf select='not(between(n,21,59))' ${input}`, 9000, 'still')
  const layers = [facecam({ source, widthPercent: 0.4, marginPercent: 0 })]
  const whole = await render({ input, layers, encode: { width: 320, height: 180, fps: 30 } })
  // A precision of -0.5 allows a difference of about 1.6, so the camera may be one frame off, but
  // not stuck at 20.
  expect(numberedFrames(whole, CAMERA)[40]?.number).toBeCloseTo(40, -0.5)

  const window = { startSec: 1, endSec: 2.5, frameSec: 1 / 30, earlySec: 0 }
  const shown = numberedFrames(await render({ input, inputWindow: window, audio: { mode: 'mute' } }))
  // The stretch begins at frame 30, inside the gap. Its frames 0 and 20 stand for 30 and 50 and
  // repeat 20; frame 44, the last of 45, is 74 again.
  expect([0, 20, 44].map((frame) => shown[frame]?.number)).toEqual([20, 20, 74])
})

test.each<[Partial<CompositionJob>, string]>([
  [{ inputWindow: { startSec: 0, endSec: 1, frameSec: 1, earlySec: 0 } }, 'a stream copy cannot start mid-packet'],
  [{ inputWindow: { startSec: 1, endSec: 1, frameSec: 1, earlySec: 0 }, audio: { mode: 'mute' } }, 'got 1..1'],
  [{ encode: { width: Number.NaN, height: 180 } }, 'encode.width must be a finite number'],
  [{ encode: { width: 1, height: 180 } }, 'encode.width must be at least 2 pixels'],
  [{ layers: [facecam({ source: '' })] }, 'facecam layer requires a source path'],
  [{ layers: [facecam({ widthPercent: 0 })] }, 'facecam.widthPercent must be within (0, 1]'],
  [{ layers: [facecam({ corner: 'middle' })] }, 'unknown facecam corner: middle'],
  [{ layers: [facecam({ border: { radiusPercent: 0.2 } })] }, 'placed by width needs facecam.sourceSize'],
  [{ audio: { mode: 'copy', mixLayers: [0] } }, "audio.mixLayers requires audio.mode 'encode'"],
  [{ audio: { mode: 'encode', mixLayers: [3] } }, 'references layer 3, which does not exist'],
])('a job that cannot be drawn says why: %#', (job, message) => {
  const whole = { input: clip, output: at('never.mp4'), layers: [], audio: { mode: 'copy' as const } }
  // The message only has to contain the given text. The job is spread last, so each row changes
  // just the part that makes an otherwise valid job fail.
  expect(() => buildCompositionArgs({ ...whole, encode: { width: 320, height: 180 }, ...job })).toThrow(message)
})
