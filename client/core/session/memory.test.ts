/*
 * Tries `createMemory` first without `keeps`, where entries live only in the page, then with it,
 * where the text also goes to storage under the player's id. Calling `open` again gives an empty
 * memory that can know only what was stored.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { useAuthenticationStore } from './auth-store.ts'
import { createMemory } from './memory.ts'
import { forgetUser } from './teardown.ts'

test('of very many things the latest are remembered, and every draft, until the player signs out', () => {
  const notes = createMemory('notes', {
    start: () => ({ text: '', isSeen: false }),
    mustStay: ({ text }) => text !== '',
  })
  const draft = notes('draft')
  draft.text = 'Half a thou'
  notes('seen').isSeen = true
  // With 1000 kept, the 2002 entries lose `seen` and 0 to 1000. The draft stays although it is
  // older, because its text was set before the limit was reached.
  for (let number = 0; number < 2000; number += 1) notes(`${number}`).isSeen = true
  expect([notes('draft'), notes('seen').isSeen, notes('1999').isSeen]).toEqual([draft, false, true])

  // Objects that are still held are reset in place, so `draft` itself loses its text.
  forgetUser()
  expect([draft.text, notes('draft').text, notes('1999').isSeen]).toEqual(['', '', false])
})

/** The program begins anew with each. */
const open = () =>
  createMemory('words', {
    start: () => ({ text: '', isSeen: false }),
    keeps: ({ text }) => (text ? { text } : undefined),
  })

test('words that wait for their player are there again after the session or the program has ended', () => {
  setActivePinia(createPinia())
  const session = useAuthenticationStore()
  const enter = (userId: string) => session.setCurrentUser({ userId, displayName: userId })

  enter('ann')
  const notes = open()
  Object.assign(notes('one'), { text: 'Half a thou', isSeen: true })
  notes('two').text = 'Sent'
  // Empty text makes `keeps` return undefined, which removes the stored entry at once.
  notes('two').text = ''
  expect([open()('one'), open()('two').text]).toEqual([{ text: 'Half a thou', isSeen: false }, ''])

  session.clearStore()
  // Nobody is signed in, so this is a new entry under an empty player id, and nothing is read from
  // storage for it.
  expect(notes('one').text).toBe('')
  enter('bo')
  expect(notes('one').text).toBe('')
  enter('ann')
  expect(notes('one').text).toBe('Half a thou')
})

test('words that another tab writes appear here, and go when they are sent there', () => {
  setActivePinia(createPinia())
  useAuthenticationStore().setCurrentUser({ userId: 'cy', displayName: 'cy' })
  const notes = open()
  const note = notes('one')
  Object.assign(note, { text: 'Half', isSeen: true })
  const key = Object.keys(localStorage).find((each) => each.includes('cy/')) ?? ''
  const tell = (newValue: string | null, oldValue: string | null = null) => {
    window.dispatchEvent(new StorageEvent('storage', { key, oldValue, newValue }))
    return note.text
  }
  const stored = localStorage.getItem(key)
  expect(tell(stored?.replace('Half', 'Half a thou') ?? null)).toBe('Half a thou')
  expect(localStorage.getItem(key), 'nothing is sent back').toBe(stored)
  // An old value past its day means the other tab only tidied up, so the text stays.
  expect(tell(null, JSON.stringify({ keptAt: 0, content: { text: 'Half' } })), 'it was only too old').toBe(
    'Half a thou',
  )
  // The removed value was still fresh, so the fields that `keeps` returns go back to their start;
  // `isSeen` is not among them.
  expect(tell(null, stored)).toBe('')
  expect(note.isSeen).toBe(true)
})
