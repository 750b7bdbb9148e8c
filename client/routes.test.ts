/*
 * Mounts the real route table on a fake service and moves between two pages of one kind, comparing
 * the calls that each move brings about. vue-router keeps the component instance when only a
 * parameter changes, so a page that loads in its set-up alone would ask for nothing on the second
 * move.
 */
import { createHead } from '@unhead/vue/client'
import { flushPromises, mount } from '@vue/test-utils'
import { createPinia } from 'pinia'
import { expect, test } from 'vitest'
import { createMemoryHistory, createRouter, RouterView } from 'vue-router'
import { routes } from './routes.ts'
import { fakeService } from './test/fakes.ts'
import { testI18n } from './test/i18n.ts'

test.each([
  '/activities',
  '/careers',
  '/clips/shared',
  '/games/external',
  '/hashtag',
  '/playlists',
  '/resources',
  '/reviews',
])('a link from one page below %s to another asks for all that the other one shows', async (place) => {
  const { calls } = fakeService({})
  const router = createRouter({ history: createMemoryHistory(), routes: [...routes] })
  mount(RouterView, { global: { plugins: [router, createPinia(), testI18n(), createHead()] } })

  async function askedFor(id: string) {
    // Counted before the move, so that earlier calls stay out of the comparison.
    const before = calls.length
    await router.push(`${place}/${id}`)
    await flushPromises()
    const asked = calls.slice(before).filter(({ name }) => name.includes(id))
    // With the id replaced, the lists of both pages can be equal.
    return asked.map(({ name }) => name.replace(id, 'id'))
  }
  const asked = await askedFor('first')
  // Without this, a page that asks for nothing at all would pass.
  expect(asked).not.toEqual([])
  expect(await askedFor('second')).toEqual(asked)
})
