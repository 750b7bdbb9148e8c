/*
 * Tests table, pager and numbered list together, on 21 clips kept in a local variable that takes
 * the place of a server. Each deletion shortens that variable and loads the list again, so rows,
 * totals and pages all follow from one source. The width of the viewport decides between table and
 * cards, so each test sets it before it opens the clips.
 */
import { mount } from '@vue/test-utils'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { defineComponent, h } from 'vue'
import '../style.css'
import { useNumberedList } from '../core/service/numbered-list.ts'
import { testI18n } from '../test/i18n.ts'
import KestovaPager from './KestovaPager.vue'
import KestovaTable from './KestovaTable.vue'

interface Clip {
  readonly id: string
  readonly title: string
  readonly likes: number
}

let unmount = () => {}
afterEach(() => unmount())

/** A table of 21 clips, ten on a page, which can be deleted one by one or together. */
function openClips() {
  // Ids count from 0 and titles from 1: the clip with the id "2" is "Clip 3" and has 1202 likes.
  let stored = Array.from({ length: 21 }, (_, index): Clip => ({
    id: `${index}`,
    title: `Clip ${index + 1}`,
    likes: 1200 + index,
  }))
  const Page = defineComponent(() => {
    const list = useNumberedList<Clip>({
      size: 10,
      read: async (at, size) => {
        // Pages count from 0. A page past the end yields no clips but still the true number of
        // pages: with 10 clips left, page 1 is empty and `totalPages` is 1.
        const content = stored.slice(at * size, (at + 1) * size)
        const place = { number: at, totalPages: Math.ceil(stored.length / size), totalElements: stored.length }
        return { status: 'ok', data: { content, page: place } }
      },
    })
    list.load()
    function remove(ids: readonly string[]) {
      stored = stored.filter(({ id }) => !ids.includes(id))
      // Returns the promise of the load, so that whoever runs the action can wait until the rows
      // are up to date.
      return list.load()
    }
    return () => [
      h(
        KestovaTable<Clip, 'title' | 'likes'>,
        {
          label: 'Clips',
          rows: list.items,
          columns: [
            { key: 'title', label: 'Clip', value: ({ title }) => title },
            { key: 'likes', label: 'Likes', value: ({ likes }) => likes, kind: 'number' },
          ],
          idOf: ({ id }) => id,
          status: list.status,
          empty: 'No clips',
          selection: {
            all: 'Select all',
            one: 'Select clip',
            count: (count) => `${count} selected`,
            clear: 'Clear selection',
          },
          actions: ({ id }) => [
            { key: 'view', label: 'View', run: () => {} },
            { key: 'delete', label: 'Delete', danger: true, run: () => remove([id]) },
          ],
          selected: list.selected,
          'onUpdate:selected': (ids: string[]) => (list.selected = ids),
        },
        {
          filters: () => h('input', { 'aria-label': 'Search' }),
          selected: () => h('button', { onClick: () => remove(list.selected) }, 'Delete selected'),
        },
      ),
      h(KestovaPager, {
        total: list.total,
        size: list.size,
        page: list.page,
        'onUpdate:page': (next: number) => (list.page = next),
      }),
    ]
  })
  const shown = mount(Page, { attachTo: document.body, global: { plugins: [testI18n()] } })
  unmount = () => shown.unmount()
}

const deletionOf = (clip: string) => page.getByRole('row', { name: clip }).getByRole('button', { name: 'Delete' })
/**
 * Without `exact`, a name would also match longer ones that contain it, as "Select clip: Clip 1"
 * does "Select clip: Clip 10".
 */
const box = (name: string) => page.getByRole('checkbox', { name, exact: true })

test('a selection applies to its page only, and shows its buttons', async () => {
  await page.viewport(1280, 800)
  openClips()
  await box('Select clip: Clip 2').click()
  // One of ten rows is selected, so the box above them is neither on nor off.
  await expect.element(box('Select all')).toHaveAttribute('aria-checked', 'mixed')
  await expect.element(page.getByRole('toolbar', { name: '1 selected' })).toBeInViewport()

  await page.getByRole('button', { name: 'Next page' }).click()
  await expect.element(page.getByRole('rowheader', { name: 'Clip 11' })).toBeVisible()
  // The selection of the first page must not count on the second one, where a deletion would
  // otherwise hit a row that is out of sight.
  await expect.element(box('Select all')).not.toBeChecked()
  expect(page.getByRole('toolbar').elements()).toEqual([])

  await box('Select all').click()
  await page.getByRole('button', { name: 'Delete selected' }).click()
  // Clips 11 to 20 are gone. Of the 11 that remain, the second page holds just one, "Clip 21".
  await expect.element(page.getByRole('status')).toHaveTextContent('11–11 of 11')
  // The last page disappears with its last clip, but the focus stays on the page.
  await box('Select all').click()
  // Pressed by keyboard, so that the focus is on a button that disappears together with the
  // selection.
  page.getByRole('button', { name: 'Delete selected' }).element().focus()
  await userEvent.keyboard('{Enter}')
  await expect.element(page.getByRole('rowheader', { name: 'Clip 10' })).toBeVisible()
  // Without a new place for the focus it would fall back to the body, and a keyboard user would
  // have to start from the top.
  await vi.waitFor(() => expect(document.activeElement?.getAttribute('aria-label')).toBe('Select all'))
  // The ten clips left fit on one page, so there is nothing to page through.
  expect(page.getByRole('navigation').elements()).toEqual([])
})

test('the second click of a double click does not delete the next row', async () => {
  await page.viewport(1280, 800)
  openClips()
  await expect.element(deletionOf('Clip 2 ')).toBeVisible()
  // A browser counts quick clicks in `detail`, so 2 marks the second click of a double click.
  // After a first click has removed a row, the next one may have moved under the pointer.
  deletionOf('Clip 2 ')
    .element()
    .dispatchEvent(new MouseEvent('click', { detail: 2 }))
  await deletionOf('Clip 3 ').click()
  // 21 - 1 = 20: only the ordinary click on "Clip 3" has deleted something.
  await expect.element(page.getByRole('status')).toHaveTextContent('1–10 of 20')
  await expect.element(deletionOf('Clip 2 ')).toBeVisible()
})

test('on a phone the rows are cards, with their actions in a menu', async () => {
  await page.viewport(360, 800)
  openClips()
  const card = page.getByRole('listitem').filter({ hasText: 'Clip 3' })
  // A card has no header row, so the label of the column stands beside the value.
  await expect.element(card).toHaveTextContent('Clip 3Likes1,202')
  expect(page.getByRole('table').elements()).toEqual([])
  await card.getByRole('button', { name: 'Actions: Clip 3' }).click()
  await page.getByRole('menuitem', { name: 'Delete' }).click()
  await expect.element(page.getByRole('status')).toHaveTextContent('1–10 of 20')
  await expect.element(card).not.toBeInTheDocument()
  // A greater width would mean that something sticks out and the page scrolls sideways.
  expect(document.documentElement.scrollWidth).toBe(360)
})
