/*
 * Mounts the real dashboard in a browser against a fake service and follows one card from failure
 * to recovery. The growth request first fails with 503, then its answer is replaced and the retry
 * button loads it. After that the test checks the chart's pixels, its text for screen readers and
 * its control by keyboard.
 */
import { createPinia } from 'pinia'
import { afterEach, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { createApp } from 'vue'
import '../../../style.css'
import { fakeService } from '../../../test/fakes.ts'
import { testI18n } from '../../../test/i18n.ts'
import ManagementAnalyticsDashboard from './ManagementAnalyticsDashboard.vue'

/**
 * Replaced once the app is mounted, so that the clean-up also works if a test fails before that.
 */
let leave = () => {}
afterEach(() => {
  leave()
  vi.unstubAllGlobals()
})

test('a part that has failed can be loaded again, and its chart shows each day, also to screen readers', async () => {
  const growth = 'GET /api/management/analytics/user-growth?days=30'
  // The key includes the query, so it must match the period of 30 days with which the dashboard
  // starts.
  const { answers } = fakeService({ [growth]: 503 })
  const app = createApp(ManagementAnalyticsDashboard).use(testI18n()).use(createPinia())
  app.mount(document.body.appendChild(document.createElement('div')))
  leave = () => app.unmount()

  const section = page.getByRole('region', { name: 'User Growth' })
  await expect.element(section.getByText("Couldn't load these numbers right now.")).toBeVisible()
  // Must be set before the click, because the retry sends the same request again. The new users
  // add up to 4 + 3 = 7, hence '+7 in 2 days'.
  answers[growth] = {
    points: [
      { date: '2026-12-30', totalUsers: 1200, newUsers: 4 },
      { date: '2026-12-31', totalUsers: 1203, newUsers: 3 },
    ],
    providers: [],
  }
  await section.getByRole('button', { name: 'Retry' }).click()
  await expect.element(section.getByText('+7 in 2 days')).toBeVisible()

  const chart = section.getByRole('slider', { name: 'User Growth' })
  await expect.element(chart).toHaveAttribute('aria-valuetext', 'Dec 31, Registered Users: 1,203')
  const canvas = chart.element().querySelector('canvas')!
  // A new canvas consists of zeros only, so one value above zero proves that something was drawn.
  const isDrawn = () =>
    canvas
      .getContext('2d')!
      .getImageData(0, 0, canvas.width, canvas.height)
      .data.some((value) => value > 0)
  // Drawing may come later than the text, so the check is repeated until it passes.
  await vi.waitFor(() => expect(isDrawn()).toBe(true))
  chart.element().focus()
  // The chart starts at the last day, so one step to the left leads to Dec 30.
  await userEvent.keyboard('{ArrowLeft}')
  await expect.element(chart).toHaveAttribute('aria-valuetext', 'Dec 30, Registered Users: 1,200')
  await expect.element(chart.getByText('+4 new that day')).toBeVisible()
})
