/*
 * Follows the form for posting a file from the device over several visits, and checks which words
 * survive and what the player is told when a post fails. Calling `open` again plays the next
 * visit, with new stores and a new app but the same account. The earlier form isn't unmounted, as
 * a dropped page gets no chance to clean up either.
 */
import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { createApp, nextTick } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import { useDevicePost } from './use-device-post.ts'

/** The form after a start of the page, which knows nothing but what was stored. */
async function open() {
  const pinia = createPinia()
  setActivePinia(pinia)
  const session = useAuthenticationStore()
  Object.assign(session, { token: 'ada', currentUser: { userId: 'ada', displayName: 'ada' } })
  let form!: ReturnType<typeof useDevicePost>
  // The composable needs the setup of a component for its texts and stores, so one that renders
  // nothing runs it and hands out the result.
  const setup = () => {
    form = useDevicePost()
    return () => null
  }
  createApp({ setup }).use(pinia).use(testI18n()).mount(document.createElement('div'))
  await flushPromises()
  return form
}

const film = () => new File(['film'], 'film.mp4', { type: 'video/mp4' })

test('words that were written when a phone dropped the page are there for the next file, but not after a cancel', async () => {
  const { choose, caption } = await open()
  await choose(film())
  caption.value = 'Look at this'
  // Gives Vue's watchers a turn before the next visit starts.
  await nextTick()
  const next = await open()
  await next.choose(film())
  expect(next.caption.value).toBe('Look at this')
  next.cancel()
  await nextTick()
  const last = await open()
  await last.choose(film())
  expect(last.caption.value).toBe('')
})

test('after a failed post, the words that were written last count', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeService({})
  const { choose, caption, post } = await open()
  await choose(film())
  caption.value = 'Look at this'
  await post()
  // The failed post left a draft with "Look at this". The longer text is written after it and must
  // win over that draft.
  caption.value = 'Look at this!'
  await nextTick()
  const next = await open()
  expect([next.missingFile.value, next.caption.value]).toEqual(['film.mp4', 'Look at this!'])
})

test('a picture that could not be prepared, as the connection was gone, is worth another try', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const { choose, post } = await open()
  const picture = new File(['picture'], 'picture.png', { type: 'image/png' })
  // Fails as a module does that can't be loaded offline. The player must get the message that
  // suggests another try, not the one for unsupported files.
  picture.arrayBuffer = () => Promise.reject(new TypeError('Failed to fetch dynamically imported module'))
  await choose(picture)
  const told: unknown[] = []
  toastBus.add.on(({ detail }) => void told.push(detail))
  await post()
  expect(told).toEqual(["Couldn't post that. Try again."])
})
