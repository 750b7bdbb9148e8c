/*
 * Drives a whole desktop runtime with a real browser, started once for all tests in a temporary
 * folder. Playwright attaches to the same browser through the port in its profile, so a test can
 * act on a window through `runtime` and on its page through Playwright, and compare what both see.
 * The runtime, the connection and the decider for `main` are shared, so tests close their windows
 * and put the decider back. The crash test replaces the shared connection, and the last test runs
 * a host in a process of its own.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, mkdtemp, readdir, readFile, readlink, rm, symlink, writeFile } from 'node:fs/promises'
import { createServer, request as httpRequest } from 'node:http'
import { type AddressInfo, connect as connectSocket, createServer as createSocketServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { type Browser, chromium, type Page } from 'playwright'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { Handlers } from '../../shared/bridge/define.ts'
import { media } from '../../shared/bridge/media.ts'
import { settings } from '../../shared/bridge/settings.ts'
import type { facecamAPI } from '../../shared/bridge/small-windows.ts'
import { windowControls } from '../../shared/bridge/window-controls.ts'
import { ensureDisplay } from '../../tests/display.ts'
import { systemTextsIn } from '../texts/system-texts.ts'
import { createDesktopRuntime } from './desktop-runtime.ts'
import type { AppWindow, CloseDecider, DesktopRuntime, Display, WindowOptions } from './runtime.ts'
import { connectX11 } from './windows/x11/x11-connection.ts'

const INDEX = `<!doctype html><title>Kestova</title><script src="/first.js"></script>
<iframe src="/frame.html"></iframe><h1>Hello</h1>`
/**
 * Notes what a page's first script sees: the type of the bridge, how many window properties begin
 * with `kestova`, and whether a frame made at that very moment has the bridge.
 */
const FIRST = `window.first = [typeof electronAPI, Object.getOwnPropertyNames(window).filter((n) => n.startsWith('kestova')).length]
const fresh = document.createElement('iframe'); document.documentElement.append(fresh)
window.freshFrame = typeof fresh.contentWindow.electronAPI`
const LINKS = `<a id="blank" target="_blank" href="https://example.com/blank">x</a>
<a id="top" target="_top" href="https://example.com/top">x</a>`
/** The browser follows a refused address once more within this time, if it does. */
const SECOND_THOUGHT_MS = 300
const FRAME = `<script src="/frame.js"></script>`

let folder: string
let runtime: DesktopRuntime
let browser: Browser
let removeDisplay: () => void
let screensAtStart: readonly Display[]

/**
 * Has to be called in the same turn as `open`, or before whatever makes the page load again, so
 * that the event is not missed.
 */
const loaded = (window: AppWindow) => new Promise<void>((resolve) => void window.on('loaded', resolve))

async function openWindow(options: Partial<WindowOptions> = {}): Promise<{ window: AppWindow; page: Page }> {
  // The random query gives each window an address of its own, by which `pageAt` tells its page
  // from the others.
  const path = `/captures?window=${Math.random()}`
  const window = runtime.windows.open({
    name: 'main',
    path,
    bridge: 'electronAPI',
    width: 800,
    height: 600,
    ...options,
  })
  await loaded(window)
  return { window, page: await pageAt(options.path ?? path) }
}

/**
 * Compares only the end of the address, so the host and port need not be known, and tries again
 * until Playwright lists the page.
 */
const pageAt = (path: string) =>
  vi.waitUntil(() =>
    browser
      .contexts()[0]
      ?.pages()
      .find((page) => page.url().endsWith(path)),
  )

beforeAll(async () => {
  // Comes first, because the runtime opens real windows and these need a display.
  removeDisplay = await ensureDisplay()
  folder = await mkdtemp(join(tmpdir(), 'kestova-runtime-'))
  const client = join(folder, 'client')
  await mkdir(client)
  // Lies beside the served folder, not in it: one test must fail to read it through a page,
  // another picks it as a file.
  await writeFile(join(folder, 'secret.txt'), 'outside')
  await writeFile(join(client, 'index.html'), INDEX)
  await writeFile(join(client, 'first.js'), FIRST)
  await writeFile(join(client, 'frame.html'), FRAME)
  // Writes to the parent, so that one evaluation in the page can read what the frame saw.
  await writeFile(join(client, 'frame.js'), 'parent.framed = typeof window.electronAPI')

  // Chromium then offers a made-up camera and microphone, so the capture test runs on machines
  // that have neither. It is set before the runtime is created.
  vi.stubEnv('KESTOVA_BROWSER_FLAGS', '--use-fake-device-for-media-stream')
  // The system chooses the port, so the service must listen before its address can stand among the
  // allowed origins.
  const service = await startService()
  runtime = await createDesktopRuntime({
    version: '1.0.0',
    applicationFolder: folder,
    client: { folder: client },
    allowedOrigins: [service],
    build: { isStagingBuild: false, isOverwolfRuntime: false },
    hasDesktopCapture: false,
    developerTools: false,
    folders: { userData: join(folder, 'data') },
    isTestRun: true,
  })
  await runtime.instance.claim()
  screensAtStart = await runtime.windows.displays()
  // A first window tells that the browser is up, and so that its port stands in the file.
  await loaded(runtime.windows.open({ name: 'warm', path: '/warm', width: 300, height: 200 }))
  await connect()
})

async function connect() {
  // The first line of the file is the port. A browser that starts anew may get another one, so the
  // crash test reads it again.
  const [port] = (await readFile(join(folder, 'data', 'browser', 'DevToolsActivePort'), 'utf8')).split('\n')
  browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
}

afterAll(async () => {
  // The optional calls let the cleanup run to its end even if `beforeAll` failed half way.
  await browser?.close()
  await runtime?.close()
  removeDisplay?.()
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
})

let serviceAddress: string
/** Sends one event and keeps the line open, as an event stream does; `/slow` takes its time. */
async function startService() {
  const server = createServer((request, response) => {
    if (request.url === '/slow') return void setTimeout(() => response.end(), 1000)
    if (request.url === '/links') return void response.setHeader('content-type', 'text/html').end(LINKS)
    response.writeHead(200, { 'content-type': 'text/event-stream', 'access-control-allow-origin': '*' })
    response.write('data: hello\n\n')
  })
  // Port 0 lets the system choose a free one, and `unref` keeps this server from holding the test
  // process open.
  server.listen(0, '127.0.0.1').unref()
  await once(server, 'listening')
  serviceAddress = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return serviceAddress
}

test('the bridge stands before the first script of every window, and no frame has it', async () => {
  // Opened together, so that the pages load while the browser is busy; a bridge that came only
  // after a page's first script would show here.
  const opened = await Promise.all(Array.from({ length: 8 }, () => openWindow()))
  for (const { page } of opened) {
    const seen = await page.evaluate('[...first, freshFrame, framed]')
    // In order: the bridge is there, no property begins with `kestova`, and neither the fresh
    // frame nor the loaded one has a bridge.
    expect(seen).toEqual(['object', 0, 'undefined', 'undefined'])
  }
  expect(await opened[0]?.page.evaluate('[typeof electronAPI.obs, typeof electronAPI.vod]')).toEqual([
    'undefined',
    'undefined',
  ])
  await Promise.all(opened.map(({ window }) => window.close()))
})

test('the screens are known before there is any window', async () => {
  expect(screensAtStart).toHaveLength(1)
  expect(await runtime.windows.displays()).toEqual(screensAtStart)
})

/** As a player does: Playwright's own way makes a copy, which has no path. */
async function pickFile(page: Page, path: string) {
  // The object id from the first command is valid only for the session that asked for it, so both
  // commands go over the same one.
  const session = await page.context().newCDPSession(page)
  const { result } = await session.send('Runtime.evaluate', { expression: `document.querySelector('input')` })
  await session.send('DOM.setFileInputFiles', { files: [path], objectId: result.objectId ?? '' })
}

test('requests, answers and events cross the bridge as declared', async () => {
  const calls: unknown[][] = []
  // Makes a handler that keeps its arguments in `calls` and gives a fixed answer, so a test can
  // compare what arrived with what the page sent.
  const note =
    <Answer>(answer: Answer) =>
    (...args: unknown[]) => {
      calls.push(args)
      return answer
    }
  // About 2.5 million characters as JSON, to show that a large answer arrives whole.
  const large = Array.from({ length: 30_000 }, (_, id) => ({ id, title: `clip ${id}`, path: 'x'.repeat(40) }))
  // Acts as an object with a handler for every request in `settings`, each answering with its own
  // name; names that begin with `on` are events and are left out. Listing the keys needs both
  // `ownKeys` and enumerable descriptors. The descriptors must be configurable, because a proxy
  // may not report a fixed property that its target lacks.
  const handlers = new Proxy({} as never, {
    ownKeys: () => Object.keys(settings).filter((name) => !name.startsWith('on')),
    getOwnPropertyDescriptor: (_target, name) => ({ enumerable: true, configurable: true, value: note(name) }),
    get: (_target, name) => note(name),
  })
  runtime.bridge.handle(settings, handlers)
  expect(() => runtime.bridge.handle(settings, handlers)).toThrow('has a handler already')
  runtime.bridge.handle(
    {
      getClips: media.getClips,
      setClipTitle: media.setClipTitle,
      getTrimFilmstrip: media.getTrimFilmstrip,
      uploadPickedFileToCloud: media.uploadPickedFileToCloud,
      scan: media.scan,
    },
    {
      getClips: note(large as never),
      setClipTitle: note({ ok: true } as never),
      getTrimFilmstrip: note({ picture: Buffer.from([1, 2, 255]) } as never),
      uploadPickedFileToCloud: note({ ok: true } as never),
      scan: () => Promise.reject(new Error('the disk is gone')),
    },
  )
  const { window, page } = await openWindow()
  const run = (script: string) => page.evaluate(`(async () => { ${script} })()`)

  await run(`await electronAPI.settings.setFacecamDevice('camera-1')`)
  await run(`await electronAPI.settings.setClipping(true, 'too much')`)
  await run(`await electronAPI.media.setClipTitle('clip-1', 'Ace')`)
  // The argument left out in the first call arrives as '', and the surplus 'too much' of the
  // second is dropped. `splice` also empties the list for the checks that follow.
  expect(calls.splice(0)).toEqual([['camera-1', ''], [true], ['clip-1', 'Ace']])

  expect(await run(`return (await electronAPI.media.getClips()).length`)).toBe(large.length)
  // The byte 255 never occurs in UTF-8, so a picture that was decoded as such text on its way
  // would come back changed.
  expect(await run(`return [...(await electronAPI.media.getTrimFilmstrip('x')).picture]`)).toEqual([1, 2, 255])
  expect(await run(`return electronAPI.media.scan().catch((error) => error.message)`)).toBe('the disk is gone')
  // No handler was given for this request, so the call must fail with an error that names its
  // channel instead of waiting for good.
  expect(await run(`return electronAPI.windowControls.minimize().catch((error) => error.message)`)).toContain(
    windowControls.minimize.channel,
  )

  calls.length = 0
  const upload = `return electronAPI.media.uploadPickedFileToCloud(file, 'key', 3)`
  const noPath = { ok: false, status: 0, message: 'no path' }
  // A file that a script made has no place on the disk. The page gets an answer that says so, and
  // the handler is not called, which the empty `calls` shows.
  expect(await run(`const file = new File(['x'], 'made.mp4'); ${upload}`)).toEqual(noPath)
  expect(calls).toEqual([])
  await page.setContent('<input type="file">')
  await pickFile(page, join(folder, 'secret.txt'))
  await run(`const file = document.querySelector('input').files[0]; ${upload}`)
  expect(calls).toEqual([[join(folder, 'secret.txt'), 'key', 3]])

  // `off` takes away the first listener only. Both hear `true`, which makes two entries; then only
  // the second hears `false`, which makes three.
  await run(`window.heard = []
    const off = electronAPI.windowControls.onMaximizeChange((value) => heard.push(['first', value]))
    electronAPI.windowControls.onMaximizeChange((value) => heard.push(['second', value])); window.off = off`)
  runtime.bridge.send(windowControls.onMaximizeChange, true)
  await vi.waitUntil(() => page.evaluate('heard.length === 2'))
  await run('off()')
  runtime.bridge.send(windowControls.onMaximizeChange, false)
  await vi.waitUntil(() => page.evaluate('heard.length === 3'))
  expect(await run('return heard')).toEqual([
    ['first', true],
    ['second', true],
    ['second', false],
  ])
  await window.close()
})

test('a page reaches what the host allows and nothing else', async () => {
  const { window, page } = await openWindow()
  // Reads one chunk only, because the service never ends its stream. A failed fetch gives
  // 'refused', while an answer gives its text whatever its status, so 'Not found' means that the
  // server was reached.
  const reach = (address: string) =>
    page.evaluate(`fetch('${address}').then((r) => r.body.getReader().read()).then(
      ({ value }) => new TextDecoder().decode(value), () => 'refused')`)
  expect(await reach(serviceAddress)).toBe('data: hello\n\n')
  expect(await reach('http://127.0.0.1:1/')).toBe('refused')
  expect(await reach('https://example.com/')).toBe('refused')
  // The browser does not take `%2f` for a separator, so these dots reach the page server as
  // written. In the next address it resolves `%2e%2e` itself and asks for `/secret.txt`.
  expect(await reach('/..%2f..%2fsecret.txt')).toBe('Not found')
  expect(await reach('/clips/%2e%2e/%2e%2e/secret.txt')).toBe('Not found')

  await window.close()
})

/**
 * A function, so that each look takes a fresh view.
 */
const opened = () => runtime.testControl?.view().opened ?? []

test('whatever leads elsewhere opens outside, and once', async () => {
  const { window, page } = await openWindow()
  await page.evaluate(`document.body.innerHTML = '<a id="plain" href="http://example.com/plain">x</a>' +
    '<a id="control" href="https://example.com/control">x</a><a id="middle" href="https://example.com/middle">x</a>' +
    '<a id="mail" href="mailto:hello@example.com">x</a><iframe id="embedded" src="${serviceAddress}/links"></iframe>'`)
  const embedded = page.frameLocator('#embedded')
  const start = page.url()
  // Keyed by the address that each way leads to, so one table drives the steps and also gives the
  // expected list in its order.
  const ways: Record<string, () => Promise<unknown>> = {
    'https://example.com/opened': () => page.evaluate(`window.open('https://example.com/opened')`),
    'https://example.com/gone': () => page.evaluate(`location.href = 'https://example.com/gone'`),
    'http://example.com/plain': () => page.click('#plain'),
    'https://example.com/control': () => page.click('#control', { modifiers: ['Control'] }),
    'https://example.com/middle': () => page.click('#middle', { button: 'middle' }),
    'mailto:hello@example.com': () => page.click('#mail'),
    'https://example.com/blank': () => embedded.locator('#blank').click(),
    'https://example.com/top': () => embedded.locator('#top').click(),
  }
  // Has no entry in `ways`, so the exact comparison at the end also shows that a `file:` address
  // was not opened outside.
  await page.evaluate(`window.open('file:///etc/passwd')`)
  for (const [address, go] of Object.entries(ways)) {
    await go()
    // Waiting for each address before the next step keeps the order of the list fixed.
    await vi.waitUntil(() => opened().includes(address))
  }
  // Without this pause a second opening of the last address could come after the comparison and go
  // unnoticed.
  await delay(SECOND_THOUGHT_MS)
  expect(opened()).toEqual(Object.keys(ways))
  expect(page.url()).toBe(start)
  await window.close()
})

test('the browser asks its user for nothing', async () => {
  const { window, page } = await openWindow()
  // Counts as a user's gesture. Without one, `getDisplayMedia` fails for that reason, with another
  // error than the expected one.
  await page.click('h1')
  const answers = await page.evaluate(`Promise.all([
    Notification.requestPermission(),
    navigator.clipboard.writeText('a link').then(() => 'written'),
    ...[() => navigator.clipboard.readText(), () => navigator.mediaDevices.getDisplayMedia()]
      .map((ask) => ask().then(() => 'allowed', ({ name }) => name)),
  ])`)
  expect(answers).toEqual(['denied', 'written', 'NotAllowedError', 'NotAllowedError'])
  await window.close()
})

test('another program that finds the port gets nothing', async () => {
  const log = await readFile(join(folder, 'data', 'browser', 'DevToolsActivePort'), 'utf8')
  expect(log).not.toBe('')
  // The declared type does not show the port, hence the cast.
  const { port } = runtime.pages as unknown as { port: number }
  // Even with this host name, a plain request from outside the browser is expected to get 403.
  const answer = httpRequest({ port, host: '127.0.0.1', path: '/', headers: { host: 'kestova.localhost' } }).end()
  const [response] = await once(answer, 'response')
  expect(response.statusCode).toBe(403)
})

test('a hidden window keeps its page, or opens it again, and comes back at its place', async () => {
  const { window, page } = await openWindow({ x: 120, y: 90, frameless: true })
  // One value is overwritten and another removed, so the page that opens later shows whether the
  // last state was kept: only `draft`, with its second value.
  await page.evaluate(`history.pushState(null, '', '/settings?tab=capture#top')
    sessionStorage.setItem('draft', 'first'); sessionStorage.setItem('draft', 'half a sign-in')
    sessionStorage.setItem('done', 'x'); sessionStorage.removeItem('done')`)
  await window.hide()
  expect([window.isVisible, window.isMinimized, page.isClosed()]).toEqual([false, false, false])
  await window.show()
  expect(window.isVisible).toBe(true)

  // With this decision the window outlives its page. Closing the page hides the window, and a new
  // page opens at the address that `pushState` had set, with the session storage as it was last.
  runtime.windows.decideClose('main', () => 'hide')
  const hidden = new Promise<void>((resolve) => void window.on('hide', resolve))
  await page.close() // as its user would
  await hidden
  const again = await pageAt('/settings?tab=capture#top')
  await again.waitForLoadState()
  expect(await again.evaluate('({ ...sessionStorage })')).toEqual({ draft: 'half a sign-in' })
  // What was kept is put back once only: after the page has cleared its storage, a reload must not
  // bring the old draft again.
  await again.evaluate('sessionStorage.clear()')
  await again.reload()
  expect(await again.evaluate('sessionStorage.length')).toBe(0)
  expect([window.isVisible, window.isClosed]).toEqual([false, false])

  await window.show()
  // The position is this test's own, the size comes from the defaults in `openWindow`. Both must
  // survive the change of page.
  expect(window.bounds).toEqual({ x: 120, y: 90, width: 800, height: 600 })

  await window.maximize()
  expect(window.isMaximized).toBe(true)
  await window.minimize()
  expect([window.isMinimized, window.isVisible]).toEqual([true, false])
  await window.show()
  expect(window.isMinimized).toBe(false)
  await window.close()
  expect(window.isClosed).toBe(true)
  // The decider belongs to the name `main` and not to this window, and later tests open windows of
  // that name.
  runtime.windows.decideClose('main', () => 'close')
})

test('whoever closes a window whose page would lose something keeps the page until that is decided', async () => {
  const { window, page } = await openWindow()
  page.on('dialog', () => {}) // else this test's own line to the browser answers for the user
  await page.evaluate(`addEventListener('beforeunload', (event) => event.preventDefault())`)
  await page.mouse.click(200, 200) // only a page that was used may object
  // A plain `close` would skip the page's `beforeunload`; this way the page may object, as it may
  // when its user closes the window.
  const closeAsUser = () => page.close({ runBeforeUnload: true })
  // One mock serves three rounds in which only its answer changes: 'stay' leaves the window
  // visible, 'hide' hides it and keeps the page, 'close' ends it.
  const decide = vi.fn<CloseDecider>(() => 'stay')
  runtime.windows.decideClose('main', decide)
  await closeAsUser()
  // Asked exactly once, with `true`, after the page has objected.
  await vi.waitFor(() => expect(decide.mock.calls).toEqual([[true]]))
  expect(window.isVisible).toBe(true)
  decide.mockReturnValue('hide')
  await closeAsUser()
  await vi.waitFor(() => expect(window.isVisible).toBe(false))
  expect(page.isClosed()).toBe(false)

  decide.mockReturnValue('close')
  await closeAsUser()
  await vi.waitFor(() => expect(window.isClosed).toBe(true))
  runtime.windows.decideClose('main', () => 'close')
})

test('a window without a frame is sized by the edges of its page, unless it fills the screen', async () => {
  const { window, page } = await openWindow({ frameless: true, minWidth: 300, minHeight: 200 })
  async function cursorAtEdge() {
    await page.mouse.move(100, 100)
    // Two pixels inside the right edge and far from the corners, so only the width is on offer.
    // The width is read at each call, because maximizing changes it.
    await page.mouse.move((await page.evaluate<number>('innerWidth')) - 2, 100)
    return page.evaluate('document.documentElement.style.cursor')
  }
  expect(await cursorAtEdge()).toBe('ew-resize')
  await window.maximize()
  expect(await cursorAtEdge()).toBe('')
  await window.close()
})

test('a window that waits for its slow page still opens at its place', async () => {
  // The picture holds up the page's load for a second. The test therefore waits for 'show' and not
  // for 'loaded'.
  await writeFile(join(folder, 'client', 'slow.html'), `<img src="${serviceAddress}/slow">`)
  const place = { x: 40, y: 200, width: 560, height: 165 }
  const options = { name: 'banner', path: '/slow.html', frameless: true, alwaysOnTop: true }
  const window = runtime.windows.open({ ...options, ...place })
  await new Promise<void>((resolve) => void window.on('show', resolve))
  expect(window.bounds).toEqual(place)
  await window.close()
})

test('a page that its user stops with Escape on its way comes all the same', async () => {
  let asked = 0
  runtime.pages.serve('/held', async ({ signal }) => {
    asked += 1
    // The first request is held until the browser gives it up, so the page is surely still on its
    // way when it is stopped. The second gets its answer at once.
    if (asked === 1) await once(signal, 'abort')
    return new Response('here', { headers: { 'content-type': 'text/html' } })
  })
  const devtools = await browser.newBrowserCDPSession()
  const pageIds = async () => {
    const { targetInfos } = await devtools.send('Target.getTargets')
    return targetInfos.filter(({ type }) => type === 'page').map(({ targetId }) => targetId)
  }
  // The ids from before the window opened tell its page from those that were already there.
  const before = await pageIds()
  const window = runtime.windows.open({ name: 'snip', path: '/held', width: 300, height: 200 })
  const isLoaded = loaded(window)
  await vi.waitUntil(() => asked === 1)

  const targetId = (await pageIds()).find((id) => !before.includes(id)) ?? ''
  const { sessionId } = await devtools.send('Target.attachToTarget', { targetId })
  // The session was attached without `flatten`, so a command for the page travels as JSON text
  // inside a command to the browser.
  const message = JSON.stringify({ id: 1, method: 'Page.stopLoading' })
  await devtools.send('Target.sendMessageToTarget', { sessionId, message })
  await isLoaded
  // One request was stopped, and one was made anew without any help from the test.
  expect(asked).toBe(2)
  await window.close()
})

/** How many tracks a page gets of the camera, of both and of the microphone, or why it gets none. */
const ask = (page: Page) =>
  page.evaluate(`Promise.all([{ video: true }, { video: true, audio: true }, { audio: true }].map((devices) =>
    navigator.mediaDevices.getUserMedia(devices).then((stream) => stream.getTracks().length, (error) => error.name)))`)

test.each(['has loaded', 'still loads'])('Back brings a page as it was, also from one that %s', async (when) => {
  const { window, page } = await openWindow()
  // Of what a page has written, the browser tells the host the last 1000 lines anew.
  await page.evaluate(`window.mark = 'kept'; for (let line = 0; line <= 1000; line += 1) console.log(line)`)
  let isAsked = false
  // Each case has paths of its own: 'has loaded' gives `/has-loaded` and `/has-loaded/picture`.
  const path = `/${when.replace(' ', '-')}`
  runtime.pages.serve(`${path}/picture`, async ({ signal }) => {
    isAsked = true
    // An unanswered picture keeps the next page loading, so going back starts from a page that is
    // not complete.
    if (when === 'still loads') await once(signal, 'abort')
    return new Response('')
  })
  const next = `<img src="${path}/picture">`
  runtime.pages.serve(path, () => new Response(next, { headers: { 'content-type': 'text/html' } }))
  await window.load(path)
  await vi.waitUntil(() => isAsked)
  if (when === 'has loaded') await page.waitForLoadState()

  const returned = new Promise<void>((resolve) => void window.on('returned', resolve))
  // The timer lets the evaluation answer first; going back at once could cut it off together with
  // its page.
  await page.evaluate('setTimeout(() => history.back())')
  await returned
  await vi.waitFor(() => page.evaluate(`history.pushState(null, '', '/next')`)) // Playwright hears of it later
  await delay(SECOND_THOUGHT_MS)
  // A page that was loaded anew would have no `mark`, so its value shows that the old page itself
  // came back. The pause leaves time for a late event that would set `isLoading` again.
  expect([window.isLoading, await page.evaluate('mark')]).toEqual([false, 'kept'])
  // `void` keeps the evaluation from waiting for the call. A refusal will do as an answer: it
  // shows that the bridge of the returned page still settles its calls.
  await page.evaluate('void electronAPI.isInGame().catch(() => { window.isAnswered = true })')
  await vi.waitUntil(() => page.evaluate('window.isAnswered'))
  await window.close()
})

test('every page may show the camera; the hidden pages, which nobody sees, record what each needs', async () => {
  const main = await openWindow()
  const filming = await openWindow({ name: 'facecam', bridge: 'facecamAPI', captureDevices: 'camera' })
  const listening = await openWindow({ name: 'wake-word', bridge: 'wakeWordAPI', captureDevices: 'microphone' })
  // In the order of `ask`: camera, both, microphone. A request for both fails as a whole if one of
  // them is denied, so the main page gets one track or none, and only the `facecam` page gets two.
  expect(await ask(main.page)).toEqual([1, 'NotAllowedError', 'NotAllowedError'])
  expect(await ask(filming.page)).toEqual([1, 2, 1])
  expect(await ask(listening.page)).toEqual(['NotAllowedError', 'NotAllowedError', 1])
  expect([filming.window.isVisible, listening.window.isVisible]).toEqual([false, false])
  // The two entries agree in their label and not in their id, and the answer is the id from the
  // list.
  expect(
    await filming.page.evaluate(
      `facecamAPI.chooseCamera([{ deviceId: 'a', label: 'A' }], { label: 'A', deviceId: '' })`,
    ),
  ).toBe('a')
  await Promise.all([main, filming, listening].map(({ window }) => window.close()))
})

test('a page is answered by its own window, whatever another of the same name answers', async () => {
  const heard: string[] = []
  const open = (name: string) => {
    const answers: Handlers<typeof facecamAPI> = {
      segment: () => undefined,
      ready: () => undefined,
      failed: (reason) => void heard.push(`${name}: ${reason}`),
    }
    return openWindow({ name: 'facecam', bridge: 'facecamAPI', answers })
  }
  // The elements are awaited in turn, so the window of 'first' is open before that of 'second' is
  // asked for.
  const [before, after] = [await open('first'), await open('second')]
  await after.page.evaluate(`facecamAPI.failed('late')`)
  await before.page.evaluate(`facecamAPI.failed('early')`)
  // If the answers were looked up by the window's name, both lines would begin with the same word.
  expect(heard).toEqual(['second: late', 'first: early'])
  await Promise.all([before.window.close(), after.window.close()])
})

const openDialog = (title: string) =>
  vi.waitUntil(async () => {
    // A dialog is a page below `/__ask/`, told from others by its title. When none fits, the
    // function gives nothing and `waitUntil` tries again.
    for (const page of browser.contexts()[0]?.pages() ?? [])
      if (page.url().includes('/__ask/') && (await page.title()) === title) return page
  })

test('a dialog and a notice can be answered in the window and by a test', async () => {
  const box = { type: 'question', title: 'Quit?', message: 'Quit now?', buttons: ['Quit', 'Stay'] } as const
  const clicked = runtime.dialogs.message({ ...box, cancelButton: 1 })
  await (await openDialog('Quit?')).getByRole('button', { name: 'Quit' }).click()
  // The answer is the button's index in `buttons`, so 'Quit' gives 0.
  expect(await clicked).toBe(0)

  const place = { title: 'Where to?', startIn: folder, button: 'Export here', takesNewFolder: true }
  const chosen = runtime.dialogs.open({ ...place, kind: 'folder' })
  const chooser = await openDialog('Where to?')
  await chooser.getByRole('button', { name: 'client' }).click()
  await chooser.getByRole('button', { name: '..' }).click()
  // Going into `client` and back by `..` leaves the chooser in `folder`. The name typed here may
  // not lead out of it: '../Kit' ends as `Kit` in that same folder.
  await chooser.getByLabel('New folder').fill('../Kit')
  await chooser.getByRole('button', { name: 'Export here' }).click()
  expect(await chosen).toEqual([join(folder, 'Kit')])

  const texts = systemTextsIn('de')
  runtime.dialogs.speak(() => texts)
  const asked = runtime.dialogs.open({ kind: 'folder' })
  const german = await openDialog(texts.chooser.folder)
  expect(await german.locator('html').getAttribute('lang')).toBe('de')
  const [open] = runtime.testControl?.view().dialogs ?? []
  // Answered by the test control and not in the page, so the paths given here come back as they
  // are.
  runtime.testControl?.answerDialog(open?.id ?? '', ['/videos'])
  expect(await asked).toEqual(['/videos'])

  const onClick = vi.fn<() => void>()
  runtime.notices.show({ title: 'Clip saved', body: 'Ace', onClick })
  const notice = await vi.waitUntil(() => runtime.testControl?.view().notices[0])
  runtime.testControl?.clickNotice(notice.id)
  await vi.waitFor(() => expect(onClick).toHaveBeenCalledOnce())
})

/** Browsers start these for themselves. */
const isHelper = (line: string) => line.includes('--type=') || line.includes('crashpad')

/** The programs that were started with this text, a browser before its helpers. */
async function processesOf(text: string): Promise<number[]> {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name)).map(Number)
  // A process may end between the listing and this read. It then counts as an empty command line,
  // in which the text is not found.
  const lines = await Promise.all(ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')))
  const found = ids.flatMap((id, at) => (lines[at]?.includes(text) ? [{ id, last: isHelper(lines[at]) }] : []))
  // `false` counts as 0 and sorts first, so the browser comes before its helpers. The crash test
  // relies on this when it takes the first id.
  return found.toSorted((a, b) => Number(a.last) - Number(b.last)).map(({ id }) => id)
}

/** The browser hears of each new window only so much later. Answers how to end that. */
async function holdUpWindows(lateMs: number) {
  // The browser's socket is reached through a link in its profile. The link is led to a socket of
  // the test's own, which answers 'ACK' at once, so `startAgain` takes the window for opened, and
  // passes the message on only after `lateMs`.
  const door = join(folder, 'data', 'browser', 'SingletonSocket')
  const ownDoor = join(folder, 'slow')
  const browserDoor = await readlink(door)
  const server = createSocketServer((line) =>
    line.once('data', (wish) => {
      line.end('ACK')
      setTimeout(() => connectSocket(browserDoor).end(wish), lateMs)
    }),
  ).listen(ownDoor)
  const lead = async (to: string) => {
    // `symlink` fails where the name exists, so the old link has to go first.
    await rm(door)
    await symlink(to, door)
  }
  await lead(ownDoor)
  return async () => {
    // The link leads back to the browser before the test's socket closes, so a start in between
    // does not meet a closed door.
    await lead(browserDoor)
    server.close()
  }
}

test.runIf(process.platform === 'linux').each([
  ['at once', 0],
  ['late', 3_000],
])('a banner that comes %s lies over a full-screen game, which keeps the keyboard', async (_, lateMs) => {
  const x11 = await connectX11()
  if (!x11) throw new Error('no X server answers')
  const game = await openWindow({ name: 'game', fullScreen: true })
  const active = () => x11.property(x11.root, '_NET_ACTIVE_WINDOW')
  // Waits until the window manager names an active window, because the comparison at the end needs
  // a real value.
  const before = await vi.waitUntil(active)
  // Comes after the game has opened, so that only the banner is held up.
  const comeInTime = await holdUpWindows(lateMs)
  const options = { name: 'banner', path: '/', alwaysOnTop: true, focusable: false }
  const banner = runtime.windows.open({ ...options, x: 0, y: 300, width: 560, height: 165 })
  await new Promise<void>((resolve) => void banner.on('show', resolve))
  await vi.waitFor(async () => {
    // X11 lists the children of a window from the bottom to the top, so the last one lies over all
    // others.
    const top = (await x11.children(x11.root)).at(-1) ?? 0
    expect(await x11.place(top)).toEqual({ left: 0, top: 300, width: 560, height: 165 })
  })
  // The same window is active as before the banner came, so the game still has the keyboard.
  expect(await active()).toEqual(before)
  x11.close()
  await comeInTime()
  await Promise.all([banner.close(), game.window.close()])
})

test.runIf(process.platform === 'linux')('a browser that crashes brings its windows back as they were', async () => {
  const { window, page } = await openWindow({ x: 120, y: 90 })
  await page.evaluate(`history.pushState(null, '', '/settings?tab=crash')`)
  await page.evaluate(`localStorage.setItem('draft', 'Just written')`)
  // The browser gets no chance to save anything when it is killed, so the new address and the
  // draft need a moment to leave the page first.
  await delay(SECOND_THOUGHT_MS)
  // Listens before the kill, as the page could otherwise load again unnoticed.
  const back = loaded(window)
  const [main = 0] = await processesOf(join(folder, 'data', 'browser'))
  process.kill(main, 'SIGKILL')
  await back
  // Playwright's old connection ended with the killed browser, and `pageAt` needs one to the new
  // browser.
  await connect()
  const next = await pageAt('/settings?tab=crash')
  expect(await next.evaluate(`localStorage.getItem('draft')`)).toBe('Just written')
  await vi.waitUntil(() => window.isVisible)
  expect(window.bounds).toEqual({ x: 120, y: 90, width: 800, height: 600 })
  await window.close()
})

/**
 * A host for a process of its own, since the test could not survive killing itself. The script
 * lies in a temporary folder, so it imports the runtime by its full address, and it prints `up`
 * once its page has loaded.
 */
const RUN = `import { createDesktopRuntime } from ${JSON.stringify(new URL('desktop-runtime.ts', import.meta.url).href)}
const [folder] = process.argv.slice(2)
const runtime = await createDesktopRuntime({ version: '1', applicationFolder: folder, client: { folder }, allowedOrigins: [],
  build: {}, hasDesktopCapture: true, developerTools: false, folders: { userData: folder + '/data' } })
runtime.windows.open({ name: 'main', path: '/', width: 400, height: 300 }).on('loaded', () => console.log('up'))`

test.runIf(process.platform === 'linux')('a killed host leaves no browser behind', async () => {
  // A folder of its own gives this browser a command line that the search can tell from that of
  // the shared runtime.
  const own = await mkdtemp(join(tmpdir(), 'kestova-killed-'))
  await writeFile(join(own, 'index.html'), 'Hello')
  await writeFile(join(own, 'run.mts'), RUN)
  const host = spawn(process.execPath, ['--import', import.meta.resolve('tsx'), join(own, 'run.mts'), own], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  // The first output is the `up` line, so the browser runs by then.
  await once(host.stdout, 'data')
  // Shows that the search finds this browser at all; otherwise the empty list after the kill would
  // prove nothing.
  expect(await processesOf(`${own}/data`)).not.toEqual([])
  // A process cannot catch this signal, so no cleanup in the host can run and the browser has to
  // end without it.
  host.kill('SIGKILL')
  await vi.waitFor(async () => expect(await processesOf(`${own}/data`)).toEqual([]))
  await rm(own, { recursive: true, force: true, maxRetries: 5 })
})
