import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import LatePart from './LatePart.vue'

const open = (props: { isKnown: boolean; isShown: boolean }) =>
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

  const second = open({ isKnown: false, isShown: false })
  expect(heightNow(second)).toBe(70)
  await second.setProps({ isKnown: true }) // the player has none any more
  second.unmount()
  expect(heightNow(open({ isKnown: false, isShown: false }))).toBeFalsy()
})
