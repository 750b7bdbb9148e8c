// Takes the pictures for the site's first page: scenes of the running program, each cut to its important part.
import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { chromium, type Locator, type Page } from 'playwright'
import { findGame } from '../standins/service/games/catalogue.ts'
import { findTestBrowser } from '../tests/browser.ts'
import { clipsFolderIn, type Kestova, until } from '../tests/kestova.ts'

/**
 * Takes its pictures from the running program, filled with prepared recordings. `layRecordings`
 * writes films, manifests and the index of streams into a home folder, and has to come before the
 * scenes that show them. `takeHomePictures` then runs its scenes one after the other on the same
 * page: each opens an address, waits with `settle`, finds an element as an anchor and cuts a
 * region beside it. The offsets are in the page's pixels and fit the window size that the scene
 * sets, so a change to the size or the layout means measuring them again.
 */
const PROJECT = join(import.meta.dirname, '..')
const PICTURES = join(PROJECT, 'standins', 'service', 'pictures')
const TARGET = join(PROJECT, 'client', 'assets', 'home')
const SITE = 'http://kestova.localhost'
const SETTLE_MS = 3000
const REST_MS = 800
/** Half of the time for which a banner is shown. */
export const BANNER_MS = 1500
const CARD = 16 / 10
const TILE = 112 / 72
/** The shape of a clip's picture. */
const FILM = 16 / 9
/** A film strip shows this many pictures. */
const STRIP_TILES = 5
/**
 * Widths of the saved files. With their shapes, a card is 800 × 500 and a tile 336 × 216.
 */
const [CARD_PX, TILE_PX] = [800, 336]

const HOUR_MS = 3_600_000
const STREAM_SEC = 5 * 3600
const STREAM_ID = 'friday'

/** Makes a film of this length from one picture. */
function makeFilm(picture: string, path: string, seconds: number, framesPerSecond: number) {
  // Enlarges or shrinks the picture until it covers the frame, then cuts off what sticks out: 1600
  // × 1200 becomes 1280 × 960 and loses 240 rows.
  const scaled = 'scale=1280:720:force_original_aspect_ratio=increase,crop=1280:720,format=yuv420p'
  const input = ['-loop', '1', '-framerate', `${framesPerSecond}`, '-i', join(PICTURES, `${picture}.webp`)]
  // The looped picture has no end of its own, so `-t` is what ends the film.
  const coding = ['-vf', scaled, '-c:v', 'libx264', '-preset', 'ultrafast', '-t', `${seconds}`]
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...input, ...coding, path])
}

/**
 * The moments are seconds, and have to lie within the 30 that `layRecordings` gives each clip.
 */
const CLIPS = [
  { picture: 'driftline-1', game: 'Driftline 88', moments: [4, 9, 14, 21], category: 'goal' },
  { picture: 'emberwake-2', game: 'Emberwake', moments: [6, 12, 19, 26], category: 'boss' },
]
/**
 * Place 0 gives 1700000000000 and place 1 gives 1700000010000. The number keeps its 13 digits only
 * for places below 10.
 */
const clipName = (place: number) => `kestova-clip-17000000${place}0000.mp4`

/** Gives the player two clips and the recording of a long stream. */
export function layRecordings(home: string) {
  const clips = clipsFolderIn(home)
  const userData = join(home, 'user-data')
  const manifests = join(userData, 'kestova-manifests')
  for (const folder of [clips, manifests]) mkdirSync(folder, { recursive: true })
  for (const [place, { picture, game, moments, category }] of CLIPS.entries()) {
    const name = clipName(place)
    // The 30 seconds have to match `durationSec` in the manifest below, which is found by the
    // clip's file name with `.json` added.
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
  // One frame in five seconds keeps this cheap: five hours take only 3600 frames.
  makeFilm('gloamwood-1', film, STREAM_SEC, 0.2)
  const poster = join(userData, 'vod-posters', `vod-${STREAM_ID}.jpg`)
  mkdirSync(dirname(poster), { recursive: true })
  execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', join(PICTURES, 'gloamwood-1.webp'), poster])
  // The stream began eight hours ago and lasted five, so it ended three hours ago and nothing in
  // it lies in the future.
  const [startMs, lengthMs] = [Date.now() - 8 * HOUR_MS, STREAM_SEC * 1000]
  const kinds = ['kill', 'kill', 'multikill', 'kill', 'ace', 'round_win', 'kill', 'clutch', 'match_win']
  const moments = Array.from({ length: 36 }, (_, place) => {
    // Spreads the moments unevenly, but alike in each run. The first is at 2% of the film, six
    // minutes in. The sine moves a moment by at most 200 seconds, and the last stays below 96%, so
    // all of them are inside the film.
    const offsetMs = Math.round(lengthMs * (0.02 + place / 38 + Math.sin(place * 5) / 90))
    const category = kinds[place % kinds.length]
    return { externalId: `gep:${place}`, atMs: startMs + offsetMs, offsetMs, category, source: 'gep' }
  }).toSorted((a, b) => a.offsetMs - b.offsetMs)
  // The eight cut points make nine pieces, so `removed` needs nine entries. The first tenth goes,
  // the piece from 0.1 to 0.18 stays, and so on; 38% is kept, which is 1 hour and 54 minutes. The
  // times in `segments` and `moments` count from the same `startMs`.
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

/**
 * Derives the height from the width, so the cut has exactly the shape of its picture: 576 at
 * `CARD` gives 360.
 */
const region = (x: number, y: number, width: number, ratio: number): Region => ({ x, y, width, height: width / ratio })

/** Runs in the page: whether everything that is visible has loaded. */
const IS_THERE = `![...document.querySelectorAll('.skeleton, img')].some((element) => {
  const { top, bottom, width } = element.getBoundingClientRect()
  return !element.complete && width > 0 && bottom > 0 && top < innerHeight
})`

/** Waits until everything that is visible has loaded and stopped moving. */
export async function settle(page: Page, restMs = SETTLE_MS) {
  // The first pause gives the page time to begin loading, as a page that shows nothing yet would
  // pass the check. A visible skeleton fails it, because an element that is no image has no
  // `complete`. The last pause lets the loaded pictures appear.
  await page.waitForTimeout(restMs)
  await until(async () => (await page.evaluate<boolean>(IS_THERE)) || undefined, 'all pictures of the page')
  await page.waitForTimeout(REST_MS)
}

/** Where an element is on the page. */
async function placeOf(element: Locator): Promise<Region> {
  const place = await element.boundingBox()
  // An element that is not visible has no box. Failing here names it, where a guessed place would
  // give a picture of something else.
  if (!place) throw new Error(`${element} is not on the page`)
  return place
}

/** Takes the scenes with these names, or all of them. */
export async function takeHomePictures({ page, serviceUrl }: Kestova, wanted: readonly string[] = []) {
  mkdirSync(TARGET, { recursive: true })
  const browser = await chromium.launch({ executablePath: findTestBrowser() })
  // A browser of its own, because these pages are shown as a visitor sees them on a phone, outside
  // the program.
  const phone = await browser.newPage({ viewport: { width: 390, height: 844 }, isMobile: true, hasTouch: true })

  async function take(name: string, cut: Region, widthPx = CARD_PX, from = page) {
    const chrome = await from.context().newCDPSession(from)
    // Enlarges the cut to the wanted width, and the height follows: 576 × 360 at 800 has a scale
    // of 1.39 and gives 800 × 500.
    const clip = { ...cut, scale: widthPx / cut.width }
    const { data } = await chrome.send('Page.captureScreenshot', { format: 'webp', quality: 82, clip })
    writeFileSync(join(TARGET, `${name}.webp`), Buffer.from(data, 'base64'))
  }

  async function open(address: string, width = 1280, height = 800) {
    await page.setViewportSize({ width, height })
    await page.mouse.move(0, 0) // otherwise, the element under the pointer would show its buttons
    await page.goto(SITE + address)
    // Added after each `goto`, since a new document drops the styles that were added to the one
    // before.
    await page.addStyleTag({ content: ':root { --app-floating-actions: hidden }' })
    await settle(page)
  }

  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const card = (text: string) => page.getByTestId('media-card').filter({ hasText: text }).first()

  async function showBanner(picture: string, query: string) {
    await page.setViewportSize({ width: 600, height: 375 })
    await page.goto(`${SITE}/pages/banner.html?chime=off&${query}`)
    // The game's picture goes into the style itself as a data URL, so the page does not have to
    // fetch a file from the project.
    const game = readFileSync(join(PICTURES, `${picture}.webp`)).toString('base64')
    const content = `html { background: url(data:image/webp;base64,${game}) center / cover }`
    await page.addStyleTag({ content })
    // `settle` would take at least 3.8 seconds, and the banner is gone after 3, so this waits for
    // the middle of its time.
    await page.waitForTimeout(BANNER_MS)
  }

  const scenes = {
    async stream() {
      await open(`/content?clip=clip-vod-vod-${STREAM_ID}`, 1170, 830)
      const strip = page.locator('img[draggable="false"]')
      // `nth` counts from zero, so this waits for the sixth picture, one more than a strip shows.
      await strip.nth(STRIP_TILES).waitFor()
      const film = await placeOf(page.locator('video').first())
      await take('clipper', region(9, film.y - 8, 852, 4 / 3), 1136)

      await page.setViewportSize({ width: 900, height: 760 })
      // The new window size lays the page out again, so the strip has to be awaited again and the
      // anchor measured after it.
      await settle(page)
      await strip.nth(STRIP_TILES).waitFor()
      const moments = await placeOf(page.getByText('Moments', { exact: true }).first())
      await take('audience-streamers', region(12, moments.y - 262, 576, CARD))
      await take('way-mix', region(17, moments.y - 14, 565, CARD))
      await page.getByRole('button', { name: /^Clutch/ }).click()
      await settle(page)
      // Still uses the place measured before the click, so choosing a moment must not move the
      // heading.
      await take('step-pick', region(12, moments.y - 130, 576, CARD))
    },
    async library() {
      await open('/content?tab=clips')
      const clip = await placeOf(card('Found the watcher'))
      // The card's picture is 16:9, and the cut takes its full height but less of its width. A
      // card 320 wide has a picture 180 high, so the cut is 280 × 180. Here it starts at the left
      // edge; the one for streams below ends at the right edge.
      await take('clipper-cloud', region(clip.x, clip.y, (clip.width / FILM) * TILE, TILE), TILE_PX)
      await open('/content?tab=vods')
      const stream = await placeOf(page.getByTestId('media-card').first())
      const width = (stream.width / FILM) * TILE
      await take('clipper-vods', region(stream.x + stream.width - width, stream.y, width, TILE), TILE_PX)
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
      await settle(page)
      await take('audience-clippers', region(14, 215, 580, CARD))
      // Leaves the trimmer without keeping the change, so that later scenes find the clip as it
      // was.
      await page.keyboard.press('Escape')
      await button('Discard trim').click()
    },
    async captions() {
      await open('/content?tab=clips', 900, 640)
      await card('Driftline').click()
      await button('Add captions').click()
      await settle(page)
      for (const [sec, text] of [
        [1, 'don’t brake.'],
        [3, 'DON’T brake.'],
        [5, 'okay. brake.'],
      ] as const) {
        // Moves the film first, so that each caption begins at its own second.
        await page.evaluate(`document.querySelector('video').currentTime = ${sec}`)
        await button('Add a caption manually').click()
        await page.getByRole('textbox', { name: 'Caption text' }).fill(text)
        await page.keyboard.press('Enter')
      }
      await settle(page)
      await take('clipper-captions', region(141, 495, 218, TILE), TILE_PX)
      await take('way-control', region(60, 308, 516, CARD))
    },
    async profiles() {
      for (const [name, address] of [
        ['phone-profile', '/profile/juno_exe?view=shared'],
        ['phone-posts', '/profile/okto_9'],
      ] as const) {
        await phone.goto(serviceUrl + address)
        await phone.getByRole('heading', { level: 1 }).waitFor()
        await settle(phone)
        // Leaves out the lowest 21 pixels of the window, and at 520 wide is enlarged by a third.
        await take(name, { x: 0, y: 0, width: 390, height: 823 }, 520, phone)
      }
      await open('/profile/mirelle')
      const link = await placeOf(page.getByText('Late shift').first())
      await take('profile-links', region(link.x - 54, link.y - 16, 262, TILE), TILE_PX)
      const post = await placeOf(page.getByText('95', { exact: true }).first())
      await take('profile-posts', region(post.x - 6, post.y - 6, 212, TILE), TILE_PX)
      await open('/profile/okto_9')
      const live = await placeOf(page.getByText('LIVE', { exact: true }).first())
      // Measured from the middle of the label, so its own width does not shift the cut.
      await take('profile-live', region(live.x + live.width / 2 - 108, live.y - 106, 198, TILE), TILE_PX)
      await open('/profile/mirelle?edit=design')
      const theme = await placeOf(page.getByText('Kestova', { exact: true }).first())
      await take('profile-theme', region(theme.x - 4, theme.y - 68, 236, TILE), TILE_PX)
    },
    async game() {
      await open(`/games/external/${findGame('Emberwake')?.externalGameId}`, 1000, 700)
      const title = await placeOf(page.getByRole('heading', { level: 1 }))
      await take('audience-developers', region(title.x - 16, title.y - 8, 576, CARD))
    },
    async editor() {
      await open('/content/styles/new?name=Night%20drive', 1393, 769)
      await page.getByRole('button', { name: /Same as the clip/ }).click()
      await page.getByRole('option', { name: 'Portrait (crop)' }).click()
      await button('Badge + Text').click()
      for (const [element, text, y] of [
        ['Badge + text', 'FINAL LAP', '-34'],
        ['Text box', 'don’t brake.', '30'],
      ] as const) {
        // The text and the height are filled in right after an element is added, while the fields
        // belong to it. Adding both first would leave only one of them within reach.
        await button(element).click()
        await page.getByRole('textbox', { name: 'Text', exact: true }).fill(text)
        await page.getByLabel('Y', { exact: true }).fill(y)
        await page.keyboard.press('Enter')
      }
      await settle(page)
      await take('template-editor', { x: 0, y: 0, width: 1393, height: 769 }, 1393)
    },
    async styling() {
      await open('/content?tab=clips', 780, 720)
      await card('Emberwake').click({ button: 'right' })
      await page.getByRole('menuitem', { name: 'Apply a template' }).click()
      const dialog = page.getByRole('dialog', { name: 'Apply a template' })
      await settle(page, 2 * SETTLE_MS) // until the message about the clip's download has closed
      // The picture is a little higher than the dialog.
      await page.addStyleTag({ content: '.bg-overlay { background: var(--color-card) !important }' })
      const choice = await placeOf(dialog)
      await take('step-style', region(choice.x, choice.y, choice.width, CARD))
      await dialog.getByRole('button', { name: 'Apply' }).click()
      await dialog.getByText('Burning').waitFor()
      // Only a short pause here: the picture shows the work going on, and a full `settle` could
      // outlast it.
      await page.waitForTimeout(REST_MS)
      // Measured again, as the dialog may have another size now that it shows progress.
      const work = await placeOf(dialog)
      await take('way-auto', region(work.x, work.y, work.width, CARD))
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
    // The scenes run in the order in which they are written above. A name in `wanted` means a
    // scene such as `library`, with all its pictures, and not a single file; a name that fits none
    // takes nothing.
    for (const [name, takeScene] of Object.entries(scenes)) {
      if (wanted.length === 0 || wanted.includes(name)) await takeScene()
    }
  } finally {
    // Closes only the phone's browser, also when a scene fails. The program's page belongs to the
    // caller and stays open.
    await browser.close()
  }
}
