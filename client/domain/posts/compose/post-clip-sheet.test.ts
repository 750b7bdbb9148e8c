/*
 * Puts an interrupted clip post into `localStorage`, mounts the sheet for the same clip and
 * follows the post until it is sent. A stub takes the overlay's place, so the test reads the
 * sheet's state from the stub's props and posts by emitting its event.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test } from 'vitest'
import { defineComponent } from 'vue'
import { useAuthenticationStore } from '../../../core/session/auth-store.ts'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import type { CloudClip } from '../../cloud/index.ts'
import PostClipSheet from './PostClipSheet.vue'

const clip = { cloudClipId: 'clip-1', title: 'Ace', clipUrl: '/clip.mp4', createdAt: '2027-01-01' } as CloudClip
const post = { postId: 'post-1', author: { userId: 'ada', displayName: 'ada' }, media: [] }

/** Brings back a caption that was changed after the last try, as the real one does. */
const Overlay = defineComponent({
  props: ['caption', 'includeTitle'],
  emits: ['update:caption', 'post'],
  // Emitting during setup makes this caption arrive right as the sheet opens, where it competes
  // with the stored `Sent`.
  setup: (_, { emit }) => emit('update:caption', 'Changed since'),
  template: '<i />',
})

test('a post that was cut off comes back as it was, with its newest words, and is gone once it is posted', async () => {
  const pinia = createPinia()
  // The store is used without an argument below, so this pinia must be the active one, and the
  // same one goes to the mount.
  setActivePinia(pinia)
  const session = useAuthenticationStore()
  session.token = 'ada'
  session.setCurrentUser({ userId: 'ada', displayName: 'ada' })
  const place = 'kestova.outbox.ada'
  const draft = { clip, caption: 'Sent', title: 'Ace', includeTitle: false }
  // The entry must be there before the sheet is mounted. Its key ends in the id of the signed-in
  // user.
  localStorage.setItem(place, JSON.stringify([{ id: 'cut off', form: 'clip', draft }]))

  const service = fakeService({ 'POST /api/posts/clip/library/clip-1': post })
  const global = { plugins: [pinia, testI18n()], stubs: { ClipPostOverlay: Overlay } }
  const overlay = mount(PostClipSheet, { props: { clip }, global }).getComponent(Overlay)
  await flushPromises()
  // The two values have different sources: `includeTitle` comes from the stored draft, the caption
  // from the later change.
  expect(overlay.props()).toMatchObject({ caption: 'Changed since', includeTitle: false })

  overlay.vm.$emit('post')
  await flushPromises()
  // With `includeTitle` false, the title `Ace` stays out of the body. The empty list shows that
  // the entry was removed after the answer.
  expect([service.calls[0]?.body, localStorage.getItem(place)]).toEqual(['{"caption":"Changed since"}', '[]'])
})
