/*
 * Mounts a lane of fixed size in the page and records which tiles are requested and drawn, first
 * for one recording and then for another.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { defineComponent, h, ref } from 'vue'
import { useFilmstripTiles } from './use-filmstrip-tiles.ts'

test('a zoomed timeline loads the tiles in its middle first, and starts again for another recording', async () => {
  const asked: number[] = []
  const lane = ref<HTMLElement | null>(null)
  const source = ref('first')
  const load = async (startSec: number) => {
    asked.push(startSec)
    // The tile at 500 has no picture, and the tiles after it must still be requested.
    return startSec === 500 ? null : `${source.value} ${startSec}`
  }
  let drawn: ReturnType<typeof useFilmstripTiles>['tiles'] | undefined
  const Timeline = defineComponent(() => {
    drawn = useFilmstripTiles({
      lane,
      load: () => load,
      durationSec: () => 1000,
      view: () => ({ startSec: 600, endSec: 700 }),
      source: () => source.value,
    }).tiles
    return () => h('div', { ref: lane, style: { width: '960px', height: '54px' } })
  })
  const timeline = mount(Timeline, { attachTo: document.body })

  await vi.waitFor(() => expect(asked).toEqual([625, 500, 750, 375]))
  // Position and width are percentages of the recording: 625 of 1000 s is 62.5, and a tile of 125
  // s is 12.5 wide.
  await vi.waitFor(() => expect(drawn?.value).toMatchObject([{ src: 'first 625', left: 62.5, width: 12.5 }]))
  source.value = 'second'
  // Checked without waiting: pictures of the previous recording must be gone as soon as the source
  // changes.
  expect(drawn?.value).toEqual([])
  await vi.waitFor(() => expect(drawn?.value[0]?.src).toBe('second 625'))
  timeline.unmount()
})
