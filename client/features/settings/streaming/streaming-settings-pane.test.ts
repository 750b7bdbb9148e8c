/*
 * Mounts the settings pane with OBS reported as disconnected, and checks that the advice follows
 * the last error: without one it offers to reconnect, with 'unreachable' it says to open OBS.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import StreamingSettingsPane from './StreamingSettingsPane.vue'

test.each([
  ['the player has disconnected', undefined, 'Disconnected. Reconnect'],
  ['is closed', 'unreachable', 'Open OBS'],
])('what to do when OBS %s', async (_, lastError, advice) => {
  const { bridge } = fakeBridge()
  Object.assign(bridge.obs ?? {}, { status: async () => ({ state: 'disconnected', lastError }) })
  const shown = mount(StreamingSettingsPane, {
    props: { twitchLoading: false },
    global: { plugins: [createPinia(), testI18n()] },
  })
  // The status comes from a promise, so the advice isn't there right after mounting.
  await flushPromises()
  expect(shown.text()).toContain(advice)
})
