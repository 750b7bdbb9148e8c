/*
 * Drags real cards in a browser with made-up pointer events and checks which answers reach the
 * host. `show` mounts a stack on a fake host that notes answers and button presses in one list,
 * and `drag` plays a whole movement with its own clock. Distance, speed and direction can thus be
 * set exactly, whatever the test's real pace.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { defineComponent, h, nextTick, reactive } from 'vue'
import type { SwipeCard } from '../../../domain/pathlume/swipe-card.ts'
import '../../../style.css'
import SwipeStack from './SwipeStack.vue'
import { useSwipeDeck } from './use-swipe-deck.ts'

const STEPS = 10
const cards: SwipeCard[] = ['one', 'two', 'three'].map((name) => ({
  gameType: 'EXTERNAL',
  externalGame: { externalGameId: name, name },
}))

function show(axis: 'x' | 'y') {
  const said: string[] = []
  const host = reactive({
    items: cards,
    visibleCards: cards as readonly SwipeCard[],
    isQuotaExhausted: false,
    swipeCooldown: false,
    loadStatus: 'ready',
    // Notes the answer but leaves the card in place, unlike a real host.
    recordSwipe: async (_card: SwipeCard, action: string) => void said.push(action),
  })
  // Like the buttons on real cards, this one begins no drag.
  const button = () =>
    h('button', { onPointerdown: (event: Event) => event.stopPropagation(), onClick: () => said.push('PRESSED') })
  // The deck is created in a component's setup, so its timer ends when the test unmounts it.
  const Deck = defineComponent(() => {
    const deck = useSwipeDeck(host)
    return () => h(SwipeStack, { deck, axis, style: 'width: 300px; height: 400px' }, { default: button })
  })
  const shown = mount(Deck, { attachTo: document.body })
  return { host, said, shown, card: shown.get<HTMLElement>('[data-testid=top-card] > div').element }
}

/** Moves a finger over the card, with fake times. */
async function drag(card: HTMLElement, [x, y]: readonly [number, number], ms: number, onWay?: () => unknown) {
  card.setPointerCapture = () => {} // the browser can't capture a finger that isn't real
  // `share` is the part of the way covered so far, and it sets both place and time: half of an
  // 80px drag in 100 ms is 40px at 50 ms.
  const send = (type: string, share: number) => {
    const place = { clientX: 150 + x * share, clientY: 200 + y * share }
    const event = new PointerEvent(type, { bubbles: true, pointerId: 1, button: 0, ...place })
    // `timeStamp` is read-only and would hold the real time, from which the speed of the throw is
    // worked out.
    Object.defineProperty(event, 'timeStamp', { value: 1000 + ms * share })
    card.dispatchEvent(event)
  }
  send('pointerdown', 0)
  for (let step = 1; step <= STEPS; step++) send('pointermove', step / STEPS)
  // Runs while the finger is still down, so a test can change the deck in the middle of a drag.
  await onWay?.()
  send('pointerup', 1)
}

// On a card 300px wide, 105px are enough at any speed, so 140px count even slowly. 80px in 100 ms
// are 0.8px per ms, above the 0.5 needed for a fling; 60px in 1000 ms are neither far nor fast
// enough.
test.each([
  ['a short fling to the right', 'x', [80, 5], 100, ['LIKE']],
  ['a long way to the left, slowly', 'x', [-140, 0], 1000, ['DISLIKE']],
  ['a short way, slowly', 'x', [60, 0], 1000, []],
  ['down, where the page scrolls', 'x', [20, 200], 100, []],
  ['a fling upwards', 'y', [5, -80], 100, ['LIKE']],
  ['sideways over a card that goes up and down', 'y', [200, 20], 100, []],
] as const)('%s', async (_name, axis, way, ms, answers) => {
  const { said, shown, card } = show(axis)
  await drag(card, way, ms)
  expect(said).toEqual(answers)
  shown.unmount()
})

test('a card that leaves during a drag does not move the next one', async () => {
  const { host, said, shown, card } = show('x')
  // 140px would be a clear yes if the card were still there at the release.
  await drag(card, [140, 0], 100, async () => {
    host.visibleCards = cards.slice(1)
    await nextTick()
  })
  expect(said).toEqual([])
  shown.unmount()
})

test('after a drag by touch, which ends without a click, the first press on a button counts', async () => {
  const { said, shown, card } = show('x')
  // Too short and slow for an answer, but still a drag. As no click follows, nothing has cleared
  // its mark yet.
  await drag(card, [60, 0], 1000)
  const button = card.querySelector('button')!
  // This press must clear the mark although the button stops the event from bubbling; otherwise
  // the click below would be swallowed.
  button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  button.click()
  expect(said).toEqual(['PRESSED'])
  shown.unmount()
})
