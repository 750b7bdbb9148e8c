/*
 * Opens two drafts in a fresh store and lets one save fail, to check that the other is still saved
 * and that the failed change stays counted until its account leaves the profile.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { useAccountDrafts } from './account-drafts.ts'

beforeEach(() => setActivePinia(createPinia()))

test("an account that can't be saved keeps its changes, until it is unlinked elsewhere", async () => {
  const drafts = useAccountDrafts()
  const saved: string[] = []
  drafts.open('xbox', { isShown: false }, () => Promise.reject(new Error('gone')))
  drafts.open('roblox', { isShown: false }, async () => void saved.push('roblox'))
  for (const key of ['xbox', 'roblox'] as const) Object.assign(drafts.draftOf(key) ?? {}, { isShown: true })
  await expect(drafts.save()).rejects.toThrow('gone')
  expect([saved, drafts.changeCount()]).toEqual([['roblox'], 1])
  // `robloxProfile` is there and `xboxProfile` isn't, so just the xbox draft goes.
  drafts.settleDisconnected({ userId: 'ada', displayName: 'Ada', robloxProfile: {} })
  expect([drafts.changeCount(), drafts.has('roblox')]).toEqual([0, true])
})
