/*
 * Checks that overlapping loads settle by the order they were asked, not answered, and what a
 * failure leaves behind. `byHand` collects the resolvers of each read, and since `load` calls
 * `read` at once, `answers[n]` belongs to the nth load.
 */
import { expect, test } from 'vitest'
import { useLatestRead } from './latest-read.ts'

/** Reads that are answered by hand, in any order. */
function byHand() {
  const answers: { succeed: (data: string) => void; fail: (error: Error) => void }[] = []
  const read = () => new Promise<string>((succeed, fail) => void answers.push({ succeed, fail }))
  return { answers, read }
}

test('a late answer, or failure, of an earlier question changes nothing', async () => {
  const { answers, read } = byHand()
  const latest = useLatestRead(read)
  const loads = [latest.load(), latest.load(), latest.load()]
  answers[2]!.succeed('third')
  await loads[2]
  answers[0]!.succeed('first')
  // The load swallows this rejection, so `Promise.all` below still resolves.
  answers[1]!.fail(new Error('late'))
  await Promise.all(loads)
  expect(latest).toMatchObject({ data: 'third', status: 'done' })
})

test.each([
  [false, undefined],
  [true, 'old'],
])('after a failure, keeping the old answer: %s', async (keeps, data) => {
  const { answers, read } = byHand()
  const latest = useLatestRead(read, { keeps })
  const first = latest.load()
  answers[0]!.succeed('old')
  await first
  const second = latest.load()
  answers[1]!.fail(new Error('down'))
  await second
  expect(latest).toMatchObject({ data, status: 'error' })
})
