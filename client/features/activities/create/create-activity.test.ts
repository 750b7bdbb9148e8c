/*
 * Runs the whole dialog against a faked service to show that a host who loses two answers, crashes
 * and sends again uses a single idempotency key throughout. The draft is stored first, each run
 * presses through all steps, and the key of each request is recorded. The second run continues
 * from what the first one left in local storage.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { writeDraft } from '../../../core/session/kept-drafts.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import CreateActivityDialog from './CreateActivityDialog.vue'

const host = { userId: 'host', displayName: 'Ann' }
const made = { id: 'raid', host, desiredMemberCount: 5, joinedCount: 1, members: [], questions: [] }
const left = {
  fields: { title: 'Raid', instructionType: 'OTHER', instructionValue: 'Ring the bell' },
  game: { externalGameId: 'game-1', name: 'Saltmere' },
}

/**
 * Tries again until a button with exactly this text exists, because the next step is drawn some
 * time after the last press. The click comes after the expectation, so it happens once.
 */
const press = (text: string) =>
  vi.waitFor(() => {
    const button = [...document.querySelectorAll('button')].find((each) => each.textContent?.trim() === text)
    expect(button).toBeDefined()
    button?.click()
  })

async function sendDraft() {
  // Each run gets new stores, as after loading the page again.
  setActivePinia(createPinia())
  useAuthenticationStore().setCurrentUser(host)
  const router = createRouter({ history: createMemoryHistory(), routes: [{ path: '/', component: {} }] })
  const dialog = mount(CreateActivityDialog, {
    attachTo: document.body,
    props: { visible: true },
    global: { plugins: [testI18n(), router] },
  })
  for (const step of ['Next: details', 'Next: access & rules', 'Create activity']) await press(step)
  return dialog
}

test('an activity whose answers were lost is made once, even if it is sent again after a crash', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const keys: (string | null)[] = []
  fakeService({
    'POST /api/activities'({ headers }) {
      keys.push(new Headers(headers).get('idempotency-key'))
      // The first two requests are answered with 504 and the third with the activity. A single
      // press causes both failures, as a lost answer is retried once.
      return keys.length > 2 ? made : 504
    },
  })
  writeDraft({ userId: host.userId, thing: 'activity', id: 'left' }, left)
  const crashed = await sendDraft()
  await vi.waitFor(() => expect(keys).toHaveLength(2))
  // Unmounting could tidy up the storage, which a crash wouldn't do, so the entries are copied
  // before and put back afterwards.
  const kept = { ...localStorage }
  crashed.unmount()
  Object.assign(localStorage, kept)

  const dialog = await sendDraft()
  await vi.waitFor(() => expect(dialog.emitted('created')).toHaveLength(1))
  expect([keys.length, new Set(keys).size]).toEqual([3, 1])
})
