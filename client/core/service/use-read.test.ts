/*
 * Follows one `useRead` through overlapping questions, failures, a reconnection and a change. The
 * tests settle each read themselves, which lets answers come late or out of order.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, test } from 'vitest'
import { nextTick, ref } from 'vue'
import { inSetup } from '../../test/in-setup.ts'
import { noteBreak, noteReturn } from './connection.ts'
import type { ReadResult } from './page.ts'
import { useRead } from './use-read.ts'

/** A read that is answered by hand, in any order. */
function byHand() {
  // Holds the resolver of each read in the order asked, so index 0 belongs to the first question.
  const answers: ((answer: ReadResult<string>) => void)[] = []
  const read = () => new Promise<ReadResult<string>>((answer) => void answers.push(answer))
  return {
    answers,
    read,
    async answer(at: number, data?: string) {
      answers[at]!(data === undefined ? { status: 'error' } : { status: 'ok', data })
      // Lets `refresh` go on after its `await` before the test looks at the result.
      await nextTick()
    },
  }
}

// `useRead` takes the session store, which needs an active Pinia.
beforeEach(() => setActivePinia(createPinia()))

test('only the newest question counts', async () => {
  const { read, answer } = byHand()
  const id = ref(1)
  const shown = inSetup(() => useRead(read, { by: () => id.value }))
  id.value = 2
  // The watcher on `by` runs only now and asks question 2; the answer to question 1 is then
  // dropped.
  await nextTick()
  await answer(1, 'second')
  await answer(0, 'first')
  expect(shown).toMatchObject({ status: 'ok', data: 'second' })
})

test('what is shown stays while it is read anew, and when that fails', async () => {
  const { read, answer } = byHand()
  const shown = inSetup(() => useRead(read))
  await answer(0, 'old')
  void shown.refresh()
  expect(shown).toMatchObject({ status: 'ok', data: 'old' })
  await answer(1)
  expect(shown).toMatchObject({ status: 'ok', data: 'old' })
  // Unlike `refresh`, `load` empties the data and leaves the status `ok` first, so the next
  // failure shows.
  void shown.load()
  expect(shown).toMatchObject({ status: 'loading', data: undefined })
  await answer(2)
  expect(shown.status).toBe('error')
})

test('a failed read is tried again once the service is back', async () => {
  const { read, answer } = byHand()
  const shown = inSetup(() => useRead(read))
  await answer(0)
  noteBreak()
  noteReturn()
  expect(shown.status).toBe('loading')
  await answer(1, 'there')
  expect(shown.data).toBe('there')
})

test('what a change has answered is not undone by a read that began before it', async () => {
  const { answers, read, answer } = byHand()
  const shown = inSetup(() => useRead(read))
  await answer(0, 'old')
  void shown.refresh()
  shown.put('changed')
  await answer(1, 'old')
  // `put` found question 2 unanswered and asked a third, so the answer `old` no longer counts.
  expect([shown.data, answers.length]).toEqual(['changed', 3])
  await answer(2, 'changed, and more')
  expect(shown.data).toBe('changed, and more')
})
