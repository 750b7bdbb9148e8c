// Takes the pictures for the greeting of new players and for the site's first page, in the running program with its
// sample players: `npm run setup && npx tsx scripts/take-showcase-pictures.ts`. To take only some scenes of the first
// page, add their names.
import { execFileSync } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { openClipsSignedIn, passFirstVisits } from '../tests/first-visit.ts'
import { startKestova } from '../tests/kestova.ts'
import { signIn } from '../tests/sign-in.ts'
import { BANNER_MS, layRecordings, settle, takeHomePictures } from './home-pictures.ts'

const PROJECT = join(import.meta.dirname, '..')
const SITE = 'http://kestova.localhost'
const SETTLE_MS = 6_000
const WIDTH = 960

const pages = {
  vods: '/content?tab=clips',
  posts: '/profile/okto_9?tab=posts',
  styles: '/community/styles',
  profile: '/profile/mirelle',
  live: '/profile/Brandt',
  links: '/profile/mirelle?edit=links',
}

const game = readFileSync(join(PROJECT, 'standins/service/pictures/emberwake-1.webp')).toString('base64')

const folder = mkdtempSync(join(tmpdir(), 'kestova-showcase-'))
const kestova = await startKestova({ prepare: layRecordings, service: { films: true } })
const { page } = kestova

async function greetNewPlayers() {
  async function take(name: string) {
    const picture = join(folder, `${name}.png`)
    await page.screenshot({ path: picture })
    const target = join(PROJECT, 'client/assets/showcase', `${name}.webp`)
    const scaled = ['-vf', `scale=${WIDTH}:-2:flags=lanczos`, '-quality', '82']
    execFileSync('ffmpeg', ['-v', 'error', '-y', '-i', picture, ...scaled, target])
  }

  // Lets the greetings of first visits pass before any picture is taken.
  for (const address of [pages.styles, '/explore']) {
    await page.goto(SITE + address)
    await page.waitForTimeout(SETTLE_MS)
  }

  for (const [name, address] of Object.entries(pages)) {
    await page.goto(SITE + address)
    await page.addStyleTag({ content: ':root { --app-floating-actions: hidden }' })
    await settle(page)
    await take(name)
  }

  await page.setViewportSize({ width: 960, height: 720 })
  await page.goto(`${SITE}/pages/banner.html?hotkey=F7&snip=F6&quickSnip=F9&persist=1&chime=off`)
  await page.addStyleTag({
    content: `html { background: url(data:image/webp;base64,${game}) center / cover } body { scale: 1.4; transform-origin: top left }`,
  })
  await page.waitForTimeout(BANNER_MS)
  await take('hotkeys')
}

try {
  await signIn(kestova)
  await page.evaluate(() => electronAPI.windowControls?.toggleMaximize()) // or every picture shows the button for it
  await page.setViewportSize({ width: 1280, height: 720 })
  await passFirstVisits(page)
  await openClipsSignedIn(page)

  const scenes = process.argv.slice(2)
  if (scenes.length === 0) await greetNewPlayers()
  await takeHomePictures(kestova, scenes)
} finally {
  await kestova.stop()
  rmSync(folder, { recursive: true, force: true })
}
