/*
 * Measures the room that a part takes before its content is there: first from a height stored in
 * `localStorage`, then from its own content, drawn early but inert. The visits in the first test
 * build on each other through that storage, so their order matters.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import LatePart from './LatePart.vue'

const open = (props: { isKnown: boolean; isShown: boolean; firstPx?: number; isDrawableEarly?: boolean }) =>
  mount(LatePart, {
    attachTo: document.body,
    props: { name: 'test', ...props },
    slots: { default: '<p style="height: 70px">First steps</p>' },
  })
const heightNow = (part: ReturnType<typeof open>) => (part.element as HTMLElement).offsetHeight

test('a part that comes late gets the room that it took on the last visit', async () => {
  const first = open({ isKnown: true, isShown: true })
  await vi.waitFor(() => expect(localStorage.getItem('kestova.height.test')).toBe('70'))
  first.unmount()

  // The failed visit comes first because it must leave the stored height for the next one. The
  // second learns that there is nothing to show, which removes it.
  for (const hasFailed of [true, false]) {
    const next = open({ isKnown: false, isShown: false })
    expect(heightNow(next)).toBe(70)
    // Nobody can tell whether the player still has it; then it turns out that they don't.
    await next.setProps({ isKnown: true, hasFailed })
    next.unmount()
  }
  expect(heightNow(open({ isKnown: false, isShown: false }))).toBeFalsy()
})

test('one that can be drawn before it is known takes exactly its room on the first visit', () => {
  localStorage.clear()
  const part = open({ isKnown: false, isShown: false, firstPx: 50, isDrawableEarly: true })
  expect([heightNow(part), part.find('[inert] p').exists()]).toEqual([70, true])
})
