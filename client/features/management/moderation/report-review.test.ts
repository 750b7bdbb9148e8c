import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { toastBus } from '../../../core/toast/toast-bus.ts'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useReportReview } from './use-report-review.ts'

const REPORT = '/api/content-reports/1'
const standing = (status: string, contentDeleted = false) => ({
  report: { reportId: '1', targetType: 'POST', status },
  reportedPost: { author: { userId: 'u1', displayName: 'okto_9' }, media: [] },
  contentDeleted,
})

test('a decision that comes too late shows what somebody else has decided', async () => {
  setActivePinia(createPinia())
  const ends = { decided: vi.fn<() => void>(), unsure: vi.fn<() => void>(), unreadable() {} }
  const { answers, calls } = fakeService({ [`GET ${REPORT}`]: standing('OPEN'), [`PATCH ${REPORT}`]: 409 })
  const review = inSetup(() => useReportReview('1', ends))
  await flushPromises()
  answers[`GET ${REPORT}`] = standing('RESOLVED')
  await review.decide('DISMISSED')
  expect([review.detail.value?.report.status, ends.decided.mock.calls.length]).toEqual(['RESOLVED', 0])
  answers[`PATCH ${REPORT}`] = {}
  await review.decide('DISMISSED')
  expect(ends.decided).toHaveBeenCalledOnce()
  const seen = calls.filter(({ body }) => body).map(({ body }) => JSON.parse(String(body)).seen.status)
  expect(seen).toEqual(['OPEN', 'RESOLVED'])
})

test.each([
  ['its author has deleted the post', standing('OPEN', true), 'The reported content is no longer available.'],
  ['somebody else has removed the post', standing('RESOLVED', true), 'Someone else has just decided on this report.'],
])('when %s meanwhile, staff are told so', async (_, now, expected) => {
  setActivePinia(createPinia())
  const told: string[] = []
  const { off } = toastBus.add.on(({ detail = '' }) => void told.push(detail))
  const { answers } = fakeService({ [`GET ${REPORT}`]: standing('OPEN'), [`PATCH ${REPORT}`]: 409 })
  const review = inSetup(() => useReportReview('1', { decided() {}, unsure() {}, unreadable() {} }))
  await flushPromises()
  answers[`GET ${REPORT}`] = now
  await review.decide('DISMISSED')
  off()
  expect(told).toEqual([expect.stringContaining(expected)])
})

test('a note counts as unsent until it went out with a sanction, and again once it is changed', async () => {
  setActivePinia(createPinia())
  fakeService({ [`GET ${REPORT}`]: standing('OPEN'), 'POST /api/moderation/users/u1/sanction': {} })
  const review = inSetup(() => useReportReview('1', { decided() {}, unsure() {}, unreadable() {} }))
  await flushPromises()
  review.note.value = 'No insults, please.'
  const isUnsent = [review.hasUnsentNote()]
  await review.sanction('WARN', null)
  isUnsent.push(review.hasUnsentNote())
  review.note.value += ' Last warning.'
  expect([...isUnsent, review.hasUnsentNote()]).toEqual([true, false, true])
})
