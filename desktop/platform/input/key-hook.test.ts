import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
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

  await execute('xdotool', ['key', 'F7', 'key', 'ctrl+F8', 'click', '8'])
  await vi.waitFor(() => expect(clicks).toHaveLength(1))
  const named = keys.map(({ keycode, ctrlKey }) => [keyNames.get(keycode), ctrlKey])
  expect(named).toEqual([
    ['F7', false],
    ['Ctrl', true],
    ['F8', true],
  ])
  expect(clicks[0]).toMatchObject({ button: 4, ctrlKey: false })
  hook.stop()
})

test('a machine without a display has no hook', async () => {
  const display = process.env['DISPLAY']
  process.env['DISPLAY'] = ':9999'
  expect(await createKeyHook().start()).toBe(false)
  process.env['DISPLAY'] = display
})
