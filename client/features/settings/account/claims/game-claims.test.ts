/*
 * Sends a claim whose request ends with a 504 and checks that the form is emptied only if the
 * claim turns up in the player's list.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../../../test/fakes.ts'
import { inSetup } from '../../../../test/in-setup.ts'
import { useGameClaims } from './use-game-claims.ts'

const claimOn = (name: string) => ({ claimId: name, game: { name }, status: 'PENDING', createdAt: '2026-05-02' })

test.each([
  ['a claim that arrived though its answer was lost is sent', [claimOn('Nova')], ''],
  ['one that never arrived can be sent again', [], 'https://nova.test'],
])('%s', async (_, arrived, proofUrl) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  setActivePinia(createPinia())
  const { answers } = fakeService({ 'GET /api/game-claims/mine': [claimOn('Saltmere')] })
  const form = inSetup(useGameClaims)
  await flushPromises()
  // A function, so that the list changes only once the claim is posted. The form has loaded the
  // list with Saltmere alone by then and can tell a new claim from an old one.
  answers['POST /api/game-claims'] = () => {
    answers['GET /api/game-claims/mine'] = [...arrived, claimOn('Saltmere')]
    return 504
  }
  form.game = { externalGameId: 'nova', name: 'Nova' }
  form.fields.proofUrl = 'https://nova.test'
  await form.submit()
  await flushPromises()
  // An arrived claim makes two in the list and clears the form; otherwise there is still one, and
  // the typed address stays.
  expect([form.fields.proofUrl, form.claims.data?.length]).toEqual([proofUrl, arrived.length + 1])
})
