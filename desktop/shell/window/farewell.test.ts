import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createFarewell } from './farewell.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function open({ isPageReady = true, isBurning = false, givesBurnUp = true } = {}) {
  const happened: string[] = []
  const farewell = createFarewell({
    mainWindow: { isPageReady, bringForward: async () => void happened.push('window forward') },
    ask: () => void happened.push('asked'),
    isBurning: () => isBurning,
    async givesBurnUp() {
      happened.push('asked about the burn')
      return givesBurnUp
    },
    onStay: () => void happened.push('stays'),
  })
  return { happened, farewell, end: () => void happened.push('end') }
}

test.each([
  ['has nothing to lose', ['go'], ['asked', 'end']],
  ['asks its player, who gives the draft up', ['asking', 'go'], ['asked', 'window forward', 'end']],
  ['asks its player, who stays', ['asking', 'staying'], ['asked', 'window forward', 'stays']],
  ['hangs', [], ['asked', 'end']],
] as const)('a page that %s', async (_, answers, expected) => {
  const { happened, farewell, end } = open()
  farewell.before(end)
  for (const answer of answers) await farewell.answer(answer)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(happened).toEqual(expected)
})

test('without a page nobody is asked', () => {
  const { happened, farewell, end } = open({ isPageReady: false })
  farewell.before(end)
  expect(happened).toEqual(['end'])
})

test.each([
  [true, ['asked about the burn', 'end']],
  [false, ['asked about the burn', 'stays', 'window forward']],
])(
  'captions that are being drawn into a clip are only given up when the player says so: %s',
  async (says, expected) => {
    const { happened, farewell, end } = open({ isPageReady: false, isBurning: true, givesBurnUp: says })
    farewell.before(end)
    farewell.before(end)
    await vi.advanceTimersByTimeAsync(0)
    expect(happened).toEqual(expected)
  },
)
