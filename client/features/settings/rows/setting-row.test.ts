/*
 * Checks on a fake bridge that a setting shows what the host answers, not what was clicked. The
 * first test covers answers that fail or differ from the wish, the second one a load that overlaps
 * a change. Settings are shared by name for as long as the module lives, so the two tests use
 * different names.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { h } from 'vue'
import { fakeBridge } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import SettingRow from './SettingRow.vue'
import { useSetting } from './use-setting.ts'

test('a row waits for its value, then shows what the host has stored, even if others fail', async () => {
  const { bridge } = fakeBridge()
  Object.assign(bridge.settings, {
    getLaunchOnStartup: () => Promise.reject(new Error('no answer')),
    getBackgroundRun: async () => false,
    setBackgroundRun: async () => false, // this machine has no tray
    getAutomaticUpdates: async () => true,
    setAutomaticUpdates: async (on: boolean) => on,
    getNowPlaying: async () => true,
    setNowPlaying: () => Promise.reject(new Error('disk full')),
  })
  // The expected states below are in this order.
  const names = ['launchOnStartup', 'backgroundRun', 'automaticUpdates', 'nowPlaying'] as const
  const rows = mount(() => names.map((setting) => h(SettingRow, { setting })), { global: { plugins: [testI18n()] } })
  const states = () =>
    rows.findAll('[role=switch]').map((each) => {
      if (each.attributes('disabled') !== undefined) return 'waits'
      return each.attributes('aria-checked') === 'true' ? 'on' : 'off'
    })

  expect(states()).toEqual(['waits', 'waits', 'waits', 'waits'])
  await flushPromises()
  expect(states()).toEqual(['waits', 'off', 'on', 'on'])

  // The second switch is answered with false, the third is stored, and the fourth keeps its old
  // value because storing it fails.
  for (const row of rows.findAll('[role=switch]')) await row.trigger('click')
  await flushPromises()
  expect(states()).toEqual(['waits', 'off', 'off', 'on'])
})

test('a row that appears while its setting is being stored shows the stored value', async () => {
  const { bridge } = fakeBridge()
  // Holds the resolver of the setter's promise, so that the test decides when the change is
  // stored.
  let store: ((stored: boolean) => void) | undefined
  Object.assign(bridge.settings, {
    getInGameBanner: async () => true,
    setInGameBanner: () => new Promise((resolve) => (store = resolve)),
  })
  const banner = useSetting('inGameBanner')
  await flushPromises()
  void banner.change(false)
  // This use must not ask the host while the change is pending. The old `true` would count as the
  // later answer, and the stored `false` would then be dropped as outdated.
  useSetting('inGameBanner')
  await flushPromises()
  store?.(false)
  await flushPromises()
  expect(banner.value).toBe(false)
})
