import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ffmpegPath, makeClip } from '../desktop/media/test/clips.ts'
import type { CaptionStyle } from '../shared/captions/caption-style.ts'
import { type Kestova, startKestova } from './kestova.ts'

const AT_SEC = 1.5
/** As a share of the picture: page and media tool round small letters differently. */
const PLACE_SLACK = 0.015
const COLOR_SLACK = 32
const CUE = { startSec: 1, endSec: 2, text: 'Nice shot, gg' }

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova({
    prepare(home) {
      const folder = join(home, 'Videos', 'Kestova', 'Clips')
      mkdirSync(folder, { recursive: true })
      const colors = ['blue', 'blue', 'blue']
      makeClip(join(folder, 'wide.mp4'), { colors, size: '1280x720' })
      makeClip(join(folder, 'tall.mp4'), { colors, size: '720x1280' })
    },
  })
  await kestova.page.evaluate(async () => {
    localStorage.setItem('kestova.captionStudio.tourSeen', '1')
    await electronAPI.media.setConsent(false) // answers the question of the first visit
  })
})
afterAll(() => kestova?.stop())

/** Stores the caption, draws it into a copy of the clip and answers the clip's id with the copy's file. */
const burn = (name: string, style: CaptionStyle) =>
  kestova.page.evaluate(
    async ({ file, cue, captionStyle }) => {
      const clips = await electronAPI.media.getClips()
      const clipId = clips.find(({ filePath }) => filePath.endsWith(file))?.id ?? ''
      await electronAPI.captions.prepareCaptions(clipId)
      await electronAPI.captions.updateCaptions({ clipId, cues: [cue] })
      await electronAPI.captions.updateStyle({ clipId, style: captionStyle })
      const burned = await electronAPI.captions.burn({ clipId, replace: false })
      return { clipId, output: burned.ok ? burned.output : '' }
    },
    { file: name, cue: CUE, captionStyle: style },
  )

/** The picture of the studio, without what is laid over it for the player's hand. */
async function studioPicture(clipId: string) {
  const { page } = kestova
  await page.goto(`http://kestova.localhost/captures/${clipId}/captions`)
  const video = page.locator('video').first()
  await expect.poll(() => video.evaluate((element: HTMLVideoElement) => element.readyState)).toBeGreaterThan(1)
  await video.evaluate((element: HTMLVideoElement, sec) => (element.currentTime = sec), AT_SEC)
  await page.getByTestId('stage-caption').waitFor()
  await page.addStyleTag({ content: '[data-testid=safe-area] { visibility: hidden }' })
  await page.evaluate(() => document.fonts.ready)
  return video.screenshot()
}

interface Picture {
  width: number
  height: number
  pixels: Buffer
}

/** Reads a picture, or the frame of a video, in the size of another. */
function read(args: string[], size?: { width: number; height: number }, input?: Buffer): Picture {
  const scale = size ? ['-vf', `scale=${size.width}:${size.height}:flags=area`] : []
  const options = ['-v', 'error', ...args, ...scale, '-frames:v', '1', '-c:v', 'ppm', '-f', 'image2pipe', '-']
  const picture = execFileSync(ffmpegPath, options, { input, maxBuffer: 2 ** 28 })
  const [header = '', width, height] = /^P6\s(\d+) (\d+)\s255\s/.exec(picture.toString('latin1', 0, 40)) ?? []
  return { width: Number(width), height: Number(height), pixels: picture.subarray(header.length) }
}

const edge = (values: readonly number[], pick: (a: number, b: number) => number) =>
  values.reduce((a, b) => pick(a, b), values[0] ?? 0)

/** Where the caption is drawn, and its mean color there. */
function captionIn({ width, height, pixels }: Picture) {
  const [xs, ys]: [number[], number[]] = [[], []]
  let drawn = 0
  const sum = [0, 0, 0]
  for (let index = 0; index < width * height; index++) {
    const color = [...pixels.subarray(index * 3, index * 3 + 3)]
    const [red = 0, green = 0, blue = 0] = color
    if (red + green + 255 - blue < 120) continue
    xs.push(index % width)
    ys.push(Math.floor(index / width))
    drawn++
    for (const channel of [0, 1, 2]) sum[channel] = (sum[channel] ?? 0) + (color[channel] ?? 0)
  }
  return {
    place: [
      edge(xs, Math.min) / width,
      edge(xs, Math.max) / width,
      edge(ys, Math.min) / height,
      edge(ys, Math.max) / height,
    ],
    color: sum.map((total) => total / drawn),
  }
}

test.each<[string, string, CaptionStyle]>([
  ['bold-pop', 'wide.mp4', { preset: 'bold-pop' }],
  ['outline', 'wide.mp4', { preset: 'outline' }],
  ['minimal', 'wide.mp4', { preset: 'minimal' }],
  ['boxed', 'wide.mp4', { preset: 'boxed' }],
  ['a highlighted word', 'wide.mp4', { preset: 'bold-pop', karaoke: true }],
  ['a tall clip', 'tall.mp4', { preset: 'bold-pop' }],
])('the studio shows what is drawn into the clip: %s', async (_, file, style) => {
  const { clipId, output } = await burn(file, style)
  const shown = read(['-i', 'pipe:'], undefined, await studioPicture(clipId))
  const drawn = captionIn(read(['-ss', String(AT_SEC), '-i', output], shown))
  const seen = captionIn(shown)
  for (const [index, share] of drawn.place.entries())
    expect(Math.abs(share - (seen.place[index] ?? 0))).toBeLessThan(PLACE_SLACK)
  for (const [index, value] of drawn.color.entries())
    expect(Math.abs(value - (seen.color[index] ?? 0))).toBeLessThan(COLOR_SLACK)
})
