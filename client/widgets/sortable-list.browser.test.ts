/*
 * Drives a sortable list of 30 items in a low scroller, first with arrow keys and then with
 * synthetic touch events, and reads the order back from the rendered rows. The list holds no order
 * of its own here: each update it emits is put back into its props. The drag starts from the order
 * that the key presses left, so the two halves can't be swapped.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import '../style.css'
import KestovaSortableList from './KestovaSortableList.vue'

test('items can be sorted with the keys and by dragging, which scrolls a long list', async () => {
  const items = Array.from({ length: 30 }, (_, index) => `item ${index}`)
  const scroller = document.createElement('div')
  scroller.style.cssText = 'height: 200px; width: 300px; padding: 16px; overflow-y: auto'
  document.body.append(scroller)
  const shown = mount(KestovaSortableList<string>, {
    attachTo: scroller,
    props: {
      modelValue: items,
      'onUpdate:modelValue': (modelValue: readonly string[]) => shown.setProps({ modelValue }),
      itemKey: (item: string) => item,
      handleLabel: (item: string) => `Move ${item}`,
      group: 'lists',
    },
    slots: { default: ({ item }: { item: string }) => item },
  })
  const texts = () => shown.findAll('li').map((row) => row.text())
  const handleOf = (item: string) => shown.get<HTMLElement>(`[aria-label="Move ${item}"]`).element

  handleOf('item 2').focus()
  await userEvent.keyboard('{ArrowUp}{ArrowUp}{ArrowUp}')
  expect(texts().slice(0, 3)).toEqual(['item 2', 'item 0', 'item 1'])
  expect(document.activeElement).toBe(handleOf('item 2'))
  expect(shown.get('[role="status"]').text()).toBe('1 / 30')
  expect(shown.emitted('pass')).toEqual([['item 2', -1]]) // the third press moves the item out of the list

  // Measured once, while the item stands first. The moves below are distances from this place,
  // even after the list has scrolled.
  const { x, y } = handleOf('item 2').getBoundingClientRect()
  // Moves and the release go to the document, as the finger leaves the handle during a drag; only
  // the press needs the handle itself.
  const press = (type: string, dy: number, target: EventTarget = document) =>
    target.dispatchEvent(
      new PointerEvent(type, {
        bubbles: true,
        pointerType: 'touch',
        clientX: x + 5,
        clientY: y + dy,
        cancelable: true,
      }),
    )
  press('pointerdown', 5, handleOf('item 2'))
  press('pointermove', 60)
  let moves = 0
  await vi.waitFor(() => {
    press('pointermove', 185 + (++moves % 2)) // a finger never rests completely still
    // Equal only when the scroller has reached its very end.
    expect(scroller.scrollTop + scroller.clientHeight).toBe(scroller.scrollHeight)
    expect(texts().at(-1)).toBe('item 2')
  })
  press('pointerup', 185)
  // The rows already show the new order during the drag, while the model is checked after the
  // release.
  await vi.waitFor(() => expect(shown.props('modelValue').at(-1)).toBe('item 2'))
  expect(texts()).toEqual(shown.props('modelValue'))
  shown.unmount()
  scroller.remove()
})
