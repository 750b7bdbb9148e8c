/*
 * Checks which menu entries different players get, and in which order, by changing a few facts of
 * a signed-in player who is not the author.
 */
import { expect, test } from 'vitest'
import { postMenuItems } from './menu-items.ts'

const facts = { isOwner: false, isMember: true, canReport: true, isHideable: true, followsAuthor: undefined }

test.each<[who: string, Partial<Parameters<typeof postMenuItems>[0]>, items: string]>([
  ['its author', { isOwner: true, canReport: false }, 'editCaption copyLink deletePost!'],
  ['a player, before the follow state is known', {}, 'hidePost copyLink reportPost!'],
  ['a follower in the viewer', { followsAuthor: true, isHideable: false }, 'unfollow copyLink reportPost!'],
  ['a guest', { isMember: false, followsAuthor: false }, 'copyLink reportPost!'],
  ['a visitor', { isMember: false, canReport: false }, 'copyLink'],
])('the menu of %s', (_who, change, items) => {
  // Ids are joined into one string, with an exclamation mark after destructive ones, so that order
  // and marking are compared together.
  const shown = postMenuItems({ ...facts, ...change }).map(({ id, destructive }) => (destructive ? `${id}!` : id))
  expect(shown.join(' ')).toBe(items)
})
