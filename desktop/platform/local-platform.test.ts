/*
 * Runs the local platform and the capture sidecar against real windows on a test desktop that all
 * tests here share. The first two tests each build a platform of their own, collect what its
 * packages emit as a list of strings, and compare the order. The third speaks to the sidecar
 * directly, one JSON object per line, and matches replies to requests by id.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { tmpdir } from 'node:os'
import { fileURLToPath } from 'node:url'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { AppWindow } from '../runtime/runtime.ts'
import { findMediaTool } from '../media/tool/media-tool.ts'
import { openDesktop, type Desktop } from '../runtime/windows/desktop.ts'
import { createLocalPlatform } from './local-platform.ts'
import { SAMPLE_GAME } from './process-details.ts'
import type { SidecarCommand, SidecarReply } from './sidecar-protocol.ts'
import { nodeCommand } from '../processes/node-command.ts'
import { createLineSplitter, locateSidecar, stopAndWait } from './sidecar-process.ts'
import { startTestDesktop, type TestDesktop } from './test/test-desktop.ts'

let desktop: TestDesktop
let opened: Desktop
beforeAll(async () => {
  desktop = await startTestDesktop()
  opened = await openDesktop()
})
afterAll(async () => {
  opened.close()
  await desktop.close()
})

const sampleGame = nodeCommand(fileURLToPath(new URL('sample-game/sample-game.ts', import.meta.url)))
const startSampleGame = () => desktop.run(sampleGame.command, ...sampleGame.args)

test('the sample game is noticed, its match plays along, and its end is told', async () => {
  const heard: string[] = []
  const platform = createLocalPlatform({
    version: '1.0.0',
    userData: tmpdir(),
    // The fallback keeps the list from being empty, because without a tool no recorder is created
    // and `ready recorder` would be missing below.
    findMediaTools: () => [findMediaTool() ?? 'ffmpeg'],
    desktop: opened.windows,
    windows: { open: () => ({}) as AppWindow, displays: async () => [] },
  })
  const { packages } = platform
  packages.on('ready', (_, name) => heard.push(`ready ${name}`))
  // Packages stay hidden until `load` has announced them. It does so synchronously, so the
  // listeners below can be added right after it.
  expect(packages.overlay).toBeUndefined()
  platform.load()
  // Without this call to `inject` the overlay would emit no `game-injected`, and the exit would be
  // told with false.
  packages.overlay?.on('game-launched', ({ inject }, { processInfo }) => {
    heard.push(`launched ${processInfo?.fullPath}`)
    inject()
  })
  packages.overlay?.on('game-injected', ({ name }) => heard.push(`injected ${name}`))
  packages.overlay?.on('game-exit', (_, wasInjected) => heard.push(`overlay exit ${wasInjected}`))
  packages.gep?.on('game-detected', (_, gameId) => heard.push(`detected ${gameId}`))
  packages.gep?.on('game-exit', (_, gameId) => heard.push(`exit ${gameId}`))
  packages.overlay?.registerGames({ all: true })

  const game = startSampleGame()
  await vi.waitFor(() => expect(heard).toContain('detected 21640'))
  expect(packages.overlay?.getActiveGameInfo()?.gameWindowInfo?.size).toEqual({ width: 960, height: 540 })
  game.kill()
  await vi.waitFor(() => expect(heard).toContain('overlay exit true'))
  // The packages become ready in the order of their keys. Game events also hear of the game's end
  // before the overlay does, as they were created first, so `overlay exit` comes last and is the
  // one to wait for.
  expect(heard).toEqual([
    'ready gep',
    'ready overlay',
    'ready recorder',
    `launched ${SAMPLE_GAME}`,
    'injected Kestova Sample Game',
    'detected 21640',
    'exit 21640',
    'overlay exit true',
  ])
  await platform.close()
})

test('of two running games the one counts that the player is in', async () => {
  const heard: (string | undefined)[] = []
  const platform = createLocalPlatform({
    version: '1.0.0',
    userData: tmpdir(),
    findMediaTools: () => [],
    desktop: opened.windows,
    windows: { open: () => ({}) as AppWindow, displays: async () => [] },
  })
  platform.load()
  const { overlay } = platform.packages
  overlay?.on('game-launched', (_, { name }) => heard.push(name))
  overlay?.on('game-exit', ({ name }) => heard.push(`${name} ended`))
  overlay?.registerGames({ all: true })

  const sample = startSampleGame()
  await vi.waitFor(() => expect(heard).toEqual(['Kestova Sample Game']))
  // The trademark sign, the bracketed part and the menu suffix must all be gone from the name that
  // the overlay tells. The picture is generated by ffplay's own test source, so no file is needed.
  const picture = ['-f', 'lavfi', '-i', 'testsrc2', '-window_title', 'Space Race™ (DX12) - Menu']
  // A launcher's variable is what can mark a program as a game when its path doesn't. The value
  // must not be 0 or empty, or it wouldn't count.
  const other = desktop.run('env', 'SteamAppId=42', 'ffplay', '-v', 'quiet', ...picture)
  await vi.waitFor(() => expect(heard.at(-1)).toBe('Space Race'))
  // Brings the sample game's window back to the front. The overlay then tells a second launch of
  // it, but no end of Space Race, which still runs.
  execFileSync('wmctrl', ['-a', 'Kestova Sample Game'])
  await vi.waitFor(() => expect(heard).toHaveLength(3))
  sample.kill()
  const endedAtMs = performance.now()
  await vi.waitFor(() => expect(heard).toHaveLength(5))
  // With another game still open, the overlay holds back the exit for 3,000 ms. The bound lies a
  // little below that.
  expect(performance.now() - endedAtMs).toBeGreaterThan(2_500) // time for a last clip of it
  // Space Race is entered before the old game's end is told, so listeners are never without a game
  // in between.
  expect(heard.slice(2)).toEqual(['Kestova Sample Game', 'Space Race', 'Kestova Sample Game ended'])
  await stopAndWait(other, 2_000)
  await platform.close()
})

test('the capture sidecar answers for real windows', async () => {
  const { found, command, args } = locateSidecar('kestova-desktop-capture', {
    packaged: false,
    resources: '',
    application: '',
    userData: '',
  })
  expect(found).toBe(true)
  const sidecar = spawn(command, args, { stdio: ['pipe', 'pipe', 'inherit'] })
  // Answered requests stay in this map, so its size only grows and each id, from c1 upward, is
  // used once.
  const waiting = new Map<string, (reply: SidecarReply) => void>()
  const takeLines = createLineSplitter((line) => {
    const reply = JSON.parse(line) as SidecarReply
    waiting.get(reply.id)?.(reply)
  })
  sidecar.stdout.setEncoding('utf8').on('data', takeLines)
  const ask = (request: SidecarCommand) =>
    new Promise<SidecarReply>((answer) => {
      const id = `c${waiting.size + 1}`
      waiting.set(id, answer)
      sidecar.stdin.write(`${JSON.stringify({ id, ...request })}\n`)
    })

  const game = startSampleGame()
  // The window needs a moment to open and come to the front, so each attempt asks anew until the
  // foreground is a game.
  const inFront = await vi.waitFor(async () => {
    const foreground = await ask({ cmd: 'foreground' })
    expect(foreground).toMatchObject({ type: 'foreground', isGame: true })
    return foreground as Extract<SidecarReply, { type: 'foreground' }>
  })
  expect(inFront).toMatchObject({
    processName: SAMPLE_GAME,
    title: 'Kestova Sample Game',
    clientWidth: 960,
    clientHeight: 540,
    fullscreen: false,
    monitorDevice: 'screen-0',
    pid: game.pid,
  })
  const { hwnd } = inFront
  // The name is sent in capitals, because the sidecar has to find the program whatever the case.
  expect(await ask({ cmd: 'game-window', executable: SAMPLE_GAME.toUpperCase() })).toMatchObject({ found: true })
  expect(await ask({ cmd: 'window-alive', ...(hwnd && { hwnd }) })).toMatchObject({ alive: true })
  const picture = await ask({ cmd: 'capture', target: 'game', executable: SAMPLE_GAME })
  expect(picture).toMatchObject({ type: 'captured', width: 960, height: 540 })
  const png = Buffer.from('pngBase64' in picture ? picture.pngBase64 : '', 'base64')
  // In a PNG the width starts at byte 16, after the 8 bytes of signature and the header chunk's
  // length and type, and the height follows at byte 20. Both are big-endian.
  expect([png.readUInt32BE(16), png.readUInt32BE(20)]).toEqual([960, 540])

  // The process must be gone before the next questions, or its window could still be reported as
  // alive.
  await stopAndWait(game, 2_000)
  expect(await ask({ cmd: 'window-alive', ...(hwnd && { hwnd }) })).toMatchObject({ alive: false })
  expect(await ask({ cmd: 'capture', target: 'game', executable: SAMPLE_GAME })).toMatchObject({ type: 'error' })

  // The host's end of the pipe is all that it needs to end.
  sidecar.stdin.end()
  await once(sidecar, 'exit')
})
