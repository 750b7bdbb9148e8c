/*
 * Checks the idempotency keys of a letter to creators and of a renewed membership. The fake
 * service notes the key of each request: equal keys mark a repetition, different ones a new order.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useManagementApi } from '../api/management-api.ts'
import { useBroadcast } from './use-broadcast.ts'

/**
 * `Headers` finds the key regardless of upper and lower case, and gives null if there is none.
 */
const keyOf = (request: RequestInit) => new Headers(request.headers).get('idempotency-key')

test("a mail that nobody got keeps its text, and isn't sent twice if only the answer was lost", async () => {
  const keys: (string | null)[] = []
  // One answer for each request, in this order: a failure, a letter that reached nobody, and one
  // that reached both recipients.
  const results: (number | object)[] = [
    504,
    { sent: 0, recipients: 2, skippedNoEmail: 0, failed: 2 },
    { sent: 2, recipients: 2, skippedNoEmail: 0, failed: 0 },
  ]
  fakeService({
    'POST /api/management/creators/broadcast': (request) => {
      keys.push(keyOf(request))
      return results.shift() ?? 500
    },
  })
  setActivePinia(createPinia())
  const letter = inSetup(useBroadcast)
  letter.subject.value = 'New perks'
  letter.markdown.value = 'Look'
  await flushPromises()

  await letter.send()
  await letter.send()
  // Neither attempt reached anyone, so the text stays, and with it the key.
  expect([letter.subject.value, letter.markdown.value, keys[0] === keys[1]]).toEqual(['New perks', 'Look', true])
  // A changed text gets a new key, or the service could take it for the letter before.
  letter.markdown.value = 'Look here'
  await flushPromises()
  await letter.send()
  // The unequal pair also proves that keys are sent at all, since two missing ones would both be
  // null.
  expect([letter.subject.value, letter.markdown.value, keys[1] === keys[2]]).toEqual(['', '', false])
})

test('a term is only renewed once, however often the button is pressed before the new one is shown', async () => {
  const keys: (string | null)[] = []
  fakeService({
    'POST /api/management/creators/memberships/7/renew': (request) => {
      keys.push(keyOf(request))
      return {}
    },
  })
  const { renewCreatorTerm } = useManagementApi()
  // The key depends on the term: both requests for term 1 share one, and term 2 gets another.
  for (const termNumber of [1, 1, 2]) await renewCreatorTerm({ membershipId: '7', termNumber })
  expect([keys[0] === keys[1], keys[1] === keys[2]]).toEqual([true, false])
})
