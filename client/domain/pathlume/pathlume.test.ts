/*
 * Runs the swipe store and the co-op store against a fake service, on a clock that moves only when
 * a test advances it. Each test sets the answers by method and path, acts on the store, and then
 * compares the cards, written as one letter each, with the counts or the status. Answers are
 * replaced in the middle of a test to stage failures and late or overlapping decks, so the order
 * of the steps matters.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, afterEach, expect, test, vi } from 'vitest'
import { fakeService } from '../../test/fakes.ts'
import { announceStreamEvent } from '../notifications/stream-events.ts'
import { useCoopMatchStore } from './coop-store.ts'
import type { SwipeCard } from './swipe-card.ts'
import { useSwipeRecommendationStore } from './swipe-store.ts'

/**
 * The count is the default of `getSwipeRecommendations`; the fake answers by this exact path, so
 * the two have to change together.
 */
const DECK = 'GET /api/pathlume/swipe/ada?count=20'
const SWIPE = 'POST /api/pathlume/swipe/ada'

const cards = (names: string): SwipeCard[] =>
  [...names].map((name) => ({ gameType: 'EXTERNAL', externalGame: { externalGameId: name, name } }))
const namesOf = (items: readonly SwipeCard[]) => items.map(({ externalGame }) => externalGame?.name).join('')
/**
 * The day has 20 swipes here: `deck('ab', 19)` leaves 1.
 */
const deck = (names: string, used = 0, more = {}) => ({
  items: cards(names),
  quota: { used, remaining: 20 - used, resetsAt: '2027-01-02T17:00:00Z' },
  poolStatus: 'READY',
  ...more,
})

beforeEach(() => {
  // The quota in `deck` resets seven hours after this moment.
  vi.useFakeTimers({ now: new Date('2027-01-02T10:00:00Z') })
  setActivePinia(createPinia())
})
afterEach(() => vi.useRealTimers())

test('a failed swipe gives back its own card and count, and no answer brings back what was swiped since', async () => {
  const { answers, count } = fakeService({ [DECK]: deck('abcdef'), [SWIPE]: {} })
  const store = useSwipeRecommendationStore()
  await store.init('ada')

  answers[SWIPE] = 500
  const failing = store.recordSwipe(store.items[0]!, 'LIKE')
  expect([namesOf(store.items), store.quota.used]).toEqual(['bcdef', 1])
  // The second swipe comes within the cooldown and is refused without a request, which is why the
  // count of requests below is 1.
  expect(await store.recordSwipe(store.items[0]!, 'LIKE')).toEqual({ ok: false, reason: 'rate_limited' })
  await failing
  expect([namesOf(store.items), store.quota.used, count(SWIPE)]).toEqual(['abcdef', 0, 1])

  answers[SWIPE] = {}
  // Long enough for the cooldown to pass, so that the next swipe is accepted.
  await vi.advanceTimersByTimeAsync(1100)
  answers[DECK] = deck('bcdefghi') // asked for now, and answered after the next swipe
  await store.recordSwipe(store.items[0]!, 'DISLIKE')
  await vi.advanceTimersByTimeAsync(1100)
  answers[DECK] = deck('abcxyz', 1)
  await store.recordSwipe(store.items[0]!, 'DISLIKE')
  await store.load({ force: true })
  // 'a' and 'b' are swiped and stay away, although the last answer still deals both. 'c' is in the
  // list already and is not doubled, so that answer adds just 'xyz'. The count is the 1 that it
  // carries.
  expect([namesOf(store.items), store.quota.used]).toEqual(['cdefghixyz', 1])
})

test('a used-up day ends when the service said, and the next player begins with nothing of the last one', async () => {
  const { answers } = fakeService({
    [DECK]: deck('ab', 19),
    [SWIPE]: {},
    'GET /api/pathlume/swipe/ada/personality': { likes: 4, threshold: 10, personality: null },
    'GET /api/pathlume/swipe/bo?count=20': deck('x'),
  })
  const store = useSwipeRecommendationStore()
  await store.init('ada')
  await store.loadPersonality()
  await store.recordSwipe(store.items[0]!, 'LIKE')
  // The one swipe left is spent, 19 + 1 = 20, and the like raises the personality's 4 to 5 without
  // another request for it.
  expect([store.isQuotaExhausted, store.dailyLimit, store.personality?.likes]).toEqual([true, 20, 5])

  answers[DECK] = deck('cd')
  // This reaches 16:54, just before the reset at 17:00. The next step reaches 17:06, and the new
  // 'cd' joins the 'b' that was left.
  await vi.advanceTimersByTimeAsync(6.9 * 3_600_000)
  expect(store.isQuotaExhausted).toBe(true)
  await vi.advanceTimersByTimeAsync(0.2 * 3_600_000)
  expect([store.isQuotaExhausted, namesOf(store.items)]).toEqual([false, 'bcd'])

  await store.init('bo')
  expect([namesOf(store.items), store.personality]).toEqual(['x', null])
})

test('a deck that is still being built is asked for until it is there', async () => {
  const building = deck('', 0, { poolStatus: 'BUILDING' })
  const { answers, count } = fakeService({ [DECK]: building })
  const store = useSwipeRecommendationStore()
  await store.init('ada')
  await vi.advanceTimersByTimeAsync(5000)
  // One request at the start and two more in 5000 ms, one for every 2500 ms.
  expect([store.loadStatus, count(DECK)]).toEqual(['polling', 3])
  answers[DECK] = deck('abc')
  announceStreamEvent({ type: 'SWIPE_POOL_READY' })
  // Ten milliseconds are too short for the next poll, so it must be the event that fetched the
  // deck.
  await vi.advanceTimersByTimeAsync(10)
  expect([store.loadStatus, namesOf(store.items)]).toEqual(['ready', 'abc'])

  answers[DECK] = building
  store.reset()
  await store.init('ada')
  // By now the store has given up polling, and it reports an error rather than waiting forever.
  await vi.advanceTimersByTimeAsync(91 * 2500)
  expect([store.loadStatus, store.error]).toEqual(['error', true])
})

test('a deck whose next cards fail to come is no empty one', async () => {
  const { answers } = fakeService({ [DECK]: deck('a'), [SWIPE]: {} })
  const store = useSwipeRecommendationStore()
  await store.init('ada')
  answers[DECK] = 500
  const last = store.recordSwipe(store.items[0]!, 'LIKE')
  // The list is empty before the swipe is answered, and `isFetching` already tells a screen that
  // more cards may come.
  expect([store.items.length, store.isFetching]).toEqual([0, true])
  await last
  await vi.advanceTimersByTimeAsync(10)
  expect(store.loadStatus).toBe('error')
})

test('friends: a match is told once, and a game that the friend passed stays away', async () => {
  const COOP = '/api/pathlume/coop/bo'
  const { answers } = fakeService({
    [`GET ${COOP}/deck`]: { recommendations: [{ gameType: 'EXTERNAL', externalGame: null }, ...cards('abcd')] },
    'GET /api/pathlume/coop/quota': { used: 3, remaining: 17, resetsAt: '' },
    [`GET ${COOP}/matches?limit=50`]: [],
    [`POST ${COOP}/swipe`]: { duplicate: true, matched: true, matchedGameId: 'a' },
  })
  const store = useCoopMatchStore()
  await store.init('ada', 'bo')
  await store.recordSwipe(store.items[0]!, 'LIKE')
  // The card without a game was left out, so the first one is 'a'. The swipe is answered as a
  // duplicate, so the used count stays at 3.
  expect([store.consumeMatchEvent()?.title, store.consumeMatchEvent(), store.quota.used]).toEqual(['a', null, 3])

  answers[`POST ${COOP}/swipe`] = 500
  for (const isPassed of [false, true]) {
    await vi.advanceTimersByTimeAsync(1100)
    // The list is 'bcd', so this swipes 'c'. The failure brings it back in the first round, but
    // not in the second, where the friend passes it while the request is under way.
    const failing = store.recordSwipe(store.items[1]!, 'LIKE')
    if (isPassed) announceStreamEvent({ type: 'COOP_CARD_PASSED', metadata: { partnerId: 'bo', gameId: 'c' } })
    await failing
    expect(namesOf(store.items)).toBe(isPassed ? 'bd' : 'bcd')
  }

  answers[`GET ${COOP}/deck`] = { recommendations: cards('bxy') }
  for (const gameId of ['b', 'd']) {
    // The two events differ in their game. The same one sent twice within five seconds would be
    // dropped as a repeat.
    announceStreamEvent({ type: 'COOP_CARD_PASSED', metadata: { partnerId: 'bo', gameId } })
  }
  expect(store.swipeCooldown).toBe(true) // an answer that was on its way is not for the card below
  await vi.advanceTimersByTimeAsync(1100)
  // Dropping 'b' and 'd' empties the list, which loads the next deck. That one deals 'b' again,
  // but the friend has passed it, so it stays away.
  expect(namesOf(store.items)).toBe('xy') // the next cards, once those are gone

  answers[`POST ${COOP}/swipe`] = 403
  await store.recordSwipe(store.items[0]!, 'LIKE')
  expect(store.forbidden).toBe(true)
})
