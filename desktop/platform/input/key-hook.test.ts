/*
 * Runs the key hook on real X displays: presses made with xdotool must come back as key and mouse
 * events, start() must answer false without a display, and the hook's process must go when its
 * host is killed. The first two tests run under one desktop that is opened before them and closed
 * after them. The last starts its own Xvfb, because it freezes it.
 */
import { execFile, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import type { Readable } from 'node:stream'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { createKeyHook, type KeyPress, type MousePress } from '../key-hook.ts'
import { startTestDesktop, type TestDesktop } from '../test/test-desktop.ts'
import { keyNames } from './key-names.ts'

const execute = promisify(execFile)
let desktop: TestDesktop
beforeAll(async () => void (desktop = await startTestDesktop()))
afterAll(() => desktop.close())

test('hears keys with their modifiers and mouse buttons, whoever has the keyboard', async () => {
  const hook = createKeyHook()
  const keys: KeyPress[] = []
  const clicks: MousePress[] = []
  hook.on('keydown', (press) => keys.push(press))
  hook.on('mousedown', (press) => clicks.push(press))
  expect(await hook.start()).toBe(true)

  // The click comes last, so once it is heard, the keys before it have been reported too.
  await execute('xdotool', ['key', 'F7', 'key', 'ctrl+F8', 'click', '8'])
  await vi.waitFor(() => expect(clicks).toHaveLength(1))
  const named = keys.map(({ keycode, ctrlKey }) => [keyNames.get(keycode), ctrlKey])
  // Ctrl is a press of its own and already counts itself as held.
  expect(named).toEqual([
    ['F7', false],
    ['Ctrl', true],
    ['F8', true],
  ])
  // X's button 8 arrives as 4, one of the two at the side.
  expect(clicks[0]).toMatchObject({ button: 4, ctrlKey: false })
  hook.stop()
})

test('a machine without a display has no hook', async () => {
  const display = process.env['DISPLAY']
  process.env['DISPLAY'] = ':9999'
  expect(await createKeyHook().start()).toBe(false)
  process.env['DISPLAY'] = display
})

const HOST = `import { createKeyHook } from ${JSON.stringify(new URL('../key-hook.ts', import.meta.url).href)}
await createKeyHook().start()
console.log('hears')`

test('the hook ends with a killed host, even if the display no longer answers', async () => {
  const display = spawn('Xvfb', ['-displayfd', '3', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  onTestFinished(() => void display.kill('SIGKILL'))
  // Xvfb picks a free display and writes its number to descriptor 3 once it accepts clients.
  const [number] = (await once(display.stdio[3] as Readable, 'data')) as [Buffer]
  const host = spawn(process.execPath, ['--import', 'tsx', '--input-type=module', '-e', HOST], {
    env: { ...process.env, DISPLAY: `:${number.toString().trim()}` },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  await once(host.stdout, 'data')
  const { stdout: hook } = await execute('pgrep', ['--parent', `${host.pid}`, '--full', 'key-hook-process'])
  // The exe link of a process that has ended but was not yet reaped leads nowhere, so such a
  // process counts as gone.
  const isThere = () => existsSync(`/proc/${hook.trim()}/exe`)
  expect(isThere()).toBe(true)

  // A stopped server keeps its connections open, so only the closed stdin can tell the hook to
  // end.
  display.kill('SIGSTOP')
  host.kill('SIGKILL')
  await vi.waitFor(() => expect(isThere()).toBe(false))
})
