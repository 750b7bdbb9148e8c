/*
 * Checks the rules that turn items from the service into rows, without drawing anything. Small
 * builders make posts and articles with just the fields that the rules read. Items go through
 * `normaliseFeedItems` where keys or shared records matter, and straight into the rule elsewhere.
 * The last test covers the model of the game card.
 */
import { expect, test } from 'vitest'
import type { Game } from '../../domain/games/game.ts'
import type { Post } from '../../domain/posts/post.ts'
import type { FeedItem } from './feed-item.ts'
import { feedRows } from './feed-rows.ts'
import { feedDisplayKind, feedItemUserIds, hiddenArticleKeys, normaliseFeedItems, withoutItems } from './feed-rules.ts'
import { toGameCardModel } from './game-card-model.ts'

const person = (userId: string) => ({ userId, displayName: userId })
const post = (postId: string, more: Partial<Post> = {}): FeedItem => ({
  itemType: 'CONNECTION_POST',
  itemId: postId,
  post: {
    postId,
    author: person(`author of ${postId}`),
    createdAt: '',
    media: [],
    commentCount: 0,
    likeCount: 0,
    ...more,
  },
})
const article = (id: string) =>
  ({ itemType: 'ARTICLE', itemId: id, authorId: 'writer', article: { id, title: id } }) as unknown as FeedItem
const keys = (items: readonly { renderKey: string }[]) => items.map(({ renderKey }) => renderKey)

test('copies of an item have different keys, even after one was removed, but share one post', () => {
  const listed = normaliseFeedItems([post('a'), post('a')])
  expect(keys(listed)).toEqual(['CONNECTION_POST:a', 'CONNECTION_POST:a#1'])
  // Both copies hold the same record, found by its post id, so a change made through one is seen
  // through the other.
  if (listed[0]?.post) listed[0].post.commentCount = 7
  expect(listed[1]?.post?.commentCount).toBe(7)

  // Only `CONNECTION_POST:a#1` is left. Of the two new copies, the first takes the free key
  // without a number, and the second skips `#1` and gets `#2`. Numbering by the count of copies
  // would have given `#1` twice.
  const left = withoutItems(listed, ({ renderKey }) => renderKey === 'CONNECTION_POST:a')
  const all = keys([...left, ...normaliseFeedItems([post('a'), post('a')], left)])
  expect(new Set(all).size).toBe(3)
})

test('if the item that marks a restart is removed, the next one marks it', () => {
  const [first, second] = normaliseFeedItems([post('a'), post('b')])
  if (!first || !second) throw new Error('nothing listed')
  // The item that goes here is the one after the mark, so the mark stays where it was.
  expect(withoutItems([{ ...first, isRestart: true }, second], (item) => item === second)).toHaveLength(1)
  expect(withoutItems([{ ...first, isRestart: true }, second], ({ itemId }) => itemId === 'a')).toEqual([
    { ...second, isRestart: true },
  ])
})

test('only the first of several successive articles is shown', () => {
  // 2 follows 1 directly. The post interrupts the articles, so 3 is shown again, and 4 and 5 are
  // hidden after it.
  const hidden = hiddenArticleKeys([article('1'), article('2'), post('a'), article('3'), article('4'), article('5')])
  expect([...hidden]).toEqual(['ARTICLE:2', 'ARTICLE:4', 'ARTICLE:5'])
})

/**
 * Without `externalGameId`, the post would not count as a win and would be drawn as an ordinary
 * post.
 */
const gameEvent = { eventCategory: 'GOAL', externalGameId: 'game-1' }
const winCard = { mediaType: 'IMAGE', source: 'GENERATED_WIN_CARD', mediaLink: '' } as const
const clip = { mediaType: 'VIDEO', source: 'KESTOVA_CLIP', mediaLink: '' } as const

// A win is a band only while all its media are generated cards, so adding a clip makes it a post.
// The type `toString` checks that the lookup finds no inherited names, as it would in a plain
// object.
test.each([
  ['a post', post('a'), 'post'],
  ['a win of which there is only a card', post('a', { postType: 'GAME_EVENT', gameEvent, media: [winCard] }), 'band'],
  ['a win with its clip', post('a', { postType: 'GAME_EVENT', gameEvent, media: [winCard, clip] }), 'post'],
  ['a deal', { itemType: 'PRICE_DEAL', itemId: '1', reasonDetail: { gameTitle: 'Saltmere' } }, 'band'],
  ['a deal without a game', { itemType: 'PRICE_DEAL', itemId: '1', reasonDetail: { gameTitle: '' } }, undefined],
  ['a post that did not come along', { itemType: 'CONNECTION_POST', itemId: '1', post: null }, undefined],
  ['something of a later version', { itemType: 'toString', itemId: '1' }, undefined],
])('%s', (_, item, kind) => {
  expect(feedDisplayKind(item)).toBe(kind)
})

test('a repost involves its author and whoever reposted it, an article nobody', () => {
  // The article does have an `authorId`, "writer", which is left out because of the item's type.
  expect(feedItemUserIds({ ...post('a'), repostedBy: person('friend') })).toEqual(['author of a', 'friend'])
  expect(feedItemUserIds(article('1'))).toEqual([])
})

test('help and the shop appear after a fixed number of posts', () => {
  const items = normaliseFeedItems(Array.from({ length: 30 }, (_, index) => post(String(index + 1))))
  // Only extra rows have `after`. Its key, such as `CONNECTION_POST:4`, is cut down to the number
  // of the post.
  const extras = (...options: Parameters<typeof feedRows>[1][]) =>
    feedRows(items, ...options).flatMap((row) => ('after' in row ? `${row.kind} ${row.after.split(':')[1]}` : []))
  // Every fourth post is followed by help. At 8, a multiple of 8, the creators take the place of
  // the nudge.
  expect(extras({ starter: { hasCreators: true } }).slice(0, 3)).toEqual(['nudge 4', 'creators 8', 'nudge 12'])
  expect(extras({ starter: { hasCreators: false } }).slice(0, 2)).toEqual(['nudge 4', 'nudge 8'])
  // The shop comes where the number of posts leaves 10 when divided by 20, so at 10 and 30 but not
  // at 20.
  expect(extras({ merch: 'everywhere' })).toEqual(['merch 10', 'merch 30'])
  // The notice depends on the item's key alone, not on the count.
  expect(extras({ merch: { hiddenAt: 'CONNECTION_POST:10' } })).toEqual(['merchHidden 10'])
})

test('a game’s tags, rating and price, which is left out for an unknown currency', () => {
  const game = {
    externalGameId: 'game-1',
    source: 'STEAM',
    aggregatedRating: 84,
    kestovaTags: 'shooter, Co-op',
    themes: 'Action,Shooter,,RPG',
    priceInCents: 0,
  } as Game
  // 84 / 20 is 4.2. "Shooter" is dropped because the tag "shooter" differs only in case, and the
  // empty theme between the commas goes too. A price of 0 is still a price.
  expect(toGameCardModel(game)).toMatchObject({ averageRating: 4.2, themes: ['Action', 'RPG'], price: '$0.00' })
  expect(toGameCardModel({ ...game, priceCurrency: 'doubloons' }).price).toBeNull()
})
