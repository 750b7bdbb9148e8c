/*
 * Plays a page that keeps failing to load against a fake window, by calling the listeners that the
 * main window registers. It checks the growing waits, the limit on retries and that the window is
 * shown once at the end.
 */
import { expect, test, vi } from 'vitest'
import type { AppWindow, WindowEvents } from '../../runtime/runtime.ts'
import { createMainWindow } from './main-window.ts'

type Listener = (detail: never) => void

test('a page that does not load is tried three times, then shown as it is', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => undefined)
  const listeners = new Map<string, Listener>()
  const load = vi.fn<() => Promise<void>>()
  const show = vi.fn<() => Promise<void>>()
  const on = (event: string, listener: Listener) => listeners.set(event, listener)
  const waits: number[] = []
  createMainWindow({
    windows: { open: () => ({ on, load, show, isClosed: false }) as unknown as AppWindow },
    isQuitting: () => false,
    // Runs the retry at once, so the waits are recorded without passing.
    schedule: (task, afterMs) => {
      waits.push(afterMs)
      task()
    },
  }).open({ show: true })

  const fail = (code: number) => {
    const detail: WindowEvents['load-failed'] = { code, description: 'refused', address: 'http://kestova.localhost/' }
    listeners.get('load-failed')?.(detail as never)
    // If this 'loaded' counted as success, the retries would start again from 0 and each wait
    // would be 400.
    if (code !== -3) listeners.get('loaded')?.(undefined as never) // the browser's own page about it
  }
  fail(-3) // given up for another page: no failure
  // Failures one to three schedule a load, the fourth shows the window, and the fifth does nothing
  // more.
  for (let attempt = 0; attempt < 5; attempt += 1) fail(-102)
  expect(waits).toEqual([400, 800, 1200])
  expect(load).toHaveBeenCalledTimes(3)
  expect(show).toHaveBeenCalledOnce()
  vi.restoreAllMocks()
})
