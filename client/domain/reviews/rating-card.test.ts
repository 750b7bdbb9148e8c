/*
 * Mounts the rating card with a memory router and checks its heading, links, cover image and
 * buttons. The tests go through `show`, which renders the card and reads these results from the
 * finished markup. Pinia is replaced before each test, so a sign-in that one case writes into the
 * session store can't reach the next.
 */
import { mount } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { useAuthenticationStore } from '../../core/session/auth-store.ts'
import { testI18n } from '../../test/i18n.ts'
import type { Rating } from './rating.ts'
import RatingCard from './RatingCard.vue'

const rating: Rating = {
  ratingId: 'r1',
  slug: 'saltmere-1',
  rating: 4,
  comment: 'A boat!',
  createdAt: '2026-03-04T12:00:00Z',
  user: { userId: 'u1', displayName: 'Jörg/1' },
  externalGame: {
    externalGameId: 'g1',
    name: 'Saltmere',
    source: 'STEAM',
    storeImageUrl: '/wide.webp',
    imageValidated: true,
  },
}

beforeEach(() => setActivePinia(createPinia()))

function show(props: object) {
  const page = { template: '' }
  const routes = [
    { path: '/', component: page },
    { path: '/reviews/:slug', name: 'review', component: page },
    { path: '/profile/:name', component: page },
  ]
  const router = createRouter({ history: createMemoryHistory(), routes })
  // The case's props come after the shared rating, so a case can put a changed `rating` in its
  // place.
  const card = mount(RatingCard, { props: { rating, ...props }, global: { plugins: [testI18n(), router] } })
  const links = card.findAll('a').map((link) => link.attributes('href'))
  return { card, links, art: card.find('img[alt=""]').exists(), title: card.get('h3').text() }
}

/**
 * The router encodes the name: "ö" becomes "%C3%B6" and the slash "%2F". An unencoded slash would
 * split "Jörg/1" into two path segments, which `/profile/:name` doesn't match.
 */
const [page, profile] = ['/reviews/saltmere-1', '/profile/J%C3%B6rg%2F1']

// The links are compared in document order. With the game hidden, the writer's name moves into the
// heading and the profile is linked twice, unless the user is hidden too.
test.each([
  [{}, 'Saltmere', true, [page, profile]],
  [{ hideUser: true }, 'Saltmere', true, [page]],
  [{ hideGameInfo: true }, 'Jörg/1', false, [profile, profile, page]],
  [{ hideGameInfo: true, hideUser: true }, 'Jörg/1', false, [page]],
  [
    { rating: { ...rating, externalGame: { ...rating.externalGame, imageValidated: false } } },
    'Saltmere',
    false,
    [page, profile],
  ],
])('with %o it is about %s', (props, title, art, links) => {
  expect(show(props)).toMatchObject({ title, art, links })
})

test('a review without a page of its own leads to its game', async () => {
  const { card } = show({ rating: { ...rating, slug: null } })
  await card.get('button.stretched').trigger('click')
  // The outer list holds the emissions and the inner one the arguments, so this also proves that a
  // click emits exactly once.
  expect(card.emitted('openExternal')).toEqual([[rating.externalGame]])
})

test.each([
  ['its writer', 'u1', ['Edit', 'Delete']],
  ['another player', 'u2', ['Report']],
  ['a guest', undefined, []],
])('%s can do this with it', (_who, userId, actions) => {
  // Fills the store of the active Pinia before the card is mounted. A guest has no `userId`, so
  // the store stays as it was created.
  if (userId) Object.assign(useAuthenticationStore(), { token: 'token', currentUser: { userId } })
  const { card } = show({})
  expect(card.findAll('button').map((button) => button.attributes('aria-label'))).toEqual(actions)
})
