/*
 * Drives the updater through a hand-made bridge whose first answer and events the test releases
 * itself, so that it controls their order.
 */
import { expect, test, vi } from 'vitest'
import { fakeBridge } from '../../test/fakes.ts'

const ignore = (_state: object) => {}

test('the first answer is older than an event, and a failed installation can be tried again', async () => {
  let [answer, tell] = [ignore, ignore]
  const install = vi.fn<() => Promise<boolean>>().mockResolvedValueOnce(false).mockResolvedValue(true)
  const updater = {
    getState: () => new Promise((resolve) => (answer = resolve)),
    onState: (listener: typeof tell) => (tell = listener),
    install,
  }
  fakeBridge({ updater })
  // The state and the isFollowing flag live in the module; a fresh import makes it follow this
  // bridge from the beginning.
  vi.resetModules()
  const { useDesktopUpdater } = await import('./desktop-updater.ts')
  const update = useDesktopUpdater()

  tell({ status: 'downloaded', version: '4.0.0', current: '3.4.0' })
  // The late idle answer must not replace the downloaded event; awaiting a resolved promise then
  // lets its handler run.
  answer({ status: 'idle', current: '3.4.0' })
  await Promise.resolve()
  expect([update.pending.value, update.version.value]).toEqual([true, '4.0.0'])

  await update.install()
  expect(update.installing.value).toBe(false)
  await update.install()
  expect(update.installing.value).toBe(true)
  // The status stays downloaded, so the update is still pending, but the message marks a failure
  // and takes back the install request.
  tell({ status: 'downloaded', version: '4.0.0', current: '3.4.0', message: 'no space left' })
  expect([update.installing.value, update.failed.value, update.pending.value]).toEqual([false, true, true])
})
