// What the site's first page shows of Kestova: scenes of the running program, each cut to what matters.
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium } from 'playwright'
import { findGame } from '../standins/service/games/catalogue.ts'
import type { Kestova } from '../tests/kestova.ts'

const PROJECT = join(import.meta.dirname, '..')
const PICTURES = join(PROJECT, 'standins', 'service', 'pictures')
const TARGET = join(PROJECT, 'client', 'assets', 'home')
const SITE = 'http://kestova.localhost'
const SETTLE_MS = 4000
/** Half way through its time on the screen. */
const BANNER_MS = 1500
const CARD = 16 / 10
const TILE = 112 / 72
const [CARD_PX, TILE_PX] = [800, 336]

const HOUR_MS = 3_600_000
const STREAM_SEC = 5 * 3600
const STREAM_ID = 'friday'

/** A picture that stands still, as a film of that length. */
function makeFilm(picture: string, path: string, seconds: number, framesPerSecond: number) {
  const scaled = 'scale=1280:720:force_original_aspect_ratio=increase,crop=1280:720,format=yuv420p'
  const input = ['-loop', '1', '-framerate', `${framesPerSecond}`, '-i', join(PICTURES, `${picture}.webp`)]
  const coding = ['-vf', scaled, '-c:v', 'libx264', '-preset', 'ultrafast', '-t', `${seconds}`]
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...input, ...coding, path])
}

const CLIPS = [
  { picture: 'driftline-1', game: 'Driftline 88', moments: [4, 9, 14, 21], category: 'goal' },
  { picture: 'emberwake-2', game: 'Emberwake', moments: [6, 12, 19, 26], category: 'boss' },
]
const clipName = (place: number) => `kestova-clip-17000000${place}0000.mp4`

/** Two clips and the recording of a long stream, as a player's machine has them. */
export function layRecordings(home: string) {
  const clips = join(home, 'Videos', 'Kestova', 'Clips')
  const userData = join(home, 'user-data')
  const manifests = join(userData, 'kestova-manifests')
  for (const folder of [clips, manifests]) mkdirSync(folder, { recursive: true })
  for (const [place, { picture, game, moments, category }] of CLIPS.entries()) {
    const name = clipName(place)
    makeFilm(picture, join(clips, name), 30, 10)
    const manifest = {
      manifestVersion: 2,
      clipBasename: name,
      capture: { capturedAt: new Date(Date.now() - HOUR_MS).toISOString(), durationSec: 30, origin: 'auto' },
      game: { name: game },
      tracks: {},
      moments: moments.map((atSec) => ({ atSec, category, source: 'gep-event' })),
      captions: [],
    }
    writeFileSync(join(manifests, `${name}.json`), JSON.stringify(manifest))
  }

  const film = join(home, 'Friday stream.mp4')
  makeFilm('gloamwood-1', film, STREAM_SEC, 0.2)
  const poster = join(userData, 'vod-posters', `vod-${STREAM_ID}.jpg`)
  mkdirSync(dirname(poster), { recursive: true })
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', join(PICTURES, 'gloamwood-1.webp'), poster])
  const [startMs, lengthMs] = [Date.now() - 8 * HOUR_MS, STREAM_SEC * 1000]
  const kinds = ['kill', 'kill', 'multikill', 'kill', 'ace', 'round_win', 'kill', 'clutch', 'match_win']
  const moments = Array.from({ length: 36 }, (_, place) => {
    const offsetMs = Math.round(lengthMs * (0.02 + place / 38 + Math.sin(place * 5) / 90))
    const category = kinds[place % kinds.length]
    return { externalId: `gep:${place}`, atMs: startMs + offsetMs, offsetMs, category, source: 'gep' }
  }).toSorted((a, b) => a.offsetMs - b.offsetMs)
  const stream = {
    id: `vod-${STREAM_ID}`,
    sessionClientId: STREAM_ID,
    state: 'ready',
    streamStartedMs: startMs,
    streamEndedMs: startMs + lengthMs,
    interrupted: false,
    segments: [
      {
        path: film,
        t0Ms: startMs,
        endedMs: startMs + lengthMs,
        container: 'mp4',
        sizeBytes: statSync(film).size,
        durationSec: STREAM_SEC,
      },
    ],
    moments,
    pins: [{ id: 'pin', offsetSec: STREAM_SEC * 0.4, label: 'The last light' }],
    cuts: {
      points: [0.1, 0.18, 0.34, 0.45, 0.6, 0.68, 0.82, 0.93].map((share) => Math.round(share * STREAM_SEC)),
      removed: [true, false, true, false, true, false, true, false, true],
    },
    markerCount: 0,
    posterPath: poster,
    gameNames: ['Gloamwood'],
    createdAt: new Date(startMs).toISOString(),
    importedAt: new Date().toISOString(),
    momentsUploaded: true,
  }
  const index = {
    version: 1,
    lastScanMs: null,
    dismissedRecordings: [],
    offeredRecordings: [],
    vods: { [stream.id]: stream },
  }
  writeFileSync(join(userData, 'kestova-vod-index.json'), JSON.stringify(index))
}

interface Region {
  x: number
  y: number
  width: number
  height: number
}

const region = (x: number, y: number, width: number, ratio: number): Region => ({ x, y, width, height: width / ratio })

/** Takes the scenes with these names, or all. */
export async function takeHomePictures({ page, serviceUrl }: Kestova, wanted: readonly string[] = []) {
  mkdirSync(TARGET, { recursive: true })
  const browser = await chromium.launch({ executablePath: process.env['CHROMIUM'] ?? '/usr/bin/chromium' })
  const phone = await browser.newPage({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true })

  async function take(name: string, cut: Region, widthPx = CARD_PX, from = page) {
    const chrome = await from.context().newCDPSession(from)
    const clip = { ...cut, scale: widthPx / cut.width }
    const { data } = await chrome.send('Page.captureScreenshot', { format: 'webp', quality: 82, clip })
    writeFileSync(join(TARGET, `${name}.webp`), Buffer.from(data, 'base64'))
  }

  async function open(address: string, width = 1280, height = 800) {
    await page.setViewportSize({ width, height })
    await page.goto(SITE + address)
    await page.addStyleTag({ content: ':root { --app-floating-actions: hidden }' })
    await page.waitForTimeout(SETTLE_MS)
  }

  const button = (name: string) => page.getByRole('button', { name, exact: true })

  async function showBanner(picture: string, query: string) {
    await page.setViewportSize({ width: 600, height: 375 })
    await page.goto(`${SITE}/pages/banner.html?chime=off&${query}`)
    const game = readFileSync(join(PICTURES, `${picture}.webp`)).toString('base64')
    const content = `html { background: url(data:image/webp;base64,${game}) center / cover }`
    await page.addStyleTag({ content })
    await page.waitForTimeout(BANNER_MS)
  }

  const scenes = {
    async stream() {
      await open(`/content?clip=clip-vod-vod-${STREAM_ID}`, 1170, 690)
      await page.waitForTimeout(SETTLE_MS)
      await take('clipper', region(5, 45, 860, 4 / 3), 1136)
      await page.setViewportSize({ width: 900, height: 675 })
      await page.waitForTimeout(SETTLE_MS)
      await take('audience-streamers', region(14, 95, 578, CARD))
      await take('step-pick', region(14, 318, 570, CARD))
      await take('way-mix', region(190, 418, 400, CARD))
    },
    async library() {
      await open('/content?tab=clips')
      await take('clipper-cloud', region(105, 362, 250, TILE), TILE_PX)
      await open('/content?tab=vods')
      const card = await page.getByTestId('media-card').first().boundingBox()
      if (card) await take('clipper-vods', region(card.x, card.y, card.width, TILE), TILE_PX)
    },
    async trimmer() {
      const clips = await page.evaluate(async () => (await electronAPI.media.getClips()).map(({ id }) => id))
      await open(`/content?clip=${clips.at(-1)}`, 900, 640)
      for (const [name, at] of [
        ['In', '8'],
        ['Out', '22'],
      ] as const) {
        await page.getByRole('textbox', { name, exact: true }).fill(at)
        await page.keyboard.press('Enter')
      }
      await page.waitForTimeout(SETTLE_MS)
      await take('audience-clippers', region(14, 215, 580, CARD))
      await page.keyboard.press('Escape')
      await button('Discard trim').click()
    },
    async captions() {
      await open('/content?tab=clips', 900, 640)
      await page.getByTestId('media-card').filter({ hasText: 'Driftline' }).first().click()
      await button('Add captions').click()
      await page.waitForTimeout(SETTLE_MS)
      for (const [sec, text] of [
        [1, 'don’t brake.'],
        [3, 'DON’T brake.'],
        [5, 'okay. brake.'],
      ] as const) {
        await page.evaluate(`document.querySelector('video').currentTime = ${sec}`)
        await button('Add a caption manually').click()
        await page.getByRole('textbox', { name: 'Caption text' }).fill(text)
        await page.keyboard.press('Enter')
      }
      await page.waitForTimeout(SETTLE_MS)
      await take('clipper-captions', region(141, 495, 218, TILE), TILE_PX)
      await take('way-control', region(60, 312, 504, CARD))
    },
    async profiles() {
      for (const [name, address] of [
        ['phone-profile', '/profile/juno_exe?view=shared'],
        ['phone-posts', '/profile/okto_9'],
      ] as const) {
        await phone.goto(serviceUrl + address)
        await phone.getByRole('heading', { level: 1 }).waitFor()
        await phone.waitForTimeout(2 * SETTLE_MS)
        await take(name, { x: 0, y: 0, width: 390, height: 823 }, 520, phone)
      }
      await open('/profile/mirelle')
      await take('profile-links', region(440, 556, 250, TILE), TILE_PX)
      await take('profile-posts', region(444, 300, 225, TILE), TILE_PX)
      await open('/profile/okto_9')
      await take('profile-live', region(73, 183, 212, TILE), TILE_PX)
      await open('/profile/mirelle?edit=design')
      await take('profile-theme', region(116, 252, 270, TILE), TILE_PX)
    },
    async game() {
      await open(`/games/external/${findGame('Emberwake')?.externalGameId}`, 1000, 700)
      await page.waitForTimeout(SETTLE_MS)
      await take('audience-developers', region(80, 50, 800, CARD))
    },
    async editor() {
      await open('/content/styles/new?name=Night%20drive', 1393, 769)
      await button('Badge + Text').click()
      await button('Text box').click()
      await page.getByRole('button', { name: /Same as the clip/ }).click()
      await page.getByRole('option', { name: 'Portrait (crop)' }).click()
      await page.waitForTimeout(SETTLE_MS)
      await take('template-editor', { x: 0, y: 0, width: 1393, height: 769 }, 1393)
    },
    async styling() {
      await open('/content?tab=clips', 1000, 720)
      await page.getByTestId('media-card').filter({ hasText: 'Emberwake' }).first().click({ button: 'right' })
      await page.getByRole('menuitem', { name: 'Apply a template' }).click()
      await page.waitForTimeout(SETTLE_MS)
      await page.waitForTimeout(SETTLE_MS) // until the notice about the clip's download is gone
      await take('step-style', region(30, 78, 620, CARD))
      await page.getByRole('dialog', { name: 'Apply a template' }).getByRole('button', { name: 'Apply' }).click()
      await page.waitForTimeout(2 * SETTLE_MS)
      await take('way-auto', region(228, 132, 544, CARD))
    },
    async banners() {
      await showBanner('saltmere-1', 'hotkey=F7&snip=F6&quickSnip=F9&persist=1')
      await take('step-record', region(0, 0, 600, CARD))
      await showBanner('derby-1', 'mode=clip-taken')
      await take('audience-gamers', region(0, 0, 600, CARD))
      await showBanner('quorum-1', 'mode=auto-clip&reason=MULTI%20KILL')
      await take('clipper-autoClip', region(0, 0, 330, TILE), TILE_PX)
    },
  }

  try {
    for (const [name, takeScene] of Object.entries(scenes)) {
      if (wanted.length === 0 || wanted.includes(name)) await takeScene()
    }
  } finally {
    await browser.close()
  }
}
