import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { fakeService } from '../../../test/fakes.ts'
import { usePlayerRanges } from './player-ranges.ts'

afterEach(() => vi.useRealTimers())

test('moving both sliders filters the list once, and not after the page has been left', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  const { calls } = fakeService({})
  const page = effectScope()
  const { total, remaining } = page.run(usePlayerRanges)!
  total.value = [4, 150]
  remaining.value = [0, 10]
  expect([total.value, remaining.value]).toEqual([
    [4, 150],
    [0, 10],
  ])
  await vi.advanceTimersByTimeAsync(300)
  const asked = ['GET /api/activities?page=0&size=12&sort=NEW&minTotalPlayers=4&maxRemainingPlayers=10']
  expect(calls.map(({ name }) => name)).toEqual(asked)

  total.value = [2, 150]
  page.stop()
  await vi.advanceTimersByTimeAsync(300)
  expect(calls).toHaveLength(asked.length)
})
