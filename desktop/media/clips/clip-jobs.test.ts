/*
 * Runs the clip jobs with the real media tool on small films and checks the colours, frame
 * numbers, sound levels and lengths that come out. Two films are shared: one of four seconds, each
 * in a colour of its own, with a separate voice track, and one of eight seconds whose frames carry
 * their number and whose sound clicks once a second. Both are made before the first test and must
 * stay unchanged. The outputs share one folder, and some tests list its names, so prefixes such as
 * "joined" or "evening" have to stay with one test.
 */
import { execFileSync, spawnSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { applyMicGain, remixMic } from '../sound/mic-remix.ts'
import { makeNumberedFilm, numberedFrames, playNumberedFilm } from '../test/numbered-film.ts'
import { brightnessAt, colorAt, ffmpegPath, loudnessOf, makeClip, makeHdrFilm, makeResizedFilm } from '../test/clips.ts'
import { argList } from '../tool/arg-list.ts'
import { audioStreams, probeStreams, videoSize } from '../tool/probe-streams.ts'
import { runJob } from '../tool/run-ffmpeg.ts'
import { cutClip, cutSections, stripAudio, writePoster } from './clip-jobs.ts'
import { writeFilmstrip, writeFilmstripWindow } from './filmstrip.ts'
import { readMp4Duration } from './mp4-boxes.ts'
import { sizeOfStretch } from './picture-size.ts'
import { trimRange } from './trim-ranges.ts'
import { readDuration } from './video-duration.ts'

let folder: string
let clip: string
let numbered: string
const at = (name: string) => join(folder, name)

beforeAll(() => {
  // A name that would break a list file or a shell.
  folder = join(mkdtempSync(join(tmpdir(), 'kestova-media-')), "it's; a $(clip) é")
  mkdirSync(folder)
  // Red, lime, blue and yellow fill one second each, so a colour tells the second it came from.
  // The voice is a tone of 1000 Hz, which can be measured apart from the rest of the mix.
  clip = makeClip(at('clip.mp4'), { colors: ['red', 'lime', 'blue', 'yellow'], micHz: 1000 })
  numbered = makeNumberedFilm(at('numbered.mp4'), { seconds: 8 })
})
// The folder lies inside the temporary one, so its parent has to go.
afterAll(() => rmSync(join(folder, '..'), { recursive: true, force: true }))

/** The clip with pixels that are twice as wide as high. */
function makeWideFilm(name: string) {
  const path = at(`wide-${name}`)
  // The pictures are copied as they are; only the shape in which a player shows them changes.
  execFileSync(ffmpegPath, argList`-v error -i ${clip} -c copy -aspect 32:9 ${path}`)
  return path
}

test('the shortest stretch is half a second, wherever it lies', () => {
  // In floating point, 0.7 - 0.2 is slightly less than 0.5, so a plain comparison would refuse the
  // first stretch.
  expect([trimRange(0.2, 0.7, 4), trimRange(0.2, 0.69, 4)]).toEqual([{ startSec: 0.2, endSec: 0.7 }, undefined])
})

test('a cut holds exactly the wanted stretch, with all its sound', async () => {
  const shares: number[] = []
  const output = at('cut.mp4')
  await cutClip(
    ffmpegPath,
    { input: clip, output, startSec: 1, endSec: 3 },
    { onProgress: (share) => shares.push(share) },
  )
  expect(await readMp4Duration(output)).toBeCloseTo(2, 1)
  // Second 0 of the cut is second 1 of the clip, so the change from lime to blue at 2 has to come
  // at 1. Looking at 0.9 and 1.1 shows that it does.
  expect([0.02, 0.9, 1.1, 1.9].map((sec) => colorAt(output, sec))).toEqual(['lime', 'lime', 'blue', 'blue'])
  const probe = await probeStreams(ffmpegPath, output)
  // The mix and the voice track both have to survive the cut.
  expect(probe && audioStreams(probe)).toHaveLength(2)
  expect(shares.at(-1)).toBe(1)
})

// The last number is when the frame on the screen began. At 30000/1001 frames a second, frame 30
// starts at 1.001, so second 1 still shows frame 29, from 0.9676. At 30 a second, 1.05 lies within
// frame 31, which began at 1.033. Matroska and WebM files round such times to milliseconds, which
// must not lead to the neighbouring frame.
test.each([
  ['ntsc.mp4', '30000/1001', 1, 0.9676],
  ['steady.mp4', '30', 1.05, 1.033],
  ['rounded.mkv', '30', 1.05, 1.033],
  ['rounded.webm', '30', 1.05, 1.033],
  ['sounding.webm', '30', 1.01, 1],
])('a cut of %s begins with the frame that was on the screen', async (name, rate, atSec, shownSec) => {
  const input = at(name)
  const codec = name.endsWith('webm') ? argList`libvpx-vp9 -deadline realtime -cpu-used 8` : ['libx264']
  // Every frame has a brightness of its own.
  const frames = `color=black:s=64x64:r=${rate}:d=2,format=gray,geq=lum='3*N+30',format=yuv420p`
  const sound = name.startsWith('sounding') ? argList`-f lavfi -i sine=d=2` : []
  execFileSync(ffmpegPath, [...argList`-v error -f lavfi -i ${frames}`, ...sound, '-c:v', ...codec, input])
  const output = at(`begin-${name}`)
  await cutClip(ffmpegPath, { input, output, startSec: atSec, endSec: 1.8 })
  // A precision of -0.5 allows a difference of about 1.6. Neighbouring frames are 3 steps of
  // brightness apart, so the wrong frame would fail.
  expect(brightnessAt(output, 0)).toBeCloseTo(brightnessAt(input, shownSec), -0.5)
})

test('a film whose picture comes a little later than its sound is cut from its first picture on', async () => {
  const input = makeNumberedFilm(at('late.flv'), { seconds: 3, args: argList`-g 30` })
  await cutClip(ffmpegPath, { input, output: at('late-cut.mp4'), startSec: 0, endSec: 0.5 })
  // Half a second has the 15 frames from 0 to 14; the tolerance leaves room for one frame more or
  // less.
  expect(numberedFrames(at('late-cut.mp4')).at(-1)?.number).toBeCloseTo(14, -0.5)
})

test('a clip of deep colours keeps them', async () => {
  const input = makeHdrFilm(at('deep.mp4'), 'testsrc2=s=320x180:d=1')
  await cutClip(ffmpegPath, { input, output: at('deep-cut.mp4'), startSec: 0, endSec: 0.5 })
  // Without an output file the tool describes the input on stderr and exits with an error.
  // `spawnSync` lets that pass, where `execFileSync` would throw.
  const banner = spawnSync(ffmpegPath, ['-i', at('deep-cut.mp4')], { encoding: 'utf8' }).stderr
  // Ten bits for each colour, and the colour space and brightness curve of the source, have to be
  // named in the cut as well.
  expect(banner).toMatch(/yuv420p10le\(tv, bt2020nc\/bt2020\/smpte2084/)
})

// The files differ in where their length can be found. A fragmented MP4 starts with an index that
// is still empty, and with `skip_trailer` nothing is added at the end either, so the length has to
// come from the fragments. The live WebM goes through a pipe, where the tool can't go back to fill
// in a length.
test.each([
  ['sound.mkv', []],
  ['fragments.mp4', argList`-c copy -movflags frag_keyframe+empty_moov`],
  ['broken-off.mp4', argList`-c copy -movflags frag_keyframe+empty_moov+skip_trailer`],
  ['sound-apart.mp4', argList`-c copy -movflags frag_keyframe+empty_moov+separate_moof+skip_trailer`],
  ['sound.webm', argList`-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -c:a libopus`],
  ['live.webm', argList`-c:v libvpx-vp9 -deadline realtime -cpu-used 8 -c:a libopus -live 1 -f webm`],
])('the length of %s is known without the media tool', async (name, args) => {
  // A live recording is written in one go, and never learns how long it became.
  const bytes = execFileSync(ffmpegPath, [
    ...argList`-v error -i ${clip} -map 0:v -map 0:a:0`,
    ...args,
    ...(args.includes('-live') ? ['pipe:1'] : [at(name)]),
  ])
  // Only the recording that went through the pipe arrives as bytes; the tool wrote the others to
  // their files itself.
  if (bytes.length > 0) writeFileSync(at(name), bytes)
  expect(await readDuration(at(name))).toBeCloseTo(4, 1)
})

test('sections become one clip and leave no part files', async () => {
  const output = at('joined.trimming.mp4')
  const sections = [
    { startSec: 0, endSec: 1 },
    { startSec: 2, endSec: 3 },
  ]
  await cutSections(ffmpegPath, { input: clip, output, sections, stem: at('joined') })
  // Second 1.5 of the result is second 2.5 of the clip, so the lime second in between is gone.
  expect([0.5, 1.5].map((sec) => colorAt(output, sec))).toEqual(['red', 'blue'])
  // The output has the prefix too, so it must be the one name that is left.
  expect(readdirSync(folder).filter((name) => name.startsWith('joined'))).toEqual(['joined.trimming.mp4'])
})

const numbersFrom = (first: number, count: number) => Array.from({ length: count }, (_, place) => first + place)
const numbersIn = (path: string) => playNumberedFilm(path).frames.map(({ number }) => number)

test('sound stays with the picture, however many pieces are joined', async () => {
  // Each stretch asks for 0.48 seconds but covers 15 frames, which last 0.5. If the sound were
  // joined at 0.48, it would be 0.3 seconds ahead after 15 pieces.
  const sections = numbersFrom(0, 16).map((place) => ({ startSec: place / 2, endSec: place / 2 + 0.48 }))
  const output = at('pieces.mp4')
  await cutSections(ffmpegPath, { input: numbered, output, sections, stem: at('pieces') })
  // The 16 pieces of 15 frames give all 240 frames again, none missing and none twice.
  expect(numbersIn(output)).toEqual(numbersFrom(0, 240))
  // Each click may be off by 5 ms at most, the last one as well as the first.
  expect(playNumberedFilm(output).clicks).toEqual(numbersFrom(0, 8).map((sec) => expect.closeTo(sec, 2)))
})

test('frames that a recording left out, as nothing moved, are held for their time', async () => {
  const [input, output] = [at('still.mkv'), at('still-cut.mp4')]
  // It stands still from the second second to the sixth, lacks every third frame after that, and ends still.
  const kept = 'lt(n,60)+between(n,180,209)*gt(mod(n,3),0)'
  // Kept are the frames 0 to 59 and, from 180 to 209, those that 3 doesn't divide. So 59 stands
  // from second 2 until 181 comes, and 209 stands to the end.
  execFileSync(ffmpegPath, argList`-v error -i ${numbered} -vf select='${kept}' -c:a pcm_s16le ${input}`)

  await cutClip(ffmpegPath, { input, output, startSec: 1, endSec: 4 })
  // Three seconds need 90 frames: 30 to 59 as they are, then 59 another 60 times.
  expect(numbersIn(output)).toEqual([...numbersFrom(30, 30), ...Array<number>(60).fill(59)])
  await cutClip(ffmpegPath, { input, output, startSec: 3.02, endSec: 6.5 })
  // A missing frame is replaced by the one before it: 183 was left out, so 182 is seen twice.
  const last = numbersFrom(181, 14).map((number) => (number % 3 === 0 ? number - 1 : number))
  // Second 3.02 lies within frame 90. The places 90 to 180 are 91 frames that all show 59, as 180
  // itself was left out.
  expect(numbersIn(output)).toEqual([...Array<number>(91).fill(59), ...last])
  await cutClip(ffmpegPath, { input, output, startSec: 7.2, endSec: 7.8 })
  // This stretch begins after the last stored frame, at about 6.97, and still gets its 18 frames.
  expect(numbersIn(output)).toEqual(Array<number>(18).fill(209))
})

test('a film without an index is cut where that was wanted, far from its next whole picture', async () => {
  // With up to 250 frames between whole pictures and 240 frames in all, the cut can't count on a
  // whole picture near its start.
  const input = makeNumberedFilm(at('stream.ts'), { seconds: 8, args: argList`-g 250 -an` })
  await cutClip(ffmpegPath, { input, output: at('stream.mp4'), startSec: 5.5, endSec: 6 })
  // Second 5.5 is frame 165, and half a second has 15 frames.
  expect(numberedFrames(at('stream.mp4')).map(({ number }) => number)).toEqual(numbersFrom(165, 15))
})

test('a silent copy keeps the picture, has no sound, and can be played while it comes', async () => {
  await stripAudio(ffmpegPath, { input: clip, output: at('silent.mp4') })
  const probe = await probeStreams(ffmpegPath, at('silent.mp4'))
  expect(probe?.streams.map(({ kind }) => kind)).toEqual(['video'])
  const film = readFileSync(at('silent.mp4'))
  // A player needs the index in `moov` before it can show anything from `mdat`, so the index has
  // to come first.
  expect(film.indexOf('moov')).toBeLessThan(film.indexOf('mdat'))
})

// The mix already holds the voice at 1, and `delta` is what is added to it: 1 - 0.75 leaves 0.25,
// and 1 - 1 leaves silence. `gain` is the resulting loudness.
test.each([
  ['louder', 0.5, 1.5, 1.5],
  ['quieter', -0.75, 0.25, 0.25],
  ['gone', -1, 0, 0],
])('the voice is %s in the mix, the game and the voice track are as before', async (name, delta, gain, expected) => {
  const output = at(`${name}.mp4`)
  await remixMic(ffmpegPath, { input: clip, output, delta, gain, micStreamIndex: 2 })
  expect(loudnessOf(output, 1000)).toBeCloseTo(expected, 1)
  // The game is a tone of 440 Hz in the same mix.
  expect(loudnessOf(output, 440)).toBeCloseTo(1, 1)
  // The last argument picks the second sound track. It must keep the voice at its old loudness,
  // since a later remix starts from it.
  expect(loudnessOf(output, 1000, 1)).toBeCloseTo(1, 1)
  expect(await readMp4Duration(output)).toBeCloseTo(4, 1)
})

test('a loud voice at twice its loudness does not crackle', async () => {
  const [input, output] = [at('loud.mp4'), at('loudest.mp4')]
  // The tool's sine has an amplitude of 1/8, so a volume of 7.5 brings it to about 0.94. Twice
  // that is far above full scale. The same voice is mapped twice, once as the mix and once as the
  // voice track.
  const voice = argList`-f lavfi -i sine=f=500:d=2,volume=7.5 -map 0:v -map 1:a -map 1:a -c:v copy -c:a aac`
  execFileSync(ffmpegPath, [...argList`-v error -i ${clip}`, ...voice, ...argList`-shortest ${input}`])
  await remixMic(ffmpegPath, { input, output, delta: 1, gain: 2, micStreamIndex: 2 })
  const args = argList`-i ${output} -map 0:a:0 -af volumedetect -f null -`
  const { stderr } = spawnSync(ffmpegPath, args, { encoding: 'utf8' })
  // Samples that were cut off would reach 0 dB. A peak below -0.1 shows that the loudness was held
  // back before that.
  expect(Number(/max_volume: (\S+) dB/.exec(stderr)?.[1])).toBeLessThan(-0.1)
})

test('a microphone that was switched on late leaves what was heard before it', async () => {
  const [input, output] = [at('late.mp4'), at('late-louder.mp4')]
  // The offset lets the voice track begin at second 6, long after the mix.
  const voice = argList`-itsoffset 6 -f lavfi -i sine=f=500:d=4 -map 0 -map 1 -c:v copy -c:a aac`
  execFileSync(ffmpegPath, [...argList`-v error -i ${numbered}`, ...voice, input])
  await remixMic(ffmpegPath, { input, output, delta: 0.5, gain: 1.5 })
  // The click at second 1 comes before any voice and must still be there, at its old time.
  expect(playNumberedFilm(output).clicks[1]).toBeCloseTo(1, 1)
})

test('a clip without a voice track cannot be remixed and stays as it is', async () => {
  // Without `micHz` the clip gets no voice track.
  const path = makeClip(at('mixed.mp4'))
  const files = readdirSync(folder)
  await expect(applyMicGain(ffmpegPath, { path, delta: -1, gain: 0 })).rejects.toThrow(
    'the clip has no isolated mic track to remix',
  )
  // The same names before and after mean that no half-made file stays behind.
  expect(readdirSync(folder)).toEqual(files)
})

test('a filmstrip shows the clip from left to right', async () => {
  const [whole, part, single] = [at('strip.jpg'), at('window.jpg'), at('single.jpg')]
  await writeFilmstrip(ffmpegPath, { input: clip, output: whole, durationSec: 4 })
  // Two frames for the stretch from 1 to 9 stand for seconds 1 and 5. The clip ends at 4, so the
  // second one shows its last picture, which is yellow.
  await writeFilmstripWindow(ffmpegPath, {
    input: clip,
    output: part,
    frames: 2,
    startSec: 1,
    endSec: 9,
    durationSec: 4,
  })
  await writeFilmstripWindow(ffmpegPath, {
    input: clip,
    output: single,
    frames: 1,
    startSec: 2.1,
    endSec: 3,
    durationSec: 4,
  })
  const probe = await probeStreams(ffmpegPath, whole)
  // A strip has 12 frames of 160 pixels unless told otherwise.
  expect(probe && videoSize(probe)).toEqual({ width: 12 * 160, height: 90 })
  // Each frame stands for a third of a second and shows where its share begins: frame 5 is at
  // 1.67, in lime, and frame 11 at 3.67, in yellow.
  expect([80, 5 * 160, 11.5 * 160].map((x) => colorAt(whole, 0, x))).toEqual(['red', 'lime', 'yellow'])
  expect([colorAt(part, 0, 80), colorAt(part, 0, 240), colorAt(single, 0)]).toEqual(['lime', 'yellow', 'blue'])
})

// Second 5.5 would be frame 165. The first film has no picture after frame 59, so that one still
// stands. The second has whole pictures at 0, 100 and 200 and is not searched any finer, so 100 is
// shown.
test.each([
  ['stands still to its end', 'strip.mkv', argList`-frames:v 60`, 59],
  ['has no index, to its whole pictures', 'strip.ts', argList`-g 100 -sc_threshold 0 -an`, 100],
])('a filmstrip shows what was on the screen, also of a film that %s', async (_, name, args, shown) => {
  const input = makeNumberedFilm(at(name), { seconds: 8, args })
  const window = { frames: 1, startSec: 5.5, endSec: 6, durationSec: 8 }
  await writeFilmstripWindow(ffmpegPath, { input, output: at(`${name}.png`), ...window })
  expect(numberedFrames(at(`${name}.png`))[0]?.number).toBe(shown)
})

test('a filmstrip fails at once when a part of the film has no picture', async () => {
  // The film has 420 frames, and `-g 600` leaves it a whole picture at its start alone. The second
  // frame of the strip stands for second 12, where none can be found.
  const input = makeNumberedFilm(at('one-picture.ts'), { seconds: 14, args: argList`-g 600 -sc_threshold 0 -an` })
  const window = { frames: 2, startSec: 0, endSec: 24, durationSec: 14 }
  const drawn = writeFilmstripWindow(ffmpegPath, { input, output: at('one-picture.png'), ...window })
  await expect(drawn).rejects.toThrow('no picture')
})

test('a filmstrip goes on in the next file of a recording', async () => {
  const files = [0, 4].map((fromSec) => ({ path: clip, fromSec, untilSec: fromSec + 4 }))
  const output = at('files.jpg')
  // The frames stand for 3.95 and 4.95: the end of the first file, and 0.95 seconds into the
  // second, which starts with red again.
  const window = { startSec: 3.95, endSec: 5.95, durationSec: 8 }
  await writeFilmstripWindow(ffmpegPath, { input: clip, files, output, frames: 2, ...window })
  expect([80, 240].map((x) => colorAt(output, 0, x))).toEqual(['yellow', 'red'])
})

test('a recording of many hours is drawn in parts, none of which is left behind', async () => {
  const [input, output] = [at('evening.mkv'), at('evening.png')]
  // Three colours of three hours each, with one tiny picture every ten seconds, make a recording
  // of nine hours that is still quick to encode.
  const colors = ['red', 'lime', 'blue'].flatMap(
    (color) => argList`-f lavfi -i ${`color=${color}:s=32x18:r=0.1:d=10800`}`,
  )
  execFileSync(ffmpegPath, [
    ...argList`-v error`,
    ...colors,
    ...argList`-filter_complex concat=n=3 -c:v libx264 ${input}`,
  ])
  await writeFilmstrip(ffmpegPath, { input, output, durationSec: 32_400, frames: 3 })
  expect([80, 240, 400].map((x) => colorAt(output, 0, x))).toEqual(['red', 'lime', 'blue'])
  // Parts that were drawn on the way would show up here under the same prefix.
  expect(readdirSync(folder).filter((name) => name.startsWith('evening'))).toEqual(['evening.mkv', 'evening.png'])
})

test('a poster is taken from the first seconds, in the shape in which the film is shown', async () => {
  const [input, output] = [makeWideFilm('poster.mp4'), at('poster.jpg')]
  await writePoster(ffmpegPath, { input, output, durationSec: 4 })
  expect(colorAt(output, 0)).toBe('red')
  const probe = await probeStreams(ffmpegPath, output)
  // The width is twice that of the stored shape, as the pixels are twice as wide as high.
  expect(probe && videoSize(probe)).toEqual({ width: 640, height: 180 })
})

test('a filmstrip has the shape in which the film is shown, or has bars around it', async () => {
  const drawn = ['strip.mp4', 'strip.mkv'].map((name) => ({ input: makeWideFilm(name), output: at(`${name}.png`) }))
  for (const film of drawn) await writeFilmstrip(ffmpegPath, { ...film, durationSec: 4 })
  const [steady, barred] = await Promise.all(drawn.map(({ output }) => probeStreams(ffmpegPath, output)))
  // A frame is 160 wide, and a shape of 32:9 makes it 45 high. The Matroska film keeps the usual
  // 90 and gets bars instead.
  expect([steady, barred].map((probe) => probe && videoSize(probe)?.height)).toEqual([45, 90])
  // The picture of 45 lines lies in the middle, from about 22 to 67, so 15 and 75 are in the bars.
  expect([15, 30, 60, 75].map((y) => colorAt(at('strip.mkv.png'), 0, 80, y))).toEqual(['black', 'red', 'red', 'black'])
})

test('a stretch has the size in which most of it is shown, whatever comes before and after it', async () => {
  // The size changes at 0.5 and at 2. All parts are red, so nothing but the size tells them apart.
  const input = makeResizedFilm(at('often-resized.mkv'), [
    ['red', '160x90', 0.5],
    ['red', '320x180', 1.5],
    ['red', '160x90', 1],
  ])
  const sizeFrom = (startSec: number, endSec: number) => sizeOfStretch(ffmpegPath, input, { startSec, endSec })
  // From 0 to 0.8 the small size has 0.5 seconds and the large one 0.3; from 1 to 2.3 the large
  // one has a whole second. The last stretch lies within the small size.
  expect([await sizeFrom(0, 0.8), await sizeFrom(1, 2.3), await sizeFrom(2.5, 2.9)]).toEqual([
    { width: 160, height: 90 },
    { width: 320, height: 180 },
    { width: 160, height: 90 },
  ])
})

test.each([
  ['with a gap', 0.2],
  ['at once', 0],
])('a recording resized %s is cut as it was shown longest, and is all in its filmstrip', async (how, gapSec) => {
  const windows = [
    ['red', '320x180', 2],
    ['blue', '320x320', 2],
  ] as const
  const input = makeResizedFilm(at(`resized ${how}.mp4`), windows, gapSec)

  // This stretch has 1.5 seconds of the wide red picture and at most one of the square blue one,
  // so it takes the wide size. The later one is blue throughout.
  const across = { startSec: 0.5, endSec: 3 }
  const later = { startSec: 3, endSec: 3.5 }
  await cutClip(ffmpegPath, { input, output: at('across.mp4'), ...across })
  await cutClip(ffmpegPath, { input, output: at('later.mp4'), ...later })
  // Half a second of red against about two of blue: here the square size wins.
  await cutClip(ffmpegPath, { input, output: at('mostly-later.mp4'), startSec: 1.5, endSec: 4 })
  await cutSections(ffmpegPath, { input, output: at('both.mp4'), sections: [across, later], stem: at('both') })
  expect(await readMp4Duration(at('across.mp4'))).toBeCloseTo(2.5, 1)
  // Looks at the left edge, the middle and the right edge, so that bars at the sides are seen.
  const seen = (name: string, sec: number) => [10, 160, 310].map((x) => colorAt(at(name), sec, x))
  expect(seen('across.mp4', 0.2)).toEqual(['red', 'red', 'red'])
  for (const [name, sec] of [
    ['across.mp4', 2],
    ['both.mp4', 2.8],
  ] as const)
    expect(seen(name, sec)).toEqual(['black', 'blue', 'black'])
  for (const [name, sec] of [
    ['later.mp4', 0.2],
    ['mostly-later.mp4', 2],
  ] as const)
    expect(seen(name, sec)).toEqual(['blue', 'blue', 'blue'])
  expect([60, 160].map((y) => colorAt(at('mostly-later.mp4'), 0.2, 160, y))).toEqual(['black', 'red'])

  await writeFilmstrip(ffmpegPath, { input, output: at('resized.png'), durationSec: 4.2 })
  // A frame stands for 0.35 seconds. Frame 5 is at 1.75 and frame 7 at 2.45; frame 6, at 2.1, is
  // left out because it falls into the gap of the first case.
  expect([1, 5, 7, 11].map((frame) => colorAt(at('resized.png'), 0, (frame + 0.5) * 160))).toEqual([
    'red',
    'red',
    'blue',
    'blue',
  ])
})

// Pictures whose colours are stored at half size need an even width and height, so the odd column
// or line goes.
test.each([
  ['odd.webm', '321x181', { width: 320, height: 180 }],
  ['odd.mkv', '161x90', { width: 160, height: 90 }],
])('%s of a size that encoders refuse can be cut', async (name, size, expected) => {
  const input = at(name)
  execFileSync(ffmpegPath, [...argList`-v error -f lavfi -i testsrc=s=${size}:d=1 -c:v libvpx-vp9 -cpu-used 8`, input])
  const output = at(`cut-${name}`)
  await cutClip(ffmpegPath, { input, output, startSec: 0, endSec: 0.5 })
  const probe = await probeStreams(ffmpegPath, output)
  expect(probe && videoSize(probe)).toEqual(expected)
})

test('a stretch that a cut-off recording does not have fails', async () => {
  const whole = at('whole.mp4')
  execFileSync(ffmpegPath, [...argList`-v error -i ${clip} -c copy -movflags +faststart`, whole])
  // With `+faststart` the index is at the front and survives the cut-off. The file still opens and
  // claims its four seconds, but the pictures after 3.5 are gone.
  truncateSync(whole, Math.floor(statSync(whole).size * 0.6))
  const cut = cutClip(ffmpegPath, { input: whole, output: at('none.mp4'), startSec: 3.5, endSec: 4 })
  await expect(cut).rejects.toThrow('found no picture')
})

// Every write to `/dev/full` fails as if the disk were full. Systems without that device skip the
// test.
test.skipIf(!existsSync('/dev/full')).each([
  ['whatever the tool answers', argList`-c copy`],
  ['whatever an encoder says after it', argList`-c:v libx264 -threads 1`],
])('a full disk is a failure, %s', async (_, codec) => {
  const args = [...argList`-y -i ${clip}`, ...codec, ...argList`-f matroska /dev/full`]
  // The failure has to name its cause, even when an encoder prints more lines after it.
  await expect(runJob(ffmpegPath, { args, timeoutMs: 9000, label: 'test' })).rejects.toThrow('No space left')
})

test('files that are no clips fail with a reason', async () => {
  writeFileSync(at('empty.mp4'), '')
  writeFileSync(at('text.mp4'), 'not a video')
  // An empty file, one with other content, and none at all: the probes answer with undefined,
  // while a cut throws with the tool's exit code and a reason.
  for (const name of ['empty.mp4', 'text.mp4', 'missing.mp4']) {
    expect(await probeStreams(ffmpegPath, at(name))).toBeUndefined()
    expect(await readMp4Duration(at(name))).toBeUndefined()
    const cut = cutClip(ffmpegPath, { input: at(name), output: at('never.mp4'), startSec: 0, endSec: 1 })
    await expect(cut).rejects.toThrow(/^ffmpeg trim exited \d+: /)
  }
  // A failed cut leaves no output behind.
  expect(existsSync(at('never.mp4'))).toBe(false)
})
