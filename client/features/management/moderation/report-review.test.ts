import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useReportReview } from './use-report-review.ts'

const REPORT = '/api/content-reports/1'
const standing = (status: string) => ({ report: { reportId: '1', targetType: 'POST', status }, contentDeleted: false })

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
