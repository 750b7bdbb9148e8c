/*
 * Checks that the studio shows a caption as the program draws it into the video. For each style,
 * `burn` stores the captions and makes a copy of the clip with them, `studioPictures` photographs
 * the page in the middle of each second, and `read` takes the copy's frame of the same time at the
 * same size. `compare` then weighs the two, pixel by pixel. The clips are plain gray, so whatever
 * clearly differs from gray in either picture counts as caption.
 */
import { execFileSync } from 'node:child_process'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ffmpegPath } from '../desktop/media/test/clips.ts'
import type { CaptionStyle } from '../shared/captions/caption-style.ts'
import { passFirstVisits } from './first-visit.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { layClips } from './lay-clips.ts'

/**
 * Texts of different lengths and alphabets, for which page and program might measure, wrap or choose letters
 * differently.
 */
const TEXTS = [
  'Nice shot, gg',
  'He held the half-wall, so I went one-versus-four with an AK-47 and/or a knife!',
  'Die Geschwindigkeitsbegrenzung im Verteidigungsturm hat’s gerettet, weiß ich genau',
  '待って、後ろに敵がいるよ!今のは神プレイ「やった」って言うしかないでしょ、すごい。',
  '等一下，他在我后面！这波操作太秀了，三打一还能赢，兄弟们冲啊。',
  '뒤에 적이 있어요, 조심하세요! 정말 대단한 플레이였어요, 이번 판은 이겼어요',
  'ระวังข้างหลังมีศัตรูอยู่นะเพื่อนรีบหลบไปทางซ้ายเร็วเข้าเราใกล้จะชนะแล้ว',
  'Осторожно, сзади противник! Невероятная реакция, мы выиграли этот раунд вчетвером',
  'احذر، العدو خلفك! كانت هذه أفضل لقطة رأيتها اليوم في اللعبة، أحسنت gg',
  'Clutch 😂🔥 I am never going to forget this one 👍🏽 well played everybody ❤️',
]
const PATIENCE_MS = 180_000
/** How much of a caption may look different, as page and program draw the edges of small letters differently. */
const EDGES = 0.25
/**
 * In steps of a channel that runs from 0 to 255, for the average over the caption's pixels in the
 * worst of the three channels.
 */
const COLOR_SLACK = 10
/** The brightness of the clip behind the captions. */
const GRAY = 128

let kestova: Kestova
beforeAll(async () => {
  kestova = await startKestova({
    prepare: (home) =>
      layClips(home, {
        'wide.mp4': { colors: TEXTS.map(() => 'gray'), size: '1280x720' },
        'tall.mp4': { colors: ['gray'], size: '720x1280' },
      }),
  })
  await passFirstVisits(kestova.page)
})
afterAll(() => kestova?.stop())

/**
 * Stores one caption for each second and draws them into a copy of the clip. Returns the clip's id and the copy's file.
 */
const burn = (name: string, style: CaptionStyle, texts: readonly string[]) =>
  kestova.page.evaluate(
    async ({ file, cues, captionStyle }) => {
      const clips = await electronAPI.media.getClips()
      const clipId = clips.find(({ filePath }) => filePath.endsWith(file))?.id ?? ''
      await electronAPI.captions.prepareCaptions(clipId)
      await electronAPI.captions.updateCaptions({ clipId, cues })
      await electronAPI.captions.updateStyle({ clipId, style: captionStyle })
      const burned = await electronAPI.captions.burn({ clipId, replace: false })
      // A refusal puts its reason where the path of the copy would be, so ffmpeg fails on it later
      // and the error names that reason.
      return { clipId, output: burned.ok ? burned.output : burned.reason }
    },
    { file: name, cues: texts.map((text, sec) => ({ startSec: sec, endSec: sec + 1, text })), captionStyle: style },
  )

/** The studio's picture in the middle of each second, without its handles and frames. */
async function* studioPictures(clipId: string, count: number) {
  const { page } = kestova
  await page.goto(`http://kestova.localhost/captures/${clipId}/captions`)
  const video = page.locator('video').first()
  await page.waitForFunction(() => (document.querySelector('video')?.readyState ?? 0) > 1)
  await page.getByTestId('stage-caption').waitFor()
  await page.addStyleTag({ content: '[data-testid=safe-area] { visibility: hidden }' })
  // Until its fonts have arrived, the page may draw the caption in a substitute whose letters have
  // other widths.
  await page.evaluate(() => document.fonts.ready)
  for (let sec = 0; sec < count; sec++) {
    await video.evaluate(async (element: HTMLVideoElement, atSec) => {
      const arrived = new Promise((resolve) => element.addEventListener('seeked', resolve, { once: true }))
      element.currentTime = atSec
      await arrived
      // The first callback runs before its frame is painted and the second one after that, so the
      // screenshot shows the new time and not the one before.
      await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))
    }, sec + 0.5)
    yield video.screenshot()
  }
}

/**
 * The pixels run in rows from the top, with three bytes for each: red, green and blue.
 */
interface Picture {
  width: number
  height: number
  pixels: Buffer
}

/** Reads a picture, or a frame of a video, at the given size. */
function read(args: string[], size?: { width: number; height: number }, input?: Buffer): Picture {
  // The copy's frame is brought to the size of the screenshot, because `compare` walks through
  // both by the same byte positions.
  const scale = size ? ['-vf', `scale=${size.width}:${size.height}:flags=area:in_color_matrix=bt709`] : []
  const options = ['-v', 'error', ...args, ...scale, '-frames:v', '1', '-c:v', 'ppm', '-f', 'image2pipe', '-']
  // The pixels of a 1280x720 picture take 2,764,800 bytes, more than the 1 MiB of output that Node
  // allows by default.
  const picture = execFileSync(ffmpegPath, options, { input, maxBuffer: 2 ** 28 })
  // For 1280x720 the header has 16 bytes. Latin1 turns each byte into one character, so the length
  // of the matched text is also the place where the pixels begin.
  const [header = '', width, height] = /^P6\s(\d+) (\d+)\s255\s/.exec(picture.toString('latin1', 0, 40)) ?? []
  return { width: Number(width), height: Number(height), pixels: picture.subarray(header.length) }
}

/** Which share of the captions' pixels differs between the pictures, and how far their average colours are apart. */
function compare(seen: Buffer, drawn: Buffer) {
  const sums = [0, 0, 0]
  let [shown, different] = [0, 0]
  for (let at = 0; at < seen.length; at += 3) {
    const gaps = [0, 1, 2].map((channel) => (seen[at + channel] ?? 0) - (drawn[at + channel] ?? 0))
    const pixels = [...seen.subarray(at, at + 3), ...drawn.subarray(at, at + 3)]
    // Skips a pixel if all six values, three from each picture, lie between 89 and 167: it is
    // background in both. A letter that just one of the pictures shows still counts.
    if (pixels.every((value) => Math.abs(value - GRAY) < 40)) continue
    shown++
    if (gaps.some((gap) => Math.abs(gap) > 100)) different++
    // The gaps keep their sign, so edges that are brighter in one place and darker in another
    // cancel out. What remains is a shift of the whole colour.
    for (const [channel, gap] of gaps.entries()) sums[channel] = (sums[channel] ?? 0) + gap
  }
  // With 500 different pixels of 4,000 the share is 0.125, which is below EDGES. If neither
  // picture shows a caption, the divisions give NaN, and the comparisons in the test are false.
  return { shown, different: different / shown, color: Math.max(...sums.map((sum) => Math.abs(sum / shown))) }
}

const usual = TEXTS.slice(0, 1)
test.each<[string, string, CaptionStyle, readonly string[]]>([
  ['letters of the whole world', 'wide.mp4', { preset: 'bold-pop' }, TEXTS],
  ['outline', 'wide.mp4', { preset: 'outline', color: '#2CDDB9' }, usual],
  ['minimal', 'wide.mp4', { preset: 'minimal' }, usual],
  ['boxed', 'wide.mp4', { preset: 'boxed', backgroundColor: '#00FF00', backgroundOpacity: 1 }, usual],
  ['a highlighted word', 'wide.mp4', { preset: 'bold-pop', karaoke: true }, usual],
  ['a tall clip', 'tall.mp4', { preset: 'bold-pop' }, usual],
])(
  'the studio shows the caption as it is drawn into the clip: %s',
  async (_, file, style, texts) => {
    const { clipId, output } = await burn(file, style, texts)
    // Runs in step with the pictures: 0.5, 1.5, 2.5 and so on. It is the place to read in the
    // copy, and less 0.5 it is the index of the text. The soft check lets the remaining texts be
    // compared after one has failed.
    let sec = 0.5
    for await (const picture of studioPictures(clipId, texts.length)) {
      const seen = read(['-i', 'pipe:'], undefined, picture)
      const { shown, different, color } = compare(seen.pixels, read(['-ss', String(sec), '-i', output], seen).pixels)
      expect
        .soft([shown > 500, different < EDGES, color < COLOR_SLACK], `${texts[sec - 0.5]} ${different} ${color}`)
        .toEqual([true, true, true])
      sec++
    }
  },
  PATIENCE_MS,
)
