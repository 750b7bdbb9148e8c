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

/** Shows a single message if several parts fail together. */
export function useFailureToast(...parts: readonly Read<unknown>[]) {
  const { t } = useI18n()
  const toast = useKestovaToast()
  const say = useThrottleFn(() => toast.showError(t('pages.mgmt.analytics.failedToLoad')), TOAST_MS)
  for (const part of parts) onReadFailed(part, say)
}

/** The data of the dashboard and the chosen periods. Each part is loaded by itself. */
export function useDashboard() {
  const api = useManagementApi()
  const [growthDays, activeDays, retentionInterval] = [ref(30), ref(30), ref(30)]

  const analytics = useRead(api.getAdminAnalytics)
  const growth = useRead(() => api.getUserGrowth(growthDays.value), { by: () => growthDays.value })
  // No message is needed, because its card shows the failure.
  const platform = useRead(() => overwolfApi.getDashboard(PLATFORM_DAYS))
  const trends = useRead(() => api.getEngagementTrends(activeDays.value, retentionInterval.value), {
    by: () => [activeDays.value, retentionInterval.value],
  })
  // Loaded after the trends. The service calculates both from the same records, which takes long enough once.
  const headline = useRead(api.getEngagementHeadline, { isLazy: true })
  void until(() => trends.status)
    .not.toBe('loading')
    .then(headline.load)
  useFailureToast(analytics, growth, trends, headline)

  return { growthDays, activeDays, retentionInterval, analytics, headline, trends, growth, platform }
}
