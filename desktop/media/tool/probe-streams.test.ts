/*
 * Feeds written-out ffmpeg banners to the parser and checks what it and the functions for size and
 * frame rate make of them, so no ffmpeg is needed.
 */
import { expect, test } from 'vitest'
import { frameRate, parseFfmpegBanner, videoSize } from './probe-streams.ts'

test('a banner is read up to the second input', () => {
  // The file name holds ", from " itself, so the format's name must end at the first one. The
  // title above the streams belongs to no stream and is dropped, while the later "Title" counts
  // despite its capital.
  const banner = `ffmpeg version 5
Input #0, mov,mp4,m4a, from 'a clip, from here.mp4':
  Metadata:
    title           : of the file
  Duration: 01:02:03.50, start: 0.000000, bitrate: 400 kb/s
  Stream #0:0[0x1](und): Video: h264 (High) (avc1 / 0x31637661), yuv420p(tv, bt709), 1280x720 [SAR 1:1 DAR 16:9], 59.94 fps, 59.94 tbr (default)
    Metadata:
      handler_name    : VideoHandler
  Stream #0:1[0x2](eng): Audio: aac (LC), 48000 Hz, stereo, fltp, 192 kb/s (default)
    Metadata:
      Title           : Game: all
  Stream #0:2: Audio: pcm_s16le, 44100 Hz, 5.1(side), s16
  Stream #0:3: Attachment: ttf
Input #1, wav, from 'other.wav':
  Stream #1:0: Audio: pcm_s16le, 8000 Hz, mono`
  // The length is 3600 + 2 * 60 + 3.5 seconds. "5.1(side)" is not among the known layouts, so that
  // stream gets neither layout nor channels.
  expect(parseFfmpegBanner(banner)).toEqual({
    formatName: 'mov,mp4,m4a',
    durationSec: 3723.5,
    streams: [
      {
        index: 0,
        kind: 'video',
        codec: 'h264',
        isDefault: true,
        language: 'und',
        width: 1280,
        height: 720,
        fps: expect.closeTo(59.94, 2),
        colors: 'bt709',
        handlerName: 'VideoHandler',
      },
      {
        index: 1,
        kind: 'audio',
        codec: 'aac',
        isDefault: true,
        language: 'eng',
        channelLayout: 'stereo',
        channels: 2,
        sampleRateHz: 48_000,
        title: 'Game: all',
      },
      { index: 2, kind: 'audio', codec: 'pcm_s16le', isDefault: false, sampleRateHz: 44_100 },
      { index: 3, kind: 'other', codec: 'ttf', isDefault: false },
    ],
  })
})

// The heading's spelling and the sign of the angle vary; both are a quarter turn that swaps the
// sides.
test.each(['displaymatrix: rotation of -90.00 degrees', 'Display Matrix: rotation of 90.00 degrees'])(
  'a phone’s video has the size in which it is shown: %s',
  (sideData) => {
    // The "Side data:" line looks like metadata with an empty value and must not end the stream.
    const picture = '  Stream #0:0: Video: h264, yuv420p, 1920x1080, 30 fps\n    Side data:\n'
    const probe = parseFfmpegBanner(`Input #0, mov, from 'phone':\n${picture}      ${sideData}`)
    expect(probe && videoSize(probe)).toEqual({ width: 1080, height: 1920 })
  },
)

// A usable tbr beats the average, as 60 beats 42.35. "1k" and "90k" don't parse as numbers and 240
// is above the limit of 200, so there the average decides. An average that is no real rate, such
// as 30.04 or 13.6, goes up to the next of the fine rates, 60.
test.each([
  ['29.97 fps, 29.97 tbr', 29.97],
  ['42.35 fps, 60 tbr', 60],
  ['42.35 fps, 1k tbr', 60],
  ['30.04 fps, 240 tbr', 60],
  ['13.6 fps, 13.6 tbr', 60],
  ['23.98 fps, 90k tbr', 23.98],
  ['30.03 fps, 30 tbr', 30],
])('a recording of %s is one of %d frames a second', (rates, expected) => {
  const probe = parseFfmpegBanner(`Input #0, mov, from 'clip':\n  Stream #0:0: Video: h264, yuv420p, 64x64, ${rates}`)
  // Two decimals are enough, because 23.98 becomes 24 / 1.001, about 23.976.
  expect(probe && frameRate(probe)).toBeCloseTo(expected, 2)
})

test('a file that cannot be opened gives nothing, and one without a length no length', () => {
  expect(parseFfmpegBanner('clip.mp4: Invalid data found when processing input')).toBeUndefined()
  const live = "Input #0, flv, from 'live':\n  Duration: N/A, start: 0.0"
  // "N/A" doesn't match the clock pattern, so the length stays unset rather than becoming zero or
  // NaN.
  expect(parseFfmpegBanner(live)).toEqual({ formatName: 'flv', streams: [] })
})
