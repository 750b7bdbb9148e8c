/*
 * Follows one draft of a new profile through a real browser's storage: it is filled in, reopened,
 * left to expire, written again and finally forgotten. The steps build on each other, so their
 * order matters.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { newestDraft } from '../../core/session/kept-drafts.ts'
import { fakeService } from '../../test/fakes.ts'
import { inSetup } from '../../test/in-setup.ts'
import { createNewProfile } from './new-profile.ts'

beforeEach(() => {
  setActivePinia(createPinia())
  fakeService({})
})
afterEach(() => localStorage.clear())

const isKept = () => newestDraft({ userId: 'marrow', thing: 'new-profile' }) !== undefined

/**
 * The account must be set first, because `createNewProfile` looks up the stored draft for its id
 * once, while it is being set up.
 */
function open(accountId: string) {
  useAuthenticationStore().authenticatedAccount = { accountId, pictureLink: '', authBio: '', email: '' }
  return inSetup(() => createNewProfile('create'))
}

test('an unfinished profile is kept for a day, for its account alone, until it is created', async () => {
  const first = open('marrow')
  first.fields.displayName = 'Marrow'
  first.step = 2
  first.setPicture(new Blob(['face'], { type: 'image/png' }), 'gesicht ä.png')
  await vi.waitFor(async () => expect(await (await caches.open('kestova.new-profile')).keys()).toHaveLength(1))

  const back = open('marrow')
  expect(back).toMatchObject({ fields: { displayName: 'Marrow' }, step: 2 })
  await vi.waitFor(() => expect(back.picture?.name).toBe('gesicht ä.png'))
  expect([await back.picture?.image.text(), back.picture?.image.type]).toEqual(['face', 'image/png'])

  // 25 hours later the draft is past its day, so a newly opened profile starts empty.
  vi.setSystemTime(Date.now() + 25 * 3_600_000)
  expect([open('marrow').fields.displayName, isKept()]).toEqual(['', false])
  vi.useRealTimers()

  // `back` is still watching its fields, so one more change stores the draft again, which the
  // checks below need.
  back.fields.bio += 'More'
  await vi.waitFor(() => expect(isKept()).toBe(true))
  open('sefa').forget()
  expect(isKept(), 'by somebody else').toBe(true)
  back.forget()
  expect(isKept()).toBe(false)
})
