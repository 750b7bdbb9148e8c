/*
 * Drives a numbered list against 45 stored entries, in pages of 20 unless a test changes the size.
 * Every read waits in `questions` until the test answers it, so answers can come late, out of
 * order or as failures. `shown` sums up status, page number, first entry and count of selected
 * ids, which most tests compare after the last answer.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { inSetup } from '../../test/in-setup.ts'
import { useNumberedList } from './numbered-list.ts'
import type { Page, ReadResult } from './page.ts'

/** 45 entries, "0" to "44", whose questions a test answers in the order it likes. */
function openList() {
  const stored = Array.from({ length: 45 }, (_, index) => String(index))
  const questions: { text: string; answer: (ok?: boolean) => Promise<unknown> }[] = []
  const state = ref('open')
  const read = (page: number, size: number, search: string) =>
    new Promise<ReadResult<Page<string>>>((resolve) => {
      questions.push({
        text: [page, search, state.value].join(' '),
        // Cuts the page from what is stored at the moment of answering, and flushes so that the
        // list has taken it in, or asked a follow-up question, before the test goes on.
        answer(ok = true) {
          const content = stored.slice(page * size, (page + 1) * size)
          const place = { number: page, totalPages: Math.ceil(stored.length / size), totalElements: stored.length }
          resolve(ok ? { status: 'ok', data: { content, page: place } } : { status: 'error' })
          return flushPromises()
        },
      })
    })
  const list = inSetup(() => useNumberedList({ read, filters: [state] }))
  return { stored, questions, state, list, shown: () => [list.status, list.page, list.items[0], list.selected.length] }
}

test('only the newest question counts, and its answer ends the selection', async () => {
  const { questions, list, shown } = openList()
  list.load()
  await questions[0]?.answer()
  list.selected = ['3']
  // The page number moves as soon as it is set, so the second step counts from 1 and asks for page
  // 2.
  list.page += 1
  list.page += 1
  await questions[2]?.answer()
  await questions[1]?.answer()
  expect(shown()).toEqual(['done', 2, '40', 0])
})

test('a page that was emptied gives way to the last one there is', async () => {
  const { stored, questions, list, shown } = openList()
  list.page = 2
  await questions[0]?.answer()
  stored.length = 20
  list.load()
  // Page 2 is now empty and 20 entries fill one page, so the list itself asks for page 0; that is
  // the third question.
  await questions[1]?.answer()
  await questions[2]?.answer()
  expect([...shown(), list.total]).toEqual(['done', 0, '0', 0, 20])
})

test('when a page fails, the one before stays with its number, and the next try asks for the same', async () => {
  const { questions, list, shown } = openList()
  list.load()
  await questions[0]?.answer()
  list.page = 1
  await questions[1]?.answer(false)
  expect(shown()).toEqual(['error', 0, '0', 0])
  list.load()
  await questions[2]?.answer()
  expect(shown()).toEqual(['done', 1, '20', 0])
})

test('when a filter fails, nothing stays that it may not let through', async () => {
  const { questions, state, list } = openList()
  list.load()
  await questions[0]?.answer()
  state.value = 'over'
  // Filter watchers run on the next flush; before it there is no second question to answer.
  await flushPromises()
  await questions[1]?.answer(false)
  expect([list.status, list.items, list.total]).toEqual(['error', [], 0])
})

test('a filter or a search begins at the first page, the search once the typing rests', async () => {
  vi.useFakeTimers()
  const { questions, state, list } = openList()
  list.page = 2
  await questions[0]?.answer()
  state.value = 'over'
  await vi.advanceTimersByTimeAsync(0)
  // Each text comes 200 ms after the one before and restarts the wait of 300 ms, so only the last
  // is asked for, trimmed.
  for (const text of ['c', 'cu', 'cup ']) {
    list.search = text
    await vi.advanceTimersByTimeAsync(200)
  }
  await vi.advanceTimersByTimeAsync(300)
  expect(questions.map(({ text }) => text)).toEqual(['2  open', '0  over', '0 cup over'])
})

test('with another size, the first entry shown is still there, however quickly the next size follows', async () => {
  const { questions, list, shown } = openList()
  list.page = 1
  await questions[0]?.answer()
  // Page 1 of 20 begins at entry 20. Both sizes are reckoned from that shown page, not from the
  // pending one: 20 / 40 gives page 0, then 20 / 10 gives page 2, which begins at "20" again.
  list.size = 40
  list.size = 10
  await questions[2]?.answer()
  expect(shown()).toEqual(['done', 2, '20', 0])
})

test('a size that fails leaves the one that shows, and the next try asks for it again', async () => {
  const { questions, list, shown } = openList()
  list.page = 1
  await questions[0]?.answer()
  list.size = 10
  await questions[1]?.answer(false)
  // Number and size fall back together to the shown page, while page 2 of 10 stays noted for the
  // next load.
  expect([...shown(), list.size]).toEqual(['error', 1, '20', 0, 20])
  list.load()
  await questions[2]?.answer()
  expect([...shown(), list.size]).toEqual(['done', 2, '20', 0, 10])
})
