/*
 * Takes the card that removes a user's content through its dialog: refused names, a failed
 * request, then a successful second try. The steps build on one another, because the dialog, the
 * typed text and the number of calls carry over from one to the next.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import PurgeCard from './PurgeCard.vue'

const buttonIn = (root: ParentNode | null, name: string) =>
  Array.from(root?.querySelectorAll('button') ?? []).find(({ textContent }) => textContent.trim() === name)

test('removing content requires the exact name, which stays in the field after a failure', async () => {
  const purge = 'POST /api/moderation/users/7/purge-content'
  const service = fakeService({ [purge]: 500 })
  const card = mount(PurgeCard, {
    props: { userId: '7', name: 'Brandt', disabled: false },
    global: { plugins: [testI18n()] },
    attachTo: document.body,
  })
  buttonIn(card.element as Element, 'Purge Content')?.click()
  await flushPromises()

  // Looked up in the whole document, not inside the card's element, which holds the button that
  // opens it.
  const dialog = document.querySelector('[role="dialog"]')
  const [field, confirm] = [dialog?.querySelector('input'), buttonIn(dialog, 'Purge Content')]
  if (!field || !confirm) throw new Error('There is no question')
  async function type(text: string) {
    // Setting `value` from code fires no event, so the input event is sent by hand.
    Object.assign(field as HTMLInputElement, { value: text }).dispatchEvent(new Event('input'))
    await flushPromises()
    return !confirm?.disabled
  }
  // Case and length must match, while spaces around the name don't matter.
  expect([await type(''), await type('brandt'), await type('Brand'), await type(' Brandt ')]).toEqual([
    false,
    false,
    false,
    true,
  ])
  confirm.click()
  await flushPromises()
  expect([service.count(purge), field.isConnected, field.value]).toEqual([1, true, ' Brandt '])

  service.answers[purge] = { posts: 1, comments: 2, ratings: 0, activities: 0, playlists: 0 }
  // The name isn't typed again, so this also shows that the kept text still unlocks the button.
  confirm.click()
  await flushPromises()
  expect(service.count(purge)).toBe(2)
  expect(document.querySelector('[role="dialog"][data-state="open"]')).toBeNull()
})
