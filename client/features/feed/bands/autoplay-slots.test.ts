/*
 * Runs two cards in one effect scope and changes their visibility, to check which one wins the
 * shared slot.
 */
import { effectScope, nextTick, reactive } from 'vue'
import { expect, test } from 'vitest'
import { useAutoplaySlot } from './autoplay-slots.ts'

test('only the most visible card plays; if two are equal, the one that was added first', async () => {
  const scope = effectScope()
  const cards = ['a', 'b'].map((name) => {
    const card = reactive({ isEligible: true, share: 1 })
    const isWinner = scope.run(() => useAutoplaySlot({ isEligible: () => card.isEligible, share: () => card.share }))
    return { name, card, isWinner }
  })
  const winner = async () => {
    // The watcher that stores a card's share runs after the change, not during it.
    await nextTick()
    return cards.flatMap(({ name, isWinner }) => (isWinner?.value ? name : [])).join()
  }
  const [first, second] = cards.map(({ card }) => card)
  if (!first || !second) throw new Error('no cards')

  expect(await winner()).toBe('a')
  first.share = 0
  expect(await winner()).toBe('b')
  first.share = 1 // it was added again, so it comes after the other
  expect(await winner()).toBe('b')
  second.isEligible = false
  expect(await winner()).toBe('a')
  // Disposing the scope takes both cards out of the map that the module shares.
  scope.stop()
})
