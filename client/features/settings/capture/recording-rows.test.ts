/*
 * Mounts the recording rows on the fake bridge and checks when they say that no microphone was
 * found.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import RecordingRows from './RecordingRows.vue'

// The list of microphones is empty in both cases. Only the encoders differ, so without any encoder
// the rows must not say that a microphone is missing.
test.each([
  ['a recorder without microphones', [{ type: 'x264', name: 'x264' }], true],
  ['no recorder yet', [], false],
])('with %s, the settings only claim what is known about microphones', async (_case, encoders, isMissing) => {
  const { bridge } = fakeBridge()
  Object.assign(bridge.settings, { listVideoEncoders: async () => encoders, listMicrophones: async () => [] })
  const rows = mount(RecordingRows, { props: { inactive: false }, global: { plugins: [testI18n()] } })
  await flushPromises()
  expect(rows.text().includes('No microphone found')).toBe(isMissing)
})
