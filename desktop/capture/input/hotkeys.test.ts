/*
 * Tests the hotkeys together with the handlers of the settings screen. `createService` joins both
 * to a key hook, a controller reader, and settings and a bridge that live in plain variables:
 * `stored` is what the disk would hold, `sent` what the screen hears, `used` which hotkeys fired,
 * and `reported` what was passed on as usage. Most tests press keys through `fakeHook`; others
 * start a real desktop or a reader process. The reader is kept outside the tests so that it can be
 * stopped after each one.
 */
import { execFile } from 'node:child_process'
import { join } from 'node:path'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { EventMember } from '../../../shared/bridge/define.ts'
import type { HotkeyAction } from '../../../shared/bridge/hotkeys.ts'
import type { PadBinding } from '../../../shared/pad-binding.ts'
import { createKeyHook, type KeyHook } from '../../platform/key-hook.ts'
import type { SidecarProgram } from '../../platform/sidecar-process.ts'
import { nodeCommand } from '../../processes/node-command.ts'
import { startTestDesktop } from '../../platform/test/test-desktop.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createHotkeyHandlers } from './hotkey-handlers.ts'
import { createHotkeys, type HotkeyInput, type HotkeySettings } from './hotkeys.ts'
import { createInputReader, type InputReader } from './input-reader.ts'

const [ENTER, F6, F7, F8, CTRL_RIGHT] = [28, 64, 65, 66, 3613]
const noModifiers = { ctrlKey: false, altKey: false, shiftKey: false, metaKey: false }
/**
 * The reader that `createService` takes by default, as on a computer where the program is absent.
 */
const missing: SidecarProgram = { path: '/programs/reader', found: false, command: 'reader', args: [] }
/**
 * Runs a script with Node in place of the real reader, so a controller can be tested without
 * hardware.
 */
const virtualPad = { path: 'virtual', found: true, ...nodeCommand(join(import.meta.dirname, 'test/virtual-pad.ts')) }

let stored: ReturnType<HotkeySettings['read']>
let sent: [channel: string, payload: unknown][]
let isDiskFull: boolean
let used: [action: HotkeyAction, input: HotkeyInput][]
let reported: unknown[]
let reader: InputReader

/** A keyboard whose keys a test presses itself. */
function fakeHook() {
  // Holds one listener for each event name; a later one replaces the former.
  const listeners: Record<string, (press: object) => void> = {}
  let hearsMouse = false
  const hook = {
    start: async () => true,
    stop: () => {},
    hearMouse: (wanted) => void (hearsMouse = wanted),
    on: (name: string, listener: (press: object) => void) => {
      listeners[name] = listener
      return () => {}
    },
  } as KeyHook
  // The given modifiers override the absent ones. Before anyone listens, a press simply goes
  // nowhere.
  const press = (keycode: number, modifiers = {}) => listeners['keydown']?.({ keycode, ...noModifiers, ...modifiers })
  const click = (button: number, modifiers = {}) => listeners['mousedown']?.({ button, ...noModifiers, ...modifiers })
  // `lost` is the event by which a hook says that it has ended.
  const end = () => listeners['lost']?.({})
  return { hook, press, click, end, hearsMouse: () => hearsMouse }
}

function createService(hook: KeyHook, program = missing, changes: Partial<InputReader> = {}) {
  // `changes` replaces single methods of a real reader, which lets a test catch the listener for
  // buttons.
  reader = { ...createInputReader({ locate: () => program }), ...changes }
  const bridge = {
    // Keeps the channel's name instead of its object, so that expectations can be written as plain
    // text.
    send: <T>({ channel }: EventMember<T>, payload: T) => void sent.push([channel, payload]),
  }
  const hotkeys = createHotkeys({
    hook,
    reader,
    settings: {
      read: () => stored,
      // A full disk is played by a write that succeeds but changes nothing, so the failure shows
      // only when the settings are read again.
      write: async (patch) => void (isDiskFull || (stored = { ...stored, ...patch })),
    },
    texts: () => systemTextsIn('en'),
    bridge,
    report: (action) => reported.push(action),
    onAction: (action, input) => used.push([action, input]),
  })
  return { hotkeys, handlers: createHotkeyHandlers({ hotkeys, bridge }) }
}

beforeEach(() => {
  stored = {}
  isDiskFull = false
  sent = []
  used = []
  reported = []
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(async () => {
  vi.useRealTimers()
  // The real timers come back first, so that waiting for the reader does not hang on a clock that
  // stands still.
  await reader.stopAndWait()
  vi.restoreAllMocks()
})

test('a key that gave way to another in an edited file keeps its place when that one changes', async () => {
  // F7 is the usual key of `clip`. Capture claims it here, so `clip` moves to F6, and it must not
  // jump back once F7 is free again.
  stored = { captureKeycode: F7 }
  const { hotkeys } = createService(fakeHook().hook)
  expect(hotkeys.keys.bindingOf('clip').keycode).toBe(F6)
  await hotkeys.keys.bind('capture', { keycode: F8, modifiers: 0 })
  expect([hotkeys.keys.bindingOf('capture').keycode, hotkeys.keys.bindingOf('clip').keycode]).toEqual([F8, F6])
})

test('a real press of F7 asks for a clip', async () => {
  const desktop = await startTestDesktop()
  const { hotkeys } = createService(createKeyHook())
  expect(await hotkeys.start()).toBe(true)
  // Needs `xdotool` on the machine. Ctrl+F7 is a different combination, so just the plain F7
  // should count.
  await promisify(execFile)('xdotool', ['key', 'F7', 'key', 'ctrl+F7'])
  await vi.waitFor(() => expect(used).toEqual([['clip', { input: 'keyboard' }]]))
  hotkeys.stop()
  await desktop.close()
})

test('the mouse is listened to while one of its buttons is bound or being chosen', async () => {
  const { hook, press, click, hearsMouse } = fakeHook()
  const { keys } = createService(hook).hotkeys
  expect(hearsMouse()).toBe(false)
  // Starts a recording, checks that the mouse is heard meanwhile, and lets `how` end it by a key
  // or a button.
  const choose = (how: () => void) => {
    keys.record('clip', vi.fn(), vi.fn())
    expect(hearsMouse()).toBe(true)
    how()
  }
  choose(() => press(F8))
  expect(hearsMouse()).toBe(false)
  choose(() => click(4))
  // The click has ended the recording, so from here on it is the binding that keeps the mouse
  // listened to.
  await keys.bind('clip', { keycode: 0, modifiers: 0, mouseButton: 4 })
  expect(hearsMouse()).toBe(true)
  await keys.bind('clip', { keycode: F8, modifiers: 0 })
  expect(hearsMouse()).toBe(false)
})

test('a new key is recorded without firing anything, and bound only where nothing speaks against it', async () => {
  const { hook, press, click } = fakeHook()
  const { hotkeys, handlers } = createService(hook)
  await hotkeys.start()
  // Emptying `sent` here leaves only the events of the recording for the next comparison.
  expect(sent.splice(0)).toEqual([['hotkey:active-change', undefined]])
  await handlers.beginHotkeyCapture('clip')
  press(ENTER) // that pressed the button on the screen
  // Neither this click nor Ctrl by itself ends the recording; F6 does, with Ctrl noted as modifier
  // 1.
  click(1)
  press(CTRL_RIGHT, { ctrlKey: true })
  press(F6, { ctrlKey: true })
  const captured = { keycode: F6, modifiers: 1, name: 'Ctrl+F6', ok: true }
  expect(sent).toEqual([['hotkey:captured', captured]])

  expect(await handlers.setClipHotkey(F6, 1)).toMatchObject({ name: 'Ctrl+F6', active: true })
  // Ctrl+F6 belongs to `clip` by now, so quick snip keeps its F9.
  expect(await handlers.setQuickSnipHotkey(F6, 1)).toMatchObject({ name: 'F9' })
  expect(await handlers.setMouseHotkey('capture', 4, 0)).toMatchObject({ name: 'Mouse 4', mouseButton: 4 })
  // The cast gets an unknown action past the compiler, to reach the check at run time.
  expect(await handlers.setMouseHotkey('jump' as 'clip', 4, 0)).toBeNull()
  expect(stored).toMatchObject({ clipKeycode: F6, clipModifiers: 1, captureMouseButton: 4 })

  // F7 has lost its meaning with the new binding. As `used` is compared only below, it also proves
  // that recording fired nothing.
  press(F7)
  press(F6, { ctrlKey: true })
  click(4)
  expect(used).toEqual([
    ['clip', { input: 'keyboard' }],
    ['capture', { input: 'mouse' }],
  ])
})

test('in a game, whoever runs or crouches still captures, unless the whole combination is another hotkey', () => {
  // Capture has Ctrl+F7 while `clip` keeps the plain F7, so with Ctrl held both could claim the
  // press.
  stored = { captureKeycode: F7, captureModifiers: 1, quickSnipMouseButton: 4 }
  const { hook, press, click } = fakeHook()
  const { hotkeys } = createService(hook)
  const use = () => {
    for (const modifier of ['shiftKey', 'altKey', 'ctrlKey', 'metaKey']) press(F7, { [modifier]: true })
    click(4, { shiftKey: true })
    return used.splice(0).map(([action]) => action)
  }
  expect(use()).toEqual(['capture'])
  hotkeys.keys.setGameInView(true)
  // Shift and Alt are overlooked, so F7 gives `clip` twice. Ctrl+F7 is a hotkey of its own and
  // wins, the meta key is not forgiven, and Shift with the mouse button still gives `quickSnip`.
  expect(use()).toEqual(['clip', 'clip', 'capture', 'quickSnip'])
  hotkeys.keys.setGameInView(false)
  expect(use()).toEqual(['capture'])
})

test('a hotkey that cannot be stored stays as it was', async () => {
  const { handlers } = createService(fakeHook().hook)
  isDiskFull = true
  // The answer names the old key, because it describes what is in force and not what was asked
  // for.
  expect(await handlers.setClipHotkey(F8, 1)).toMatchObject({ name: 'F7' })
  const binding: PadBinding = { buttons: ['leftshoulder', 'rightshoulder'], holdMs: 0 }
  expect(await handlers.setPadBinding('clip', binding)).toMatchObject({ binding: null })
})

test('a key hook that does not start, as at a slow login, or ends is started again', async () => {
  vi.useFakeTimers()
  const { hook, end } = fakeHook()
  // The first start fails and all later ones succeed.
  hook.start = vi.fn<KeyHook['start']>(async () => true).mockResolvedValueOnce(false)
  const { hotkeys, handlers } = createService(hook)
  await hotkeys.start()
  // In the first round the start has already failed, so nothing needs doing; in the second a
  // running hook ends.
  for (const fail of [() => {}, end]) {
    fail()
    expect(await handlers.getClipHotkey()).toMatchObject({ name: 'F7', active: false })
    // The asynchronous form also lets promises settle between timers, which the restart needs
    // before it counts as active.
    await vi.advanceTimersByTimeAsync(5_000)
    expect(await handlers.getClipHotkey()).toMatchObject({ active: true })
  }
})

test('a recording ends by itself after 15 s, and at once when it is cancelled', async () => {
  vi.useFakeTimers()
  const { hook, press } = fakeHook()
  const { handlers } = createService(hook)
  // The key recording follows at once and takes the place of this one, so a single timeout arrives
  // and not two.
  await handlers.beginPadCapture('clip')
  await handlers.beginHotkeyCapture('clip')
  vi.advanceTimersByTime(15_000)
  expect(sent).toEqual([['hotkey:capture-timeout', undefined]])
  await handlers.beginHotkeyCapture('clip')
  await handlers.cancelHotkeyCapture()
  // Had the cancelled recording kept its timer, a second timeout would show up in `sent`.
  vi.advanceTimersByTime(15_000)
  press(F8)
  // F7 fires again, which shows that cancelling gives the keys back to the hotkeys.
  press(F7)
  expect([sent.length, used]).toEqual([1, [['clip', { input: 'keyboard' }]]])
})

test('a controller shows a chord, gets it as a hotkey and uses it in a game', async () => {
  const { hotkeys, handlers } = createService(fakeHook().hook, virtualPad)
  reader.start()
  await vi.waitFor(() => expect(reader.pads()).toHaveLength(1))
  await handlers.beginPadCapture('clip')
  // The list of controllers is announced over the same bridge, so only the latest event is looked
  // at. The virtual controller presses the chord by itself.
  await vi.waitFor(() => expect(sent.at(-1)?.[0]).toBe('hotkey:pad-captured'))
  const binding: PadBinding = { buttons: ['leftshoulder', 'rightshoulder'], holdMs: 0, family: 'xbox' }
  // One chord is offered in two forms, as a tap and as a hold of 600 ms, and each has its own
  // verdict.
  expect(sent.at(-1)?.[1]).toEqual({
    tap: { binding, ok: true, warning: 'game-sees-press', name: 'LB+RB' },
    hold: { binding: { ...binding, holdMs: 600 }, ok: true, warning: 'game-sees-press', name: 'LB+RB' },
    padType: 'virtual',
  })

  expect(await handlers.setPadBinding('clip', binding)).toMatchObject({ binding, name: 'LB+RB', available: true })
  // The chord is taken by `clip`, so capture stays without one, and the next comparison finds
  // neither a second entry stored nor a second report.
  expect(await handlers.setPadBinding('capture', binding)).toMatchObject({ binding: null })
  const facts = { target: 'clip', buttons: 'leftshoulder+rightshoulder', holdMs: 0, padType: 'virtual' }
  expect([stored, reported]).toEqual([{ clipPad: binding }, [{ action: 'pad_binding_set', ...facts }]])
  // Outside a game the bound chord does nothing; `setInGame` is what makes it count.
  expect(used).toEqual([])
  hotkeys.setInGame(true)
  await vi.waitFor(() => expect(used).toEqual([['clip', { input: 'pad', padType: 'virtual' }]]))
})

test('a controller counts even if its reader knows little of it', async () => {
  // The message lacks most fields, and `hasTouchpad` is a text rather than a boolean, which must
  // be read as false.
  const message = JSON.stringify({ type: 'pad-added', instance: 3, hasTouchpad: 'yes' })
  // With `-e` the message is `process.argv[1]`. Resuming stdin keeps the process alive after it
  // has printed, as a reader that ends would take its controller with it.
  const args = ['-e', 'console.log(process.argv[1]); process.stdin.resume()', message]
  createService(fakeHook().hook, { path: 'brief', found: true, command: process.execPath, args })
  reader.start()
  await vi.waitFor(() => expect(reader.pads()).toHaveLength(1))
  const unknown = { name: '', padType: 'unknown', connection: 'unknown' }
  expect(reader.pads()).toEqual([{ instance: 3, ...unknown, hasMisc1: false, hasTouchpad: false, paddles: 0 }])
})

test('a button that was down when the game ended does not spoil the next chord', () => {
  stored = { clipPad: { buttons: ['leftshoulder', 'rightshoulder'], holdMs: 0 } }
  const onButton = vi.fn<InputReader['onButton']>(() => () => {})
  const { hotkeys } = createService(fakeHook().hook, missing, { onButton })
  // The listener that the hotkeys registered; calling it plays button events without any process.
  const press = onButton.mock.lastCall?.[0]
  hotkeys.setInGame(true)
  // This button is not released. Leaving the game has to forget it, or the chord would later count
  // as three buttons.
  press?.(1, 'south', true)
  hotkeys.setInGame(false)
  hotkeys.setInGame(true)
  press?.(1, 'leftshoulder', true)
  press?.(1, 'rightshoulder', true)
  // The reader knows no controller 1, so no type is expected; `toEqual` would also accept one that
  // is undefined.
  expect(used).toEqual([['clip', { input: 'pad' }]])
})

test('without a program that reads controllers their hotkeys are not offered', () => {
  stored = { clipPad: { buttons: ['leftshoulder', 'rightshoulder'], holdMs: 600 } }
  const { hotkeys } = createService(fakeHook().hook)
  // Until the reader is started nobody knows that its program is absent, so the label is still
  // shown.
  expect(hotkeys.labelsOf('clip')).toEqual({ hotkey: 'F7', pad: 'Hold LB+RB' })
  // Starting finds no program, which is announced at once and empties the label.
  reader.start()
  expect(sent).toEqual([['pads:changed', expect.objectContaining({ available: false })]])
  expect(hotkeys.labelsOf('clip').pad).toBe('')
})
