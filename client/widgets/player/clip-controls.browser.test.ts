/*
 * Operates the control bar of a clip player by keyboard and mouse, with the bar and the player
 * wired together as in a page. `showBar` mounts both and returns the player, so a test can press
 * something in the bar and read the result from `clip`.
 */
import { mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { defineComponent, h, shallowRef } from 'vue'
import '../../style.css'
import { testI18n } from '../../test/i18n.ts'
import ClipControlBar from './ClipControlBar.vue'
import { useClipPlayer, type ClipPlayer } from './use-clip-player.ts'

let unmount = () => {}
afterEach(() => unmount())

/** Shows the controls of a small clip, and a button beside them. */
function showBar() {
  // Set while `mount` runs the component's setup, so it has its value by the time `showBar`
  // returns.
  let clip!: ClipPlayer
  const onBeside = vi.fn<() => void>()
  const Screen = defineComponent(() => {
    const video = shallowRef<HTMLVideoElement | null>(null)
    clip = useClipPlayer(video)
    return () => [
      h('div', { style: 'overflow:hidden;position:relative;width:600px;height:300px;display:flex;align-items:end' }, [
        h('video', { ref: video }),
        h(ClipControlBar, { clip, style: 'width:600px' }),
      ]),
      h('button', { onClick: onBeside }, 'Another clip'),
    ]
  })
  const shown = mount(Screen, { attachTo: document.body, global: { plugins: [testI18n(), createPinia()] } })
  unmount = () => shown.unmount()
  return { clip, onBeside }
}

const focused = () => document.activeElement?.getAttribute('aria-label') ?? document.activeElement?.textContent?.trim()
const focusMovesTo = (name: string) => vi.waitFor(() => expect(focused()).toBe(name))

test('the speed can be chosen by keyboard alone', async () => {
  const { clip } = showBar()
  page.getByLabelText('Video settings').element().focus()
  await userEvent.keyboard('{Enter}')
  // The item's label and its current value are separate pieces of text, which run together here
  // without a space.
  await focusMovesTo('Playback speed1x')
  await userEvent.keyboard('{Enter}')
  await focusMovesTo('1x')
  // The list opens at the current speed, 1x, and the next one down is 1.5x.
  await userEvent.keyboard('{ArrowDown}{Enter}')
  await focusMovesTo('Video settings')
  expect(clip.playbackRate).toBe(1.5)
})

test('a click beside the open menu closes it, and presses nothing else', async () => {
  const { onBeside } = showBar()
  await page.getByLabelText('Video settings').click()
  const beside = page.getByRole('button', { name: 'Another clip' })
  await beside.click()
  // The first click is used up by closing the menu, so the button beside it counts no press.
  expect([document.querySelector('[role="menu"]'), onBeside.mock.calls.length]).toEqual([null, 0])
  await new Promise((later) => setTimeout(later, 100))
  // With the menu closed, the same click has to get through again.
  await beside.click()
  expect(onBeside).toHaveBeenCalledTimes(1)
})
