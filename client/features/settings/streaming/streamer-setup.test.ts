/*
 * Runs the streamer setup against a fake bridge without mounting a component. `open` makes a new
 * store and scope on each call, with a `connect` that the test may replace. The tests then drive
 * the returned refs and methods directly.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import type { ObsStatus } from '../../../../shared/bridge/obs.ts'
import { useStreamingState } from '../../../domain/streaming/streaming-state.ts'
import { fakeBridge } from '../../../test/fakes.ts'
import { useStreamerSetup } from './use-streamer-setup.ts'

let scope: ReturnType<typeof effectScope> | undefined
afterEach(() => scope?.stop())

function open(connect = async (_explicit: object): Promise<Partial<ObsStatus>> => ({ state: 'connected' })) {
  const { bridge } = fakeBridge()
  Object.assign(bridge.obs ?? {}, { connect })
  setActivePinia(createPinia())
  // The setup registers watchers. Outside a component they need a scope, which stops them after
  // the test.
  scope = effectScope()
  const setup = scope.run(() => useStreamerSetup(ref(true)))
  if (!setup) throw new Error('the scope has ended')
  return setup
}

test('if Twitch turns out to be linked already, that step is skipped', async () => {
  const { step, steps } = open()
  expect(step.value).toBe('twitch')
  useStreamingState().twitch = { linked: true, markersScopeGranted: true }
  // The watcher on the steps runs before this wait ends. Without it, the step would still be
  // 'twitch'.
  await nextTick()
  expect([step.value, steps.value]).toEqual(['obs', ['obs', 'capture', 'done']])
})

test('a wrong password stays in its field, and without one the host uses the password that it knows', async () => {
  const connect = vi.fn<(explicit: object) => Promise<Partial<ObsStatus>>>()
  connect.mockResolvedValueOnce({ state: 'auth-failed' }).mockResolvedValue({ state: 'connected' })
  const setup = open(connect)
  setup.password.value = ' wrong '
  await setup.connect()
  expect([setup.problem.value, setup.password.value]).toEqual(['enterPassword', ' wrong '])
  setup.password.value = ''
  await setup.connect()
  expect(setup.problem.value).toBeUndefined()
  // Spaces are trimmed for the request but stay in the field. An empty field sends no `password`
  // key at all.
  expect(connect.mock.calls).toEqual([[{ password: 'wrong' }], [{}]])
})
