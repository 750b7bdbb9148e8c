/*
 * Checks widgets that hold back part of their content: a video that loads near the window, a list
 * that loads more at its end, and a carousel that shows a page at a time. Each test mounts its
 * widget on the page and adds the unmounting to a shared list, which the hook empties afterwards.
 * To show that something does not load, the tests wait a fixed time; what should happen is polled
 * for.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { h, ref } from 'vue'
import '../style.css'
import { testI18n } from '../test/i18n.ts'
import { recordVideo } from '../test/record-video.ts'
import InfiniteScroll from './InfiniteScroll.vue'
import KestovaCarousel from './KestovaCarousel.vue'
import KestovaVideo from './KestovaVideo.vue'

const unmounts: (() => void)[] = []
// `splice(0)` empties the list as it hands it over, so nothing is unmounted twice. Clearing the
// body also removes what a test added by hand, such as the tall spacer.
afterEach(() => {
  for (const unmount of unmounts.splice(0)) unmount()
  document.body.replaceChildren()
})

test('a video loads when it comes near the window, and replaces its placeholder', async () => {
  const src = await recordVideo()
  const tile = mount({ render: () => h(KestovaVideo, { src }) }, { attachTo: document.body })
  unmounts.push(() => tile.unmount())
  // No `await` lies between mounting and this, so the tile is already 3000 px down when the
  // browser first lays out the page.
  document.body.prepend(Object.assign(document.createElement('div'), { style: 'height: 3000px' }))
  const video = () => tile.find('video')
  await new Promise((resolve) => setTimeout(resolve, 200))
  expect(video().exists()).toBe(false)

  window.scrollTo(0, 3000)
  await vi.waitFor(() => expect(video().classes()).not.toContain('opacity-0'))
  // The width stays 0 until the browser has read the video's metadata, so this proves that the
  // file really loaded.
  expect((video().element as HTMLVideoElement).videoWidth).toBeGreaterThan(0)
})

const block = (height: number) => h('div', { style: { height: `${height}px` } })

test('a list loads more when one jump leads past its end', async () => {
  const load = vi.fn<() => void>()
  const list = mount(
    {
      render: () =>
        h('div', { style: 'height: 300px; overflow-y: auto' }, [
          h(InfiniteScroll, { onLoad: load }, () => block(3000)),
          block(3000),
        ]),
    },
    { attachTo: document.body, global: { plugins: [testI18n()] } },
  )
  unmounts.push(() => list.unmount())
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(load).not.toHaveBeenCalled()
  // The browser limits this to 5700, the 6000 px of content less the 300 px view. The list's end
  // at 3000 px is then 2700 px above the view, without ever having been in it.
  list.element.scrollTop = 6000
  await vi.waitFor(() => expect(load).toHaveBeenCalled())
})

test('a list loads until it fills the visible area', async () => {
  const rows = ref(1)
  const list = mount(
    {
      // Each load adds 100 px. Loading may go on up to nine rows, so stopping at five is due to
      // the filled view, not to a lack of rows.
      render: () =>
        h('div', { style: 'height: 300px; overflow-y: auto' }, [
          h(InfiniteScroll, { hasMore: rows.value < 9, onLoad: () => (rows.value += 1) }, () =>
            block(rows.value * 100),
          ),
        ]),
    },
    { attachTo: document.body, global: { plugins: [testI18n()] } },
  )
  unmounts.push(() => list.unmount())
  await vi.waitFor(() => expect(rows.value).toBe(5)) // the end is then more than 100 px below the view
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(rows.value).toBe(5)
})

const current = () => document.querySelector('[aria-current]')?.getAttribute('aria-label')

test('a carousel is paged with keys and buttons, and shows the focused card', async () => {
  await page.viewport(800, 600)
  const carousel = mount(
    {
      // Five items, two at a time, make three pages: a and b, c and d, then e. As it isn't
      // circular, the buttons are disabled at either end.
      render: () =>
        h(
          KestovaCarousel<string>,
          { items: ['a', 'b', 'c', 'd', 'e'], numVisible: 2, numScroll: 2, circular: false },
          { item: ({ data }: { data: string }) => h('button', data) },
        ),
    },
    { attachTo: document.body, global: { plugins: [testI18n()] } },
  )
  unmounts.push(() => carousel.unmount())
  await vi.waitFor(() => expect(current()).toBe('Go to page 1'))
  await expect.element(page.getByRole('button', { name: 'Previous items' })).toBeDisabled()

  // Gives the carousel the key presses. The corner is clicked because the middle could hit a card.
  await page.getByRole('group', { name: 'Carousel' }).click({ position: { x: 1, y: 1 } })
  await userEvent.keyboard('{ArrowRight}')
  expect(current()).toBe('Go to page 2')
  await page.getByRole('button', { name: 'Next items' }).click()
  expect(current()).toBe('Go to page 3')
  await expect.element(page.getByRole('button', { name: 'Next items' })).toBeDisabled()

  // Card "a" is on the first page while the third is shown, so focusing it has to page back.
  carousel
    .findAll('button')
    .find((button) => button.text() === 'a')
    ?.element.focus()
  await vi.waitFor(() => expect(current()).toBe('Go to page 1'))
})
