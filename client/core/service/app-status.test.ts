/*
 * Brings a version floor to the status store in its two ways, by a check against the faked service
 * and by `applyFloorChange` itself, and reads the outcome from `showVersionOverlay`.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { ownVersion } from '../../../shared/version.ts'
import { fakeService } from '../../test/fakes.ts'
import { useUnsaved } from '../navigation/draft-guard.ts'
import { useAppStatusStore } from './app-status.ts'

afterEach(() => void vi.useRealTimers())

test('whoever is writing when their version runs out can still save it', async () => {
  vi.useFakeTimers()
  setActivePinia(createPinia())
  fakeService({ 'GET /api/config/FRONTEND_VERSION': { key: 'FRONTEND_VERSION', value: '99.0.0' } })
  const editor = effectScope()
  // Stands for an open editor with unsaved work, until its scope is stopped.
  editor.run(() => useUnsaved(() => true))
  const status = useAppStatusStore()
  await status.checkAppStatus()
  expect(status.showVersionOverlay).toBe(false)
  editor.stop()
  // The postponed check is due after 60 seconds, and with the editor gone nothing holds the
  // overlay back.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(status.showVersionOverlay).toBe(true)
})

test('only who is older than the service asks for is locked out, and no longer than it asks for that', () => {
  setActivePinia(createPinia())
  const status = useAppStatusStore()
  const isLockedOutBy = (value: string) => {
    status.applyFloorChange({ value })
    return status.showVersionOverlay
  }
  // An added `.1` makes the floor newer than the client, and the old floor lifts the lock again.
  expect([ownVersion, `${ownVersion}.1`, ownVersion].map(isLockedOutBy)).toEqual([false, true, false])
})
