/*
 * Runs the settings sheet and the composables behind its sections against a fake bridge, a fake
 * service and a new Pinia. `settingsSheetOpen` is shared by the whole module and isn't part of
 * Pinia, so it is reset after each test. Only the last test mounts a component, the others call
 * composables through `inSetup`. `flushPromises` waits for the answers of the fakes, while
 * `nextTick` is enough where only watchers have to run.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { createMemoryHistory, createRouter } from 'vue-router'
import { requestSettingsSheet, settingsSheetOpen, takeSettingsRequest } from '../../core/navigation/settings-sheet.ts'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { fakeBridge, fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import { useCloudSettings } from './cloud/use-cloud-settings.ts'
import SettingsSheetHost from './SettingsSheetHost.vue'
import { useKeepRecordings } from './streaming/keep-recordings.ts'
import { useSettingsSheet } from './use-settings-sheet.ts'

/**
 * All choices off, as a base from which single ones are turned on.
 */
const NOTHING = {
  autoImport: false,
  autoDeleteLocal: false,
  screenshotAutoImport: false,
  screenshotAutoDeleteLocal: false,
}

/**
 * Writes the session straight into the store, without a request. Calling it again switches to
 * another account.
 */
function signIn(userId: string) {
  const session = useAuthenticationStore()
  session.token = userId
  session.currentUser = { userId, displayName: userId }
}

// The new Pinia has to be active before a store is used, or the session of the previous test would
// still be there.
beforeEach(() => {
  setActivePinia(createPinia())
  fakeService({})
})
afterEach(() => {
  settingsSheetOpen.value = false
})

test('cloud settings belong to the account, even if another player signs in while they are open', async () => {
  // The choices are kept by user id, so a change written to the wrong account shows up in the
  // final comparison.
  const stored: Record<string, object> = { ada: { ...NOTHING, autoDeleteLocal: true }, bo: NOTHING }
  const { bridge } = fakeBridge()
  Object.assign(bridge.settings, {
    getClipCloudChoices: async (user: string) => stored[user],
    setClipCloudChoices: async (user: string, choices: object) => (stored[user] = choices),
  })
  signIn('ada')
  settingsSheetOpen.value = true
  const cloud = inSetup(() => {
    useSettingsSheet(ref(null))
    return useCloudSettings()
  })
  await flushPromises()
  expect(cloud.autoDeleteLocal.value).toBe(true)

  // The composables are still alive here, so they have to notice the new account and load its
  // choices.
  signIn('bo')
  await flushPromises()
  expect(cloud.autoDeleteLocal.value).toBe(false)
  await cloud.autoImport.change(true)
  expect(stored).toEqual({ ada: { ...NOTHING, autoDeleteLocal: true }, bo: { ...NOTHING, autoImport: true } })
})

test('the switch for clips from friends moves at once, and back if the service refuses', async () => {
  fakeService({ 'PATCH /api/users/ada': 500 })
  signIn('ada')
  const { autoDownload } = inSetup(useCloudSettings)
  // Not awaited yet, so the next line sees the value before the service has answered.
  const change = autoDownload.change(true)
  expect(autoDownload.value).toBe(true)
  await change
  expect(autoDownload.value).toBe(false)
})

test('the settings open at the requested section if it exists, and stay there', async () => {
  fakeBridge()
  signIn('ada')
  const { section, show } = inSetup(() => useSettingsSheet(ref(null)))
  // The tick lets watchers handle the request before the section is read.
  const opened = async (...request: Parameters<typeof requestSettingsSheet>) => {
    requestSettingsSheet(...request)
    await nextTick()
    return section.value?.id
  }
  // This player has no `creator` section, so the first one opens instead.
  expect(await opened('creator')).toBe('account')
  expect(await opened('privacy')).toBe('privacy')
  show('overlay')
  settingsSheetOpen.value = false
  settingsSheetOpen.value = true
  expect(section.value?.id).toBe('overlay')
})

test('a player who records streams finds the switch for it even when signed out', async () => {
  // The fake returns this same object each time, so changing it below changes what the host
  // reports.
  const stored = { captureEnabled: true }
  fakeBridge({ vod: {}, obs: { getSettings: async () => stored } })
  settingsSheetOpen.value = true
  const { desktop } = inSetup(() => useSettingsSheet(ref(null)))
  const isListed = () => desktop.value.some(({ id }) => id === 'streaming')
  await flushPromises()
  expect(isListed()).toBe(true)
  stored.captureEnabled = false
  settingsSheetOpen.value = false
  // Without this tick the ref would be true again before a queued watcher runs, and it would see
  // no change.
  await nextTick()
  settingsSheetOpen.value = true
  await flushPromises()
  expect(isListed()).toBe(false)
})

test('old recordings are only deleted after the player has agreed', async () => {
  const written: object[] = []
  fakeBridge({
    obs: {},
    vod: {
      // Only a limit of 30 would expire anything, namely 3 recordings. So 90 is stored right away,
      // and 30 has to be confirmed.
      expiredUsage: async (keep: number) => ({ vodCount: keep === 30 ? 3 : 0, bytes: 4e10, folders: [] }),
      // The comma expression records the patch and then returns it as the answer.
      setSettings: async (patch: object) => (written.push(patch), patch),
      storageUsage: async () => ({ vodCount: 3, bytes: 4e10, folders: [] }),
    },
  })
  const { setting, isAsking, confirm } = inSetup(useKeepRecordings)
  await setting.change(90)
  await setting.change(30)
  // The 30 is held back: `written` contains only the 90 until `confirm` is called.
  expect([isAsking.value, written]).toEqual([true, [{ keepLocalVods: 90 }]])
  await confirm()
  expect([isAsking.value, written]).toEqual([false, [{ keepLocalVods: 90 }, { keepLocalVods: 30 }]])
})

test('the notice about a wrong setting in OBS opens the settings for streams', () => {
  const { tell } = fakeBridge()
  const router = createRouter({ history: createMemoryHistory(), routes: [] })
  // The sheet itself is a stub, so the request is still there to be taken below.
  const host = mount(SettingsSheetHost, { global: { plugins: [router], stubs: { SettingsSheet: true } } })
  tell('onHealthWarningClicked', 'disk-low')
  expect([settingsSheetOpen.value, takeSettingsRequest()?.section]).toEqual([true, 'streaming'])
  host.unmount()
})
