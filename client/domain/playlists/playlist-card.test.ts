/*
 * Mounts a playlist card for a signed-in player and checks that the report button shows on another
 * player's playlist, but not on their own.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { testI18n } from '../../test/i18n.ts'
import PlaylistCard from './PlaylistCard.vue'

test.each([
  ['somebody', true],
  ['me', false],
])('on the profile of "%s", a playlist can be reported: %s', (userId, canReport) => {
  const pinia = createPinia()
  // Takes the same pinia as the card below, as the card would otherwise see a session of its own.
  const session = useAuthenticationStore(pinia)
  session.token = 'token'
  session.currentUser = { userId: 'me', displayName: 'me' }
  const playlist = {
    playlistId: 'p1',
    title: 'Boats',
    itemCount: 2,
    likeCount: 0,
    user: { userId, displayName: userId },
  }
  const card = mount(PlaylistCard, { props: { playlist: playlist as never }, global: { plugins: [pinia, testI18n()] } })
  expect(card.find('[aria-label="Report"]').exists()).toBe(canReport)
})
