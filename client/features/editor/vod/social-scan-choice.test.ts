/*
 * Mounts the dialog that offers a search in the cloud or on this PC, with a faked service and
 * bridge. The tests check which choices are open, what their hints say and what a click emits.
 * Elements are looked up in the whole document, so each test has to remove its dialog.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeBridge, fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import SocialScanChoiceDialog from './SocialScanChoiceDialog.vue'

const QUOTE = 'GET /api/social-scans/quote?durationSeconds='
/**
 * `open` replaces this with the unmounting of its own dialog. Until then it does nothing, so the
 * cleanup also works for a test that fails before mounting.
 */
let close = () => {}
afterEach(() => close())

async function open(durationSeconds: number) {
  const dialog = mount(SocialScanChoiceDialog, {
    props: { visible: true, durationSeconds },
    attachTo: document.body,
    global: { plugins: [testI18n(), createPinia()] },
  })
  close = () => dialog.unmount()
  // Lets the requests made on mounting settle, so that the hints show their results.
  await flushPromises()
  return dialog
}
const option = (mode: string) => document.querySelector<HTMLButtonElement>(`[data-testid="social-choice-${mode}"]`)
const hint = () => document.querySelector('[data-testid="social-choice-cloud-hint"]')?.textContent?.trim()

// The length is asked for in whole seconds, rounded up: 0.3 becomes 1 and 61.2 becomes 62. A 503
// has to read the same as a service that answers no.
test.each([
  ['offers', 0.3, 1, { available: true }, 'No download. Audio is deleted after.'],
  ['does not offer', 61.2, 62, { available: false }, 'Not available right now.'],
  ['is too busy', 5, 5, 503, 'Not available right now.'],
])('the service %s to search %d seconds', async (_, length, seconds, answer, text) => {
  fakeService({ [QUOTE + seconds]: answer })
  const dialog = await open(length)
  expect([hint(), option('cloud')?.disabled]).toEqual([text, !text.startsWith('No download')])
  option('local')?.click()
  // One click on the local choice emits the mode and also asks to close the dialog.
  expect([dialog.emitted('choose'), dialog.emitted('update:visible')]).toEqual([[['local']], [[false]]])
})

test.each([
  [null, true, 'Not available right now.'],
  [16_093_355, false, 'Free. One 16 MB download.'],
])('searching on this PC shows the size of its download: %s bytes', async (bytes, isClosed, text) => {
  // The cloud is available in both rows, so only the size of the download decides whether the
  // local choice is open. Without a size it is closed.
  fakeService({ [`${QUOTE}5`]: { available: true } })
  fakeBridge({ vod: { localScanBytes: async () => bytes } })
  await open(5)
  expect([option('local')?.disabled, option('cloud')?.disabled]).toEqual([isClosed, false])
  expect(option('local')?.textContent).toContain(text)
})

test('an answer for another recording is ignored', async () => {
  // Keeps each request open until the test answers it, which lets the answers arrive in the wrong
  // order.
  fakeService({})
  const asked: ((answer: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => asked.push(resolve)))
  const dialog = await open(10)
  await dialog.setProps({ durationSeconds: 20 })
  await flushPromises()
  expect(hint()).toBe('Checking…')
  asked[1]?.(Response.json({ available: false }))
  await flushPromises()
  // The late answer for 10 seconds says yes. If it were accepted, it would replace the no that
  // belongs to the 20 seconds now shown.
  asked[0]?.(Response.json({ available: true }))
  await flushPromises()
  expect(hint()).toBe('Not available right now.')
})
