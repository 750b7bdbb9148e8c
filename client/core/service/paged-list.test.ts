/*
 * Checks that a list which grows page by page neither skips nor repeats entries while the stored
 * ones shift beneath it. `serviceWith` hands out `stored` itself, so a test changes the service's
 * side by editing that array and the list's side through `remove`, `add` or `discard`. Comparing
 * the two at the end shows whether paging kept up. Where timing matters, reads or deletions wait
 * for an answer that the test gives.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { inSetup } from '../../test/in-setup.ts'
import { noteBreak, noteReturn } from './connection.ts'
import type { Page, ReadResult } from './page.ts'
import { createPagedList } from './paged-list.ts'

/** A list of the service: "1", "2", … of which a test may take some away. */
function serviceWith(count: number) {
  const stored = Array.from({ length: count }, (_, index) => String(index + 1))
  const read = async (number: number, size: number): Promise<ReadResult<Page<string>>> => ({
    status: 'ok',
    data: {
      content: stored.slice(number * size, (number + 1) * size),
      page: { number, totalPages: Math.ceil(stored.length / size), totalElements: stored.length },
    },
  })
  return { stored, read }
}

test('after a deletion or an addition the next pages skip nothing and repeat nothing', async () => {
  const { stored, read } = serviceWith(45)
  const list = createPagedList({ read, idOf: (item) => item })
  await list.reload()
  list.remove('3')
  stored.splice(2, 1)
  // 19 entries are listed now. The service's page 1 would begin at "22", so "21", which has moved
  // up to page 0, must be fetched as well.
  await list.loadMore()
  expect(list.items).toEqual(stored.slice(0, 20))
  list.add('new')
  stored.unshift('new')
  // The added entry pushes "21" to the start of page 1 although it is listed already; it must not
  // appear twice.
  while (!list.state.isComplete) await list.loadMore()
  expect(list.items).toEqual(stored)
})

test('a page that failed comes by itself once the service can be reached again', async () => {
  const { stored, read } = serviceWith(25)
  let isUp = false
  const list = inSetup(() =>
    createPagedList({
      read: async (page, size) => (isUp ? read(page, size) : { status: 'error' as const }),
      idOf: (item: string) => item,
    }),
  )
  await list.loadMore()
  noteBreak()
  // Has to come before the return is noted, as the list reads again on that signal.
  isUp = true
  noteReturn()
  await flushPromises()
  expect([list.state.status, list.items]).toEqual(['done', stored.slice(0, 20)])
})

test('what others delete between two pages hides nothing of what follows', async () => {
  const { stored, read } = serviceWith(25)
  const list = createPagedList({ read, idOf: (item) => item, size: 10 })
  await list.reload()
  // Takes away "3" to "8", so "11" to "16" slide onto the first page, which was read already. The
  // list still gets them and keeps the six deleted ones: 25 listed, while the total follows the
  // service with 19.
  stored.splice(2, 6)
  while (!list.state.isComplete) await list.loadMore()
  expect([list.items.length, list.state.total]).toEqual([25, 19])
})

test('the next page waits for a deletion, and a refused one puts the entry back in its place', async () => {
  const { stored, read } = serviceWith(45)
  const list = createPagedList({ read, idOf: (item) => item })
  await list.reload()
  const answers: ((isDeleted: boolean) => void)[] = []
  const discard = (id: string) => list.discard(id, new Promise((answer) => answers.push(answer)))

  const [third, fourth] = [discard('3'), discard('4')]
  const next = list.loadMore()
  // Both entries vanish at once, before either deletion is answered, and the waiting page has
  // added nothing yet: 20 - 2 = 18.
  expect(list.items).toHaveLength(18)
  stored.splice(2, 1)
  answers[0]?.(true)
  answers[1]?.(false)
  expect(await Promise.all([third, fourth, next])).toEqual([true, false, undefined])
  while (!list.state.isComplete) await list.loadMore()
  expect(list.items).toEqual(stored)
})

test('a deletion whose answer was lost hides nothing of what follows', async () => {
  const { stored, read } = serviceWith(41)
  const list = createPagedList({ read, idOf: (item) => item })
  await list.reload()
  await list.loadMore()
  const discarding = list.discard('3', Promise.resolve(false))
  // The total drops with the entry straight away and rises again once the deletion is reported as
  // failed.
  expect(list.state.total).toBe(40)
  await discarding
  expect([list.items[2], list.state.total]).toEqual(['3', 41])
  // The service did delete the entry, whatever the answer said. Its 40 entries now fill two pages,
  // so "41" sits at the end of page 1 and a plain read of page 2 would find nothing.
  stored.splice(2, 1)
  while (!list.state.isComplete) await list.loadMore()
  expect([list.items.length, list.items.at(-1), list.state.total]).toEqual([41, '41', 40])
})

test('an answer to an older question is dropped, and a failed page is asked for again', async () => {
  const { read } = serviceWith(30)
  const answers: ((failed: boolean) => void)[] = []
  const list = createPagedList({
    idOf: (item: string) => item,
    read: async (page, size) =>
      (await new Promise<boolean>((answer) => answers.push(answer))) ? { status: 'error' } : read(page, size),
  })
  const older = list.reload()
  const newer = list.reload()
  // Passing `false` lets the read succeed. The newer reload is answered first, so the later
  // failure of the older one must not turn the status to an error.
  answers[1]?.(false)
  await newer
  answers[0]?.(true)
  await older
  expect([list.state.status, list.items.length]).toEqual(['done', 20])

  const failing = list.loadMore()
  answers[2]?.(true)
  await failing
  expect([list.state.status, list.items.length]).toEqual(['error', 20])
  const again = list.loadMore()
  answers[3]?.(false)
  await again
  expect([list.items.length, list.state.isComplete]).toEqual([30, true])
})

test('what is listed is read anew in one go, and stays when that fails', async () => {
  const { stored, read } = serviceWith(45)
  let isDown = false
  const list = createPagedList({
    idOf: (item: string) => item,
    read: async (page, size) => (isDown ? { status: 'error' } : read(page, size)),
  })
  await list.reload()
  await list.loadMore()
  stored.splice(2, 1)
  stored.unshift('new')
  isDown = true
  await list.refresh()
  // Unlike a failed next page, a failed refresh leaves even the status at "done".
  expect([list.items.length, list.items[0], list.state.status]).toEqual([40, '1', 'done'])
  isDown = false
  await list.refresh()
  // One refresh covers both pages listed so far, 40 entries, and brings in the new entry as well
  // as the deletion.
  expect(list.items).toEqual(stored.slice(0, 40))
  await list.loadMore()
  expect(list.items).toEqual(stored)
})

test('the next page comes although the list is read anew meanwhile', async () => {
  const { stored, read } = serviceWith(45)
  const list = createPagedList({ read, idOf: (item) => item })
  await list.reload()
  // The refreshes neither cancel the page under way nor add one of their own: 20 + 20 entries, in
  // order.
  await Promise.all([list.loadMore(), list.refresh(), list.refresh()])
  expect(list.items).toEqual(stored.slice(0, 40))
  await list.refresh()
  expect(list.items).toEqual(stored.slice(0, 40))
  // The same with the refresh started first; the last five entries still arrive.
  await Promise.all([list.refresh(), list.loadMore()])
  expect(list.items).toEqual(stored)
})

test('a kept list goes on behind what it shows, and leaves out what was removed', async () => {
  const { stored, read } = serviceWith(45)
  const left = createPagedList({ read, idOf: (item) => item })
  expect(left.keep()).toBeUndefined()
  await left.reload()
  // A later read can therefore bring "3" again, and the list made from the kept one has to know
  // that it was removed.
  left.remove('3') // the service doesn't know of it

  const asked: number[] = []
  const list = createPagedList({
    read: (page, size) => (asked.push(page), read(page, size)),
    idOf: (item) => item,
    kept: left.keep(),
  })
  expect([list.items, list.state]).toEqual([left.items, left.state])
  // The kept entries and state show without a single read.
  expect(asked).toEqual([])
  while (!list.state.isComplete) await list.loadMore()
  expect(list.items).toEqual(stored.filter((item) => item !== '3'))
})
