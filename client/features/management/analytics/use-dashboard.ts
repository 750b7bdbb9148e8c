import { until, useThrottleFn } from '@vueuse/core'
import { ref } from 'vue'
import { useI18n } from 'vue-i18n'
import { useRead, type Read } from '../../../core/service/use-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useManagementApi } from '../api/management-api.ts'
import { onReadFailed } from '../frame/on-read-failed.ts'
import { overwolfApi } from './overwolf-api.ts'

const PLATFORM_DAYS = 90
const TOAST_MS = 3000

/** Parts that fail together say so in one notice. */
export function useFailureToast(...parts: readonly Read<unknown>[]) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const say = useThrottleFn(() => toast.showError(t('pages.mgmt.analytics.failedToLoad')), TOAST_MS)
  for (const part of parts) onReadFailed(part, say)
}

/** What the dashboard shows, each part read for itself, and the windows that are chosen. */
export function useDashboard() {
  const api = useManagementApi()
  const [growthDays, activeDays, retentionInterval] = [ref(30), ref(30), ref(30)]

  const analytics = useRead(api.getAdminAnalytics)
  const growth = useRead(() => api.getUserGrowth(growthDays.value), { by: () => growthDays.value })
  // Its box says itself what is wrong.
  const platform = useRead(() => overwolfApi.getDashboard(PLATFORM_DAYS))
  const trends = useRead(() => api.getEngagementTrends(activeDays.value, retentionInterval.value), {
    by: () => [activeDays.value, retentionInterval.value],
  })
  // Both are counted from the same records, which takes the service long enough once.
  const headline = useRead(api.getEngagementHeadline, { isLazy: true })
  void until(() => trends.status)
    .not.toBe('loading')
    .then(headline.load)
  useFailureToast(analytics, growth, trends, headline)

  return { growthDays, activeDays, retentionInterval, analytics, headline, trends, growth, platform }
}
