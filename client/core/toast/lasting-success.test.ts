import { flushPromises } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { showKeptSuccess, showSuccessAcross } from './lasting-success.ts'
import { toastBus } from './toast-bus.ts'

test.each([
  ['again at the next start, if the page was left', () => new Promise(() => {}), ['Gone', 'Gone']],
  ['only once, if the page has stayed', async () => {}, ['Gone']],
])('a success is told %s', async (_, act, expected) => {
  const told: unknown[] = []
  const { off } = toastBus.add.on(({ detail }) => void told.push(detail))
  void showSuccessAcross('Gone', act)
  await flushPromises()
  showKeptSuccess()
  showKeptSuccess()
  expect(told).toEqual(expected)
  off()
})
