import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { useAuthenticationStore } from './auth-store.ts'
import { useBegun } from './begun.ts'

const DAY_MS = 24 * 60 * 60_000

beforeEach(() => {
  setActivePinia(createPinia())
  vi.useFakeTimers()
})
afterEach(() => void vi.useRealTimers())

/** A player opens the editor, which goes by `close`, or with the whole program. */
function open(userId: string) {
  useAuthenticationStore().setCurrentUser({ userId, displayName: userId })
  const scope = effectScope()
  const fields = reactive({ games: [{ name: '' }] })
  const begun = scope.run(() => useBegun('list', () => (fields.games[0]?.name ? fields : undefined)))
  return { fields, left: () => begun?.take(), close: () => scope.stop() }
}

async function writeAndLose() {
  open('ann').fields.games[0]!.name = 'Saltmere'
  await nextTick()
}

test('what was begun when the machine was shut down is there again, once, and for its player alone', async () => {
  await writeAndLose()
  expect(open('bo').left()).toBeUndefined()
  const again = open('ann')
  expect([again.left(), again.left()]).toEqual([{ games: [{ name: 'Saltmere' }] }, undefined])
  again.close()
  expect(open('ann').left()).toBeUndefined()
})

test('what an editor could not take, as it failed to load, still waits', async () => {
  await writeAndLose()
  open('ann').close()
  expect(open('ann').left()).toBeDefined()
})

test('a day later the player begins anew', async () => {
  await writeAndLose()
  vi.advanceTimersByTime(DAY_MS)
  expect(open('ann').left()).toBeUndefined()
})
