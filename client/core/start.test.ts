/*
 * Runs five boots through `loadBoots` and then `runBoots`, two of them sound and three faulty in
 * different ways.
 */
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createApp } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { loadBoots, runBoots } from './start.ts'

test('a boot that cannot be loaded or fails keeps no other from running, in order', async () => {
  const ran: string[] = []
  // The first boot takes longer than the last, so "quick" would come first if the boots didn't
  // wait for each other.
  const boot = (name: string, delayMs: number) => async () => {
    await new Promise((done) => setTimeout(done, delayMs))
    ran.push(name)
  }
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {})
  const loaded = await loadBoots({
    slow: async () => ({ default: boot('slow', 10) }),
    gone: () => Promise.reject(new Error('404')),
    nothing: async () => ({ default: 'not a function' }),
    broken: async () => ({ default: () => Promise.reject(new Error('broken')) }),
    quick: async () => ({ default: boot('quick', 0) }),
  })
  const router = createRouter({ history: createMemoryHistory(), routes: [] })
  await runBoots(loaded, { app: createApp({}), store: createPinia(), router })
  expect(ran).toEqual(['slow', 'quick'])
  // One error is for "gone" while loading, one for "broken" while running; "nothing" is dropped
  // without a word.
  expect(errors).toHaveBeenCalledTimes(2)
  errors.mockRestore()
})
