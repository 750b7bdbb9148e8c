/*
 * Tests searching, browsing, reviews, mentions and hashtags through the service's HTTP routes. All
 * tests share one running service and two signed-in players, so what one test creates is still
 * there for the next. Counts of sample content are therefore mostly compared loosely, while a
 * test's own content is checked exactly.
 */
import { beforeAll, expect, test } from 'vitest'
import type { Session } from '../sign-in-as.ts'
import { runTestService } from '../test-service.ts'

let mirelle: Session
let brandt: Session

const service = runTestService()

beforeAll(async () => {
  mirelle = await service.as('mirelle')
  brandt = await service.as('brandt')
})

/**
 * Reads the body as text first, because an empty one can't be parsed as JSON. The HTTP status is
 * added last, so it replaces a field called `status` in the body.
 */
async function ask<Answer>(route: string, player?: Session, body?: unknown): Promise<Answer & { status: number }> {
  const response = await service.call(route, player, body)
  const text = await response.text()
  return { ...(text ? JSON.parse(text) : {}), status: response.status }
}

test('a search over everything also finds playlists and reviews by their games, after direct matches', async () => {
  type Found = Record<'playlists' | 'reviews', { title: string; comment?: string; externalGame: { name: string } }[]>
  const { playlists, reviews } = await ask<Found>('GET /api/search/global?query=saltmere')
  expect(playlists[0]?.title).toBe('Boats, and what sinks them') // the word is in its description
  // More than the one direct match must come back, which leaves room for playlists found through
  // their games.
  expect(playlists.length).toBeGreaterThan(1)
  // The set removes repetitions, so this checks that every review found is about this one game.
  expect(new Set(reviews.map(({ externalGame }) => externalGame.name))).toEqual(new Set(['Saltmere']))
})

// The three queries differ from the names in a separator, in case and an accent, and in the
// Japanese syllabary.
test.each([
  ['okto 9', 'okto_9'],
  ['jorg', 'Jörg_spielt'],
  ['サクラ', 'さくら餅'],
])('a search for "%s" finds the player %s', async (query, name) => {
  const { users } = await ask<{ users: { displayName: string }[] }>(
    `GET /api/search/global?query=${encodeURIComponent(query)}`,
  )
  // Comparing the whole list also proves that nobody else is found.
  expect(users.map(({ displayName }) => displayName)).toEqual([name])
})

interface ReviewPage {
  content: { rating: { ratingId: string; rating: number; externalGame: { name: string } }; commentCount: number }[]
  page: { totalElements: number }
}
/**
 * A page holds five reviews at most, so amounts are compared through `totalElements` and not
 * through the length of the content.
 */
const reviews = (query: string, player?: Session) =>
  ask<ReviewPage>(`GET /api/community/browse/reviews?size=5&${query}`, player)

test('reviews can be listed by game in any shop, by stars, by search, and from followed players', async () => {
  const [all, saltmere, onNintendo] = await Promise.all([
    reviews(''),
    reviews('games=game-5'),
    reviews('games=game-5-nintendo'),
  ])
  expect(saltmere.page.totalElements).toBeGreaterThan(1)
  // The shop's own id has to lead to the same reviews as the general one.
  expect(onNintendo.content).toEqual(saltmere.content)
  expect(new Set(saltmere.content.map(({ rating }) => rating.externalGame.name))).toEqual(new Set(['Saltmere']))
  expect((await reviews('sort=LOWEST_RATED')).content[0]?.rating.rating).toBe(2)
  expect((await reviews('search=cried')).content).toHaveLength(1)
  const followed = await reviews('scope=CONNECTIONS', brandt)
  expect(followed.page.totalElements).toBeGreaterThan(0)
  // Fewer than all, or the scope might have been ignored without anybody noticing.
  expect(followed.page.totalElements).toBeLessThan(all.page.totalElements)
  // Without a session nobody is followed, so the request is refused instead of giving an empty
  // list.
  expect((await reviews('scope=CONNECTIONS')).status).toBe(401)
})

test('a player has one review of a game, which is found under every shop’s id', async () => {
  const body = { externalGameId: 'game-3-steam', rating: 4, comment: 'Rain. @Brandt knows.', playedOn: 'STEAM' }
  const { ratingId, slug } = await ask<{ ratingId: string; slug: string }>('POST /api/ratings', mirelle, body)
  // Another id of the same game must not allow a second review.
  expect((await ask('POST /api/ratings', mirelle, { ...body, externalGameId: 'game-3' })).status).toBe(409)
  expect(await ask('GET /api/ratings/external-game/game-3-playstation/current-user', mirelle)).toMatchObject({
    ratingId,
  })
  // The new comment names Brandt again, which lets the last line of this test check that an edit
  // doesn't notify him twice.
  const cleared = await ask(`PATCH /api/ratings/${ratingId}`, mirelle, {
    rating: 5,
    comment: '@Brandt',
    playedOn: null,
  })
  expect(cleared).toMatchObject({ playedOn: null, rating: 5 })
  // The address for slugs also accepts the review's id, and the slug is still the one from its
  // creation.
  expect(await ask(`GET /api/ratings/slug/${ratingId}`)).toMatchObject({ slug })
  expect(await mentionsOf(brandt, slug)).toBe(1)
})

test('players named in a description are notified once others can read it', async () => {
  const fields = { title: 'Later', description: 'For @Brandt', isPrivate: true }
  const { playlistId } = await ask<{ playlistId: string }>('POST /api/playlists', mirelle, fields)
  // Nobody may hear of a playlist that is still private.
  expect(await mentionsOf(brandt, playlistId)).toBe(0)
  await ask(`PATCH /api/playlists/${playlistId}`, mirelle, { isPrivate: false })
  // Names Brandt a second time, now in a public playlist. The count below must stay at one.
  await ask(`PATCH /api/playlists/${playlistId}`, mirelle, { description: 'For @Brandt and @Tamsin' })
  expect(await mentionsOf(brandt, playlistId)).toBe(1)
})

async function mentionsOf(player: Session, subject: string) {
  const answer = JSON.stringify(await ask('GET /api/notifications?size=50', player))
  // One occurrence splits the text into two pieces, so the count is the pieces less one. The
  // quotation marks keep a longer id that contains this one from being counted.
  return answer.split(`"${subject}"`).length - 1
}

test('a hashtag can list the clips of one experience first, and hidden posts stay hidden in searches', async () => {
  const post = (clip: string, fields: object) =>
    ask<{ postId: string }>(`POST /api/posts/clip/library/${clip}`, mirelle, { caption: '#firstlight', ...fields })
  // Posted first, so it is the older one. Only then does moving it to the front show that the
  // experience matters.
  const inWorld = await post('clip-1', { robloxUniverseId: '4001' })
  const newer = await post('clip-2', {})
  const listed = async (address: string) => {
    const { content } = await ask<{ content: { postId: string }[] }>(`GET ${address}`, brandt)
    return content.map(({ postId }) => postId)
  }
  const tagged = '/api/posts/by-hashtag/firstlight'
  expect(await listed(tagged)).toEqual([newer.postId, inWorld.postId])
  // The other clip stays in the list: the experience changes the order and filters nothing.
  expect(await listed(`${tagged}?ugc=roblox-4001`)).toEqual([inWorld.postId, newer.postId])

  // Brandt hides the post, and `listed` asks as Brandt, so it must vanish from both lists below.
  await ask(`POST /api/posts/${newer.postId}/hide`, brandt)
  expect(await listed(tagged)).toEqual([inWorld.postId])
  expect(await listed('/api/community/browse/posts?search=firstlight')).toEqual([inWorld.postId])
})
