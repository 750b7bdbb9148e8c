/*
 * Checks what closing the window, enabling the background run and clicking in the tray lead to,
 * with the player's answer, the store and the tray replaced by fakes. `createRun` turns the fakes
 * into logs: `happened` keeps writes, notices, window and quit calls in one order, while `told`
 * and `menus` keep what was announced and which menus were set.
 */
import { expect, test } from 'vitest'
import type { AppWindow, Tray, TrayMenuItem } from '../../runtime/runtime.ts'
import { systemTextsIn } from '../../texts/system-texts.ts'
import { createBackgroundRun } from './background-run.ts'

/** Is hidden as soon as somebody listens. */
const window = { on: (_name: string, listener: () => void) => (queueMicrotask(listener), () => {}) }

function createRun({ answer, hasTray = true }: { answer: number; hasTray?: boolean }) {
  const happened: string[] = []
  const told: boolean[] = []
  const menus: (readonly TrayMenuItem[])[] = []
  let consent: 'enabled' | 'declined' | undefined
  const run = createBackgroundRun({
    store: {
      get: (() => consent) as never,
      // The written consent is what `get` returns from then on, as with a real store.
      write: async (patch) => {
        consent = patch.backgroundRunConsent
        happened.push(`${consent}`)
      },
    },
    dialogs: { message: async () => answer },
    notices: { show: ({ title }) => void happened.push(title) },
    mainWindow: { current: window as AppWindow, bringForward: async () => void happened.push('window back') },
    // Undefined stands for a system that offers no tray.
    createTray: () =>
      hasTray ? ({ setMenu: (menu) => void menus.push(menu), destroy: () => undefined } satisfies Tray) : undefined,
    texts: () => systemTextsIn('en'),
    onChanged: (isEnabled) => void told.push(isEnabled),
    qaMode: false,
    isQuitting: () => false,
    quit: () => void happened.push('quit'),
  })
  run.startTray()
  return { run, happened, told, menus }
}

test.each([
  ['keeps running', 0, ['enabled', 'Kestova is still running']],
  ['quits', 1, ['declined', 'quit']],
  ['cancels', 2, ['window back']],
])('the first close asks; who %s gets that', async (_, answer, expected) => {
  const { run, happened } = createRun({ answer })
  // The decision is returned at once, while the dialog's answer arrives later. That is why the
  // outcome is polled for.
  expect(run.decideClose(true)).toBe('hide')
  await expect.poll(() => happened).toEqual(expected)
})

test('there is no background without a tray', async () => {
  const { run, happened } = createRun({ answer: 0, hasTray: false })
  expect(await run.enable(true)).toBe(false)
  // The two calls are answered differently, yet both end in `quit`.
  expect([run.decideClose(false), run.decideClose(true)]).toEqual(['close', 'stay'])
  await expect.poll(() => happened).toEqual(['quit', 'quit'])
})

test('who changes it in the tray is told so everywhere', async () => {
  const { run, told, menus } = createRun({ answer: 0 })
  // Takes the newest menu at the time of the click, since a change sets a new one.
  const toggle = () =>
    menus
      .at(-1)
      ?.find(({ kind }) => kind === 'checkbox')
      ?.onClick?.()
  toggle()
  await expect.poll(() => [told, run.isEnabled()]).toEqual([[true], true])
  // The empty objects match any entry, but the array's length must fit, so the menu has exactly
  // four.
  expect(menus.at(-1)).toMatchObject([{ label: 'Open Kestova' }, { checked: true }, {}, {}])
})
