import { expect, test } from 'vitest'
import type { AppWindow, Tray } from '../../runtime/runtime.ts'
import { createBackgroundRun } from './background-run.ts'

function createRun({ answer, hasTray = true }: { answer: number; hasTray?: boolean }) {
  const happened: string[] = []
  let consent: 'enabled' | 'declined' | undefined
  const run = createBackgroundRun({
    store: {
      get: (() => consent) as never,
      write: async (patch) => {
        consent = patch.backgroundRunConsent
        happened.push(`${consent}`)
      },
    },
    dialogs: { message: async () => answer },
    notices: { show: ({ title }) => void happened.push(title) },
    mainWindow: { current: {} as AppWindow, bringForward: async () => void happened.push('window back') },
    createTray: () => (hasTray ? ({ setMenu: () => undefined, destroy: () => undefined } satisfies Tray) : undefined),
    qaMode: false,
    isQuitting: () => false,
    quit: () => void happened.push('quit'),
  })
  run.startTray()
  return { run, happened }
}

test.each([
  ['keeps running', 0, ['enabled', 'Kestova is still running']],
  ['quits', 1, ['declined', 'quit']],
  ['cancels', 2, ['window back']],
])('the first close asks; who %s gets that', async (_, answer, expected) => {
  const { run, happened } = createRun({ answer })
  expect(run.decideClose(true)).toBe('hide')
  await expect.poll(() => happened).toEqual(expected)
})

test('there is no background without a tray', async () => {
  const { run, happened } = createRun({ answer: 0, hasTray: false })
  expect(await run.enable(true)).toBe(false)
  expect([run.decideClose(false), run.decideClose(true)]).toEqual(['close', 'stay'])
  await expect.poll(() => happened).toEqual(['quit', 'quit'])
})
