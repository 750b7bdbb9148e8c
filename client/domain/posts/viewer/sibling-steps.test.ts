/*
 * Drives the sibling steps with real buttons and a ref in place of the viewer. `navigate` writes
 * that ref, which sets off the watcher that moves the focus.
 */
import { expect, test } from 'vitest'
import { effectScope, nextTick, ref } from 'vue'
import type { Post } from '../post.ts'
import { useSiblingSteps } from './sibling-steps.ts'

/**
 * Only an element in the document can take the focus, so the buttons are appended to the body.
 */
const button = () => document.body.appendChild(document.createElement('button'))

function openAt(shownId: string, siblingIds = ['a', 'b', 'c']) {
  const shown = ref({ postId: shownId } as Post)
  const buttons = ref({ previous: button(), next: button(), close: button() })
  const steps = effectScope().run(() =>
    useSiblingSteps({
      shown: () => shown.value,
      siblings: () => siblingIds.map((postId) => ({ postId }) as Post),
      navigate: (post) => (shown.value = post),
      buttons,
    }),
  )
  if (!steps) throw new Error('no steps')
  return { shown, buttons, ...steps }
}

// The last two rows stay put: 'c' has nothing behind it, and 'elsewhere' has index -1, from where
// a plain +1 would lead to 'a'.
test.each([
  ['a', 'previous', 'a'],
  ['a', 'next', 'b'],
  ['c', 'next', 'c'],
  ['elsewhere', 'next', 'elsewhere'],
] as const)('from %s to the %s post', (from, direction, to) => {
  const { shown, step } = openAt(from)
  step(direction)
  expect(shown.value.postId).toBe(to)
})

test('the focus stays on a button that still leads somewhere', async () => {
  const { buttons, step } = openAt('a')
  buttons.value.next.focus()
  // The first tick runs the watcher, the second lets it pass its own `nextTick` and set the focus.
  const focused = async () => {
    step('next')
    await nextTick()
    await nextTick()
    return Object.entries(buttons.value).find(([, each]) => each === document.activeElement)?.[0]
  }
  // At 'b' the next button still leads to 'c'; at 'c' it leads nowhere, so the focus goes over to
  // the previous one.
  expect([await focused(), await focused()]).toEqual(['next', 'previous'])
})
