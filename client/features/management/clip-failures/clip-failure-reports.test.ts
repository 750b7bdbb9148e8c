/*
 * Mounts the list of reports against a fake service whose route for a single report answers 503 at
 * first, and opens the same report twice. The second click has to send a new request: if the
 * failed read were kept, the note would never appear.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ManagementClipFailureReports from './ManagementClipFailureReports.vue'

const BASE = '/api/management/diagnostics/clip-failures'
const head = { reportId: '7', status: 'NEW', createdAt: '2026-12-31T20:00:00Z', note: 'Gone.' }

test('a report that could not be loaded is loaded again when it is reopened', async () => {
  const { answers } = fakeService({
    [`GET ${BASE}?status=NEW&page=0&size=10`]: {
      items: [{ ...head, primaryReason: 'no-file', eventCount: 1 }],
      total: 1,
    },
    [`GET ${BASE}/reasons`]: ['no-file'],
    [`GET ${BASE}/7`]: 503,
  })
  const section = mount(ManagementClipFailureReports, { global: { plugins: [testI18n(), createPinia()] } })
  await flushPromises()
  const open = async () => {
    await section.get('li button').trigger('click')
    await flushPromises()
    // Searches the whole document, since the wrapper only finds what is rendered inside the
    // section. Without a dialog the text is empty.
    return document.querySelector('[role=dialog]')?.textContent ?? ''
  }
  await open()
  // From here on, the same route answers with the report.
  answers[`GET ${BASE}/7`] = { ...head, events: [] }
  expect(await open()).toContain('Gone.')
})
