// Run by Node for Windows: changes the windows of other processes as the program does with its browser's, and prints
// the result. With the argument "small", does so with a small window alone.
import { spawn } from 'node:child_process'
import { readdirSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { fileURLToPath, pathToFileURL } from 'node:url'

/**
 * Resolved from the folder that the script is started in, so that has to be the project's root,
 * with its packages installed and the program built.
 */
const koffi = createRequire(join(process.cwd(), 'package.json'))('koffi')
const built = join(process.cwd(), 'dist', 'program', 'shared')
/**
 * Found by the start of its name, so the rest of the file name may differ from build to build.
 */
const side = readdirSync(built).find((name) => name.startsWith('win32-desktop'))
const { openDesktop } = await import(pathToFileURL(join(built, side)).href)
const { windows, frames } = await openDesktop()

const user32 = koffi.load('user32.dll')
const findWindow = user32.func('intptr_t FindWindowW(str16 kind, str16 title)')
const isVisible = user32.func('bool IsWindowVisible(intptr_t window)')
const show = user32.func('bool ShowWindow(intptr_t window, int how)')
const move = user32.func('bool MoveWindow(intptr_t window, int x, int y, int width, int height, bool repaints)')
const dpiOf = user32.func('uint32_t GetDpiForWindow(intptr_t window)')
const styleOf = user32.func('uint32_t GetWindowLongW(intptr_t window, int which)')
/**
 * The point is a structure of two 32-bit numbers passed by value, given here as one 64-bit number:
 * x in the lower half, y in the upper.
 */
const windowAt = user32.func('intptr_t WindowFromPoint(int64_t point)')
const sendMessage = user32.func(
  'intptr_t SendMessageW(intptr_t window, uint32_t message, uintptr_t first, intptr_t second)',
)
const pointAt = user32.func('bool SetCursorPos(int x, int y)')
const pressButton = user32.func('void mouse_event(uint32_t how, int32_t x, int32_t y, uint32_t data, uintptr_t own)')
/**
 * Without a window, GetDC gives the whole screen, so a pixel read from it shows whichever window
 * is on top there.
 */
const screen = user32.func('void* GetDC(void* window)')(null)
const pixel = koffi.load('gdi32.dll').func('uint32_t GetPixel(void* screen, int x, int y)')

const TITLE_BAR = 0xc00000
const [MAXIMIZE, MINIMIZE, RESTORE] = [3, 6, 9]
const WHAT_IS_HERE = 0x84
const RIGHT_EDGE = 11
const SCREEN_CORNERS = [
  [0, 0],
  [1279, 719],
]
const [DOWN, UP] = [2, 4]
/**
 * Windows writes colours as blue, green, red, so 0xff0000 is pure blue. These must match the
 * colours in plain-window.mjs. Any other colour has no name here and is printed as null.
 */
const NAMES = { 0xff0000: 'game', 0x00ff00: 'banner', 0x0000ff: 'page', 0x808080: 'title' }

const openWindows = []
async function open(title, kind) {
  const program = fileURLToPath(new URL('plain-window.mjs', import.meta.url))
  openWindows.push(spawn(process.execPath, [program, title, kind], { stdio: 'ignore' }))
  // A window exists once its title is found. If it never comes, this stops waiting after some ten
  // seconds and goes on.
  await settled(() => findWindow(null, title) !== 0, true)
}
function closeWindows() {
  // Taking the windows out of the list while ending them lets this run again at the end without
  // ending any twice.
  for (const window of openWindows.splice(0)) window.kill()
}
/** Waits until the answer is the wanted one, and returns the last answer either way. */
async function settled(look, wanted) {
  let seen = await look()
  // Tries 500 times with pauses of 20 ms, so at least ten seconds. Answers are compared as JSON,
  // which compares lists by content and makes an unnamed colour, undefined within a list, equal to
  // null.
  for (let step = 0; step < 500 && JSON.stringify(seen) !== JSON.stringify(wanted); step += 1) {
    await sleep(20)
    seen = await look()
  }
  return seen
}
const inFront = async () => (await windows.foreground())?.title
const isListed = async (id) => (await windows.list()).some((window) => window.id === id)
const seenAt = (points) => points.map(([x, y]) => NAMES[pixel(screen, x, y)])

async function showBanner() {
  await open('game', 'game')
  await settled(inFront, 'game')
  // Focus is held once the game is in front and before the banner opens, because a plain window
  // brings itself to the front when it starts. It is given back after the banner has been dressed.
  const giveFocusBack = await frames.holdFocus()
  await open('page_/banner', 'banner')
  const frame = await frames.dress('http://page/banner', {
    width: 200,
    height: 100,
    frameless: true,
    alwaysOnTop: true,
    focusable: false,
    skipTaskbar: true,
    passThrough: true,
    // At a share of 1 only the left 100 of the 200 pixels belong to the window, and at 0 none do.
    // With the window at 50, 300, that shape covers x from 50 to 149 and y from 300 to 399.
    shape: (share) => (share === 0 ? [] : [{ x: 0, y: 0, width: 100 * share, height: 100 }]),
  })
  await giveFocusBack()
  const id = findWindow(null, 'page_/banner')
  move(id, 50, 300, 200, 100, true)
  await frame.shape()

  // The first two points lie just inside the shape. The third is to the right of it, though still
  // within the window's 200 pixels, and the fourth is above the window.
  const corners = [
    [52, 302],
    [148, 398],
    [152, 350],
    [52, 298],
  ]
  const all = (name) => corners.map(() => name)
  // The banner is already in place and has its shape, but must not be seen before it is told to
  // appear.
  const before = await settled(() => seenAt(corners), all('game'))
  await frame.appear(2)
  const during = await settled(() => seenAt(corners), ['banner', 'banner', 'game', 'game'])
  const keyboard = await settled(inFront, 'game')
  // Asks Windows which window the pointer would hit at 60, 310, a point that the banner covers. As
  // the banner lets the pointer through, the answer should be the game.
  const pointer = windowAt(60 + 310 * 2 ** 32) === findWindow(null, 'game') ? 'game' : 'banner'
  const listed = await isListed(id)
  await frame.vanish()
  return { before, during, keyboard, pointer, listed, after: await settled(() => seenAt(corners), all('game')) }
}

/** Returns what is seen in the corners of the place that a small window was given. */
async function showSmallWindow() {
  await open('page_/question', 'main')
  const [x, y, width, height] = [101, 67, 362, 134]
  const frame = await frames.dress('http://page/question', { width, height, frameless: true, alwaysOnTop: true })
  const id = findWindow(null, 'page_/question')
  const scale = dpiOf(id) / 96
  // The browser rounds outwards to whole pixels.
  const [left, top] = [x, y].map((length) => Math.floor(length * scale))
  const [right, bottom] = [x + width, y + height].map((length) => Math.ceil(length * scale))
  move(id, left, top, right - left, bottom - top, true)
  await frame.shape()
  // The right and bottom edges are the first pixels outside, so the last ones inside are one less.
  const corners = [left, right - 1].flatMap((across) => [top, bottom - 1].map((down) => [across, down]))
  const seen = await settled(() => seenAt(corners), ['page', 'page', 'page', 'page'])
  return { scale, seen }
}

const edgesOf = ({ left, top, width, height }) => [left, top, left + width, top + height]
/** Drags a window from a point in its page. Returns how far its left, top, right and bottom edges have moved. */
async function pull(frame, id, edges, [x, y]) {
  const before = await windows.read(id)
  // The button has to be down before the window follows the pointer, and the pointer moves only
  // after that. The pause after each step gives the window time to act on it. The last move shows
  // whether the window still follows after the button is up.
  const steps = [
    () => pointAt(before.left + 20, before.top + 50),
    () => pressButton(DOWN, 0, 0, 0, 0),
    () => frame.follow(edges),
    () => pointAt(before.left + 20 + x, before.top + 50 + y),
    () => pressButton(UP, 0, 0, 0, 0),
    () => pointAt(0, 0), // the window has let go
  ]
  for (const step of steps) {
    step()
    await sleep(200)
  }
  const after = edgesOf(await windows.read(id))
  // Edges are compared rather than position and size, which tells moving from sizing: a move by
  // 30, 20 gives 30, 20, 30, 20, while sizing at the lower right by 40, 10 gives 0, 0, 40, 10.
  return edgesOf(before).map((edge, at) => after[at] - edge)
}

async function useMainWindow() {
  await open('page_/main', 'main')
  const frame = await frames.dress('http://page/main', { width: 300, height: 200, minWidth: 100, frameless: true })
  const id = findWindow(null, 'page_/main')
  // The title bar style is made of two bits, and either of them left over counts as a title bar.
  const hasTitleBar = (styleOf(id, -16) & TITLE_BAR) !== 0

  const { left, top, width } = await windows.read(id)
  await frame.shape()
  // The plain window's page begins 31 pixels below its title bar's top, so 15 falls above the page
  // and 45 within it. Null means that the grey of the title is gone from the upper point.
  const shown = await settled(
    () =>
      seenAt([
        [left + 50, top + 15],
        [left + 50, top + 45],
      ]),
    [null, 'page'],
  )
  // The message takes x in the lower 16 bits and y in the upper ones. The point is just beyond the
  // window's right edge, where a player would grab it to size it.
  const onEdge = left + width + 1 + (top + 50) * 2 ** 16
  const canBeSized = sendMessage(id, WHAT_IS_HERE, 0, onEdge) === RIGHT_EDGE

  const moved = await pull(frame, id, [0, 0], [30, 20])
  const sized = await pull(frame, id, [1, 1], [40, 10])

  const fillsScreen = async () => {
    // The shape is set anew at each look, because the window may have changed its size since the
    // last one.
    await frame.shape()
    return seenAt(SCREEN_CORNERS).every((seen) => seen === 'page')
  }
  show(id, MAXIMIZE)
  const maximized = await settled(fillsScreen, true)
  show(id, RESTORE)
  // The pull before has made the window 40 pixels wider, and this is the width it must come back
  // to.
  const restored = await settled(async () => (await windows.read(id)).width === width + 40, true)

  const listed = await isListed(id)
  // Taken off the list, the window should keep the keyboard, and minimising it should hide it
  // altogether. It is listed again before it is restored.
  await frame.list(false)
  const keyboard = await settled(inFront, 'page_/main')
  show(id, MINIMIZE)
  const hidden = await settled(() => !isVisible(id), true)
  await frame.list(true)
  show(id, RESTORE)
  const listedAgain = await settled(() => isListed(id), true)
  await frame.fillScreen()
  const full = await settled(fillsScreen, true)
  return {
    hasTitleBar,
    shown,
    canBeSized,
    moved,
    sized,
    maximized,
    restored,
    listed,
    keyboard,
    hidden,
    listedAgain,
    full,
  }
}

async function showAll() {
  const banner = await showBanner()
  closeWindows() // Wine sometimes puts the game in front again
  return { banner, main: await useMainWindow() }
}

try {
  // Prints one JSON object, which the caller parses, so nothing else may be printed on a
  // successful run.
  console.log(JSON.stringify(await (process.argv[2] === 'small' ? showSmallWindow : showAll)()))
} finally {
  closeWindows()
}
// Ends the process even if something that was loaded still keeps Node's event loop busy.
process.exit()
