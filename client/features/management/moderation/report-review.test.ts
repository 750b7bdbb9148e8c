import { flushPromises } from '@vue/test-utils'
import { createPinia, setActivePinia } from 'pinia'
import { expect, test, vi } from 'vitest'
import { fakeService } from '../../../test/fakes.ts'
import { inSetup } from '../../../test/in-setup.ts'
import { useReportReview } from './use-report-review.ts'

const REPORT = '/api/content-reports/1'
const standing = (status: string) => ({ report: { reportId: '1', targetType: 'POST', status }, contentDeleted: false })

test('who decides sees first what somebody else has decided', async () => {
  setActivePinia(createPinia())
  const ends = { decided: vi.fn<() => void>(), unsure: vi.fn<() => void>(), unreadable() {} }
  const { answers, count } = fakeService({ [`GET ${REPORT}`]: standing('OPEN'), [`PATCH ${REPORT}`]: {} })
  const review = inSetup(() => useReportReview('1', ends))
  await flushPromises()
  answers[`GET ${REPORT}`] = standing('RESOLVED')
  await review.decide('DISMISSED')
  expect([count(`PATCH ${REPORT}`), review.detail.value?.report.status]).toEqual([0, 'RESOLVED'])
  await review.decide('DISMISSED')
  expect([count(`PATCH ${REPORT}`), ends.decided.mock.calls.length]).toEqual([1, 1])
})
