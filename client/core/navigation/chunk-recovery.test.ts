/*
 * Feeds loading errors to the recovery and counts the page loads and toasts that follow. The
 * number of reloads is kept in `sessionStorage` and outlives a single call, so the order of the
 * calls matters.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { toastBus, type ToastMessage } from '../toast/toast-bus.ts'
import { forgetRecovery, offerReload, recoverFromMissingChunk } from './chunk-recovery.ts'

const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/feed', component: {} }] })
const missing = new TypeError('Failed to fetch dynamically imported module: /assets/FeedPage-1.js')

// An empty Response has status 200, so `canReload` finds the server within reach.
beforeEach(() => void vi.stubGlobal('fetch', async () => new Response()))
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const fail = (error: Error) => recoverFromMissingChunk(error, { fullPath: '/feed?a=1' }, router)

test('a page that a new deployment took away is loaded anew twice, then left alone', async () => {
  const assign = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  // One after the other, because the count is read and written only after the fetch. Count 0 loads
  // the wanted page, 1 the start page, and 2 only logs; the last error doesn't match the pattern
  // and never gets to the count.
  for (const error of [missing, missing, missing, new Error('a fault of the page')]) await fail(error)
  expect(assign.mock.calls.flat()).toEqual(['/feed?a=1', '/'])
  forgetRecovery()
  await fail(missing)
  expect(assign).toHaveBeenCalledTimes(3)
})

test('without a connection, the player stays on the page that they have', async () => {
  const assign = vi.spyOn(window.location, 'assign').mockImplementation(() => {})
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  const shown = vi.fn<(message: ToastMessage) => void>()
  const { off } = toastBus.add.on(shown)
  await fail(missing)
  off()
  expect([assign.mock.calls.length, shown.mock.calls.length]).toEqual([0, 1])
})

test('a dialog that a new deployment took away offers to reload, once at a time', () => {
  // Follows what is on the screen: the second offer removes the first before it adds its own, so
  // one remains.
  const shown = new Set<ToastMessage>()
  toastBus.add.on((message) => void shown.add(message))
  toastBus.remove.on((message) => void shown.delete(message))
  for (const error of [missing, missing, new Error('a fault of the dialog')]) offerReload(error)
  expect(shown.size).toBe(1)
})
