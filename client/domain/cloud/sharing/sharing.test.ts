/*
 * Mounts the share panel for a signed-in player over a fake service, and clicks through picking,
 * saving and sharing. The tests read the panel's state from the attributes of its checkboxes and
 * buttons, by index, so index 3 is friend u3.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import PreviewSharePanel from './PreviewSharePanel.vue'

/**
 * One friend who holds c1 already and eleven others, which is one more than MAX_SHARE_RECIPIENTS
 * lets the player pick.
 */
const friends = Array.from({ length: 12 }, (_, index) => ({ userId: `u${index}`, displayName: `Friend ${index}` }))
const SHARE = 'POST /api/cloud-clips/c1/share'

async function open(props: InstanceType<typeof PreviewSharePanel>['$props']) {
  const service = fakeService({
    'GET /api/connections?page=0&size=50&sort=MOST_SHARED_WITH': { content: friends },
    'GET /api/cloud-clips/c1/recipients': { recipientIds: ['u0'] },
    'GET /api/cloud-clips/c2/recipients': { recipientIds: ['u1'] },
    [SHARE]: { delivered: ['u1'], ineligible: [], alreadyHeld: [] },
  })
  const pinia = createPinia()
  useAuthenticationStore(pinia).token = 'token'
  const panel = mount(PreviewSharePanel, { props, global: { plugins: [testI18n(), pinia] } })
  await flushPromises()
  const chips = () => panel.findAll('[role=checkbox]')
  const button = (text: string) => panel.findAll('button').find((each) => each.text().startsWith(text))
  return {
    panel,
    service,
    button,
    pick: (index: number) => chips()[index]?.trigger('click'),
    ticked: () => chips().flatMap((chip, index) => (chip.attributes('aria-checked') === 'true' ? [index] : [])),
    disabled: () => chips().flatMap((chip, index) => (chip.attributes('disabled') === undefined ? [] : [index])),
  }
}

test('ten friends at most, none who has the clip, and another clip begins anew', async () => {
  const { panel, pick, ticked, disabled } = await open({ cloudClipId: 'c1' })
  // u0 holds c1, so that box is ticked and locked before anything is picked.
  expect([ticked(), disabled()]).toEqual([[0], [0]])
  // Clicks u1 to u11 in turn. The first ten fill the selection, so u11 can't be added: ten picks
  // and the holder u0 make 11 ticks, and boxes 0 and 11 are locked.
  for (const { userId } of friends.slice(1)) await pick(Number(userId.slice(1)))
  expect([ticked().length, disabled()]).toEqual([11, [0, 11]])
  await panel.setProps({ cloudClipId: 'c2' })
  await flushPromises()
  // Only u1, the holder of c2, is ticked now: the picks made for c1 are gone.
  expect(ticked()).toEqual([1])
})

test('a clip goes into the cloud once for its link and its friends; a failed share keeps the picks', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const saved: ((id: string) => void)[] = []
  // Stays open until the test resolves it, so that the second click comes while the first save
  // still runs.
  const ensureCloud = () => new Promise<string>((resolve) => saved.push(resolve))
  const { panel, service, button, pick, ticked } = await open({ ensureCloud })
  service.answers[SHARE] = 500
  await pick(1)
  await button('Save & share')?.trigger('click')
  await button('Save to cloud')?.trigger('click')
  expect(saved).toHaveLength(1)
  saved[0]?.('c1')
  await panel.setProps({ cloudClipId: 'c1' }) // as its page learns of it
  await flushPromises()
  // The 500 was asked for once and not repeated. Box 0 is the holder, and box 1 is the pick that
  // was kept.
  expect([service.count(SHARE), panel.emitted('shared'), ticked()]).toEqual([1, undefined, [0, 1]])

  service.answers[SHARE] = { delivered: ['u1'], ineligible: [], alreadyHeld: [] }
  await button('Share with 1')?.trigger('click')
  await flushPromises()
  // Box 1 stays ticked though the picks were emptied, as u1 now counts as a holder. With no pick
  // left, the button is disabled.
  expect([panel.emitted('shared')?.length, ticked(), button('Share')?.attributes('disabled')]).toEqual([1, [0, 1], ''])
})

test('a screenshot is not called a clip', async () => {
  const { panel } = await open({ isScreenshot: true })
  expect([panel.get('h3').text(), panel.text()]).toEqual(['Share screenshot', expect.not.stringContaining('clip')])
})
