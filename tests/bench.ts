/*
 * Measures the program from its start to its load beside a game, and collects the figures as rows
 * for one table at the end. The measurements run one after another, because two at once would slow
 * each other down and spoil the times. The limits are text for the reader: nothing here compares
 * the figures with them, so a slow result doesn't fail the run. An error in a measurement,
 * however, ends the run before the table is printed.
 */
import { spawn } from 'node:child_process'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { benchLibrary } from '../desktop/library/library.bench.ts'
import { findMediaTool } from '../desktop/media/tool/media-tool.ts'
import { measureRecorder } from '../desktop/platform/recorder/measure-recorder.ts'
import { ensureDisplay } from './display.ts'
import { type Kestova, startKestova } from './kestova.ts'
import { measureJumps } from './measure-jumps.ts'
import { measurePlay } from './measure-play.ts'
import { measureScrolling } from './measure-scrolling.ts'
import { measureWindow } from './measure-window.ts'

/** Prints how fast and how large the program is, beside the figures that it should keep to. */
const rows: { figure: string; measured: string; hold: string }[] = []
const note = (figure: string, measured: string, hold: string) => rows.push({ figure, measured, hold })
const ms = (value: number) => `${value < 10 ? value.toFixed(2) : Math.round(value)} ms`
const kB = (bytes: number) => `${(bytes / 1000).toFixed(1)} kB`
/** The median, and in brackets the time that 95 of 100 keep to. */
function usual(times: readonly number[]) {
  const sorted = times.toSorted((a, b) => a - b)
  // Of 500 sorted times this takes those at index 250 and 475, so 24 come after the second one. An
  // empty list gives 0.
  const at = (share: number) => ms(sorted[Math.floor(sorted.length * share)] ?? 0)
  return `${at(0.5)} (${at(0.95)})`
}

/** The time from the command to the first screen. Measures the second of two starts. */
async function measureStart() {
  const home = mkdtempSync(join(tmpdir(), 'kestova-bench-'))
  // A temporary home keeps the player's own settings out of the measurement. Both rounds share it,
  // so the second finds what the first has left there.
  const environment = { ...process.env, HOME: home, XDG_CONFIG_HOME: home, KESTOVA_SERVICE_PORT: '0' }
  let taken = 0
  for (let round = 0; round < 2; round += 1) {
    const startedAt = performance.now()
    const program = spawn(process.execPath, ['scripts/start.mjs'], {
      env: environment,
      stdio: ['ignore', 'pipe', 'inherit'],
    })
    await new Promise<void>((ready) => {
      program.stdout.on('data', (data: Buffer) => data.includes('Kestova is ready') && ready())
    })
    // The second round overwrites the time of the first, which began with an empty folder.
    taken = performance.now() - startedAt
    program.kill('SIGTERM')
    // The next round and the deletion of the folder wait until the program is gone, as it could
    // still write there.
    await new Promise((gone) => program.once('exit', gone))
  }
  rmSync(home, { recursive: true, force: true, maxRetries: 5 })
  return taken
}

/** How long each of many small requests takes. */
const measureBridge = ({ page }: Kestova) =>
  page.evaluate(async () => {
    const measured: number[] = []
    for (let round = 0; round < 550; round += 1) {
      const start = performance.now()
      await electronAPI.isInGame()
      measured.push(performance.now() - start)
    }
    // Drops the first 50 of the 550 times as a warm-up, which leaves 500.
    return measured.slice(50)
  })

/** How much the page loads, compressed, before its first screen is complete: scripts, and the texts of one language. */
async function measureFirstLoad({ page }: Kestova) {
  // `commit` returns before the page has loaded its scripts, so the wait below can catch the
  // moment when `main` appears.
  await page.reload({ waitUntil: 'commit' })
  // Waits and measures in one step. A moment later the cards of the first posts have loaded, too, and would count.
  const loaded = await page.waitForFunction(
    () =>
      document.querySelector('main') &&
      performance.getEntriesByType('resource').map(({ name }) => new URL(name).pathname),
  )
  const paths = (await loaded.jsonValue()) ?? []
  const size = { scripts: 0, texts: 0 }
  // The set counts a path once even if it was loaded twice. The sizes come from the built files,
  // compressed here, and not from what the network carried.
  for (const path of new Set(paths.filter((each) => each.endsWith('.js')))) {
    const file = join(import.meta.dirname, '..', 'dist', 'client', path)
    size[path.includes('/texts/') ? 'texts' : 'scripts'] += gzipSync(readFileSync(file)).length
  }
  return size
}

const hideDisplay = await ensureDisplay()
note('first screen after the start', ms(await measureStart()), 'under 2 s')
const kestova = await startKestova()
const firstLoad = await measureFirstLoad(kestova)
note('scripts before the first screen', kB(firstLoad.scripts), 'under 260 kB')
note('texts before the first screen', kB(firstLoad.texts), 'under 25 kB')
const bridge = await measureBridge(kestova)
// Stopped before the next measurements, which would otherwise share the machine with it.
await kestova.stop()
note('one bridge request (95 of 100)', usual(bridge), 'under 2 ms')
const left = await measureWindow()
note('left of 30 opened and closed clips', `${left.nodes} nodes, ${kB(left.bytes)}`, 'no nodes, under 500 kB')
const { scrolling, searching } = await measureScrolling()
note('a frame while 10,000 clips scroll (95 of 100)', usual(scrolling), 'under 17 ms')
note('the longest while they are searched and grouped', ms(Math.max(...searching)), 'under 50 ms')

const jumps = await measureJumps()
note('the furthest move while a page loads', `${Math.round(jumps.px)} px (${jumps.where})`, 'at most 8 px')

const library = await benchLibrary()
note('list 10,000 clips', ms(library.listMs), 'under 50 ms')
note('delete 480 of them', ms(library.deleteMs), 'under 1 s')
note('trim, beside ffmpeg alone', `${(library.trimMs / library.ffmpegAloneMs).toFixed(2)} times`, 'at most 1.5 times')

const ffmpegPath = findMediaTool()
// Without ffmpeg the table simply lacks the three rows about the recorder.
if (ffmpegPath) {
  const recorder = await measureRecorder({ ffmpegPath })
  note('armed buffer at 720p30', `${recorder.armedCores.toFixed(2)} cores`, 'about half a core')
  note('save the last 30 s', ms(recorder.saveMs), 'under 1 s')
  note('longer than asked for', ms(recorder.surplusMs), '0 to 400 ms')
}
const play = await measurePlay()
note('the whole program beside a game', `${play.cores.toFixed(2)} cores`, 'under 0.7 cores')
note('its wake-ups a second', String(Math.round(play.wakeUpsPerSec)), 'under 1,000')
hideDisplay()
console.table(rows)
// Ends the run even if a measurement has left a timer or a connection open.
process.exit(0)
