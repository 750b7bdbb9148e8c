/*
 * Drives the farewell on fake timers and checks what it asks, in which order, and which wish it
 * grants. The callbacks given to it and the granted wishes write into one array, so each
 * expectation compares a whole sequence. The last test checks on its own how requests enter and
 * leave the list of running work.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Handlers } from '../../../shared/bridge/define.ts'
import { media } from '../../../shared/bridge/media.ts'
import { createFarewell } from './farewell.ts'
import { createRunningWork, type Work } from './running-work.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function open({ isPageReady = true, running = [] as Work[], givesUp = true } = {}) {
  const happened: string[] = []
  const farewell = createFarewell({
    mainWindow: { isPageReady, bringForward: async () => void happened.push('window forward') },
    ask: () => void happened.push('asked'),
    running: () => running,
    async givesUp(work) {
      happened.push(`asked about ${work.join(', ')}`)
      return givesUp
    },
    onStay: () => void happened.push('stays'),
  })
  // A refused wish writes nothing, so 'replaced wish' missing from the results proves that it got
  // false.
  const wish = (deed = 'end') => farewell.mayEnd().then((mayEnd) => mayEnd && happened.push(deed))
  return { happened, farewell, wish }
}

test.each([
  ['has nothing to lose', ['go'], ['asked', 'end']],
  ['asks its player, who gives the draft up', ['asking', 'go'], ['asked', 'window forward', 'end']],
  ['asks its player, who stays', ['asking', 'staying'], ['asked', 'window forward', 'stays']],
  ['hangs', [], ['asked', 'end']],
] as const)('a page that %s', async (_, answers, expected) => {
  const { happened, farewell, wish } = open()
  void wish()
  for (const answer of answers) await farewell.answer(answer)
  // Far longer than the 1000 ms a page gets to answer: the row without answers reaches 'end' only
  // through that timer.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(happened).toEqual(expected)
})

test('without a page nobody is asked', async () => {
  const { happened, wish } = open({ isPageReady: false })
  await wish()
  expect(happened).toEqual(['end'])
})

test.each([
  [true, ['asked about uploads, captions', 'asked', 'end']],
  [false, ['asked about uploads, captions', 'stays', 'window forward']],
])('what is running is asked about once, before the page’s texts: %s', async (givesUp, expected) => {
  const { happened, farewell, wish } = open({ running: ['uploads', 'captions'], givesUp })
  void wish('replaced wish')
  void wish()
  // Lets the host's question finish first, since an answer of the page is ignored until then.
  // After a refusal no wish waits any more, so the 'go' below changes nothing.
  await vi.advanceTimersByTimeAsync(0)
  await farewell.answer('go')
  expect(happened).toEqual(expected)
})

test('while the player is asked about running work, a late answer of the page ends nothing', async () => {
  const running: Work[] = []
  const { happened, farewell, wish } = open({ running })
  void wish('replaced wish')
  // The farewell reads this same array at each wish, so the first wish finds it empty and goes
  // straight to the page, while the second asks about the upload.
  running.push('uploads')
  void wish()
  for (let answers = 0; answers < 2; answers += 1) {
    // The first 'go' comes while the host's question is open and is dropped. Advancing by 0 ms
    // ends that question and asks the page again, so the second 'go' counts.
    await farewell.answer('go')
    await vi.advanceTimersByTimeAsync(0)
  }
  expect(happened).toEqual(['asked', 'asked about uploads', 'asked', 'end'])
})

const fail = () => Promise.reject(new Error('disk full'))

test('what a page asked for counts as running until it has ended, also by failing', async () => {
  const work = createRunningWork()
  const handlers = { trimClip: fail, getClips: fail } as unknown as Handlers<typeof media>
  const { trimClip, getClips } = work.listed(media, handlers)
  const requests = Promise.allSettled([trimClip('a', 0, 1), trimClip('b', 0, 1), getClips()])
  // Both trims are listed before their handlers fail, and share one entry as 'edits'. getClips is
  // no listed work and adds nothing.
  expect(work.list()).toEqual(['edits'])
  await requests
  expect(work.list()).toEqual([])
})
