import { useThrottleFn } from '@vueuse/core'
import { ref, watch } from 'vue'
import { useI18n } from 'vue-i18n'
import { useLatestRead } from '../../../core/service/latest-read.ts'
import { useKestovaToast } from '../../../core/toast/use-kestova-toast.ts'
import { useManagementApi } from '../api/management-api.ts'
import { overwolfApi } from './overwolf-api.ts'

const PLATFORM_DAYS = 90
const TOAST_MS = 3000

/** Parts that fail together say so in one notice. */
export function useFailureToast() {
  const { t } = useI18n()
  const toast = useKestovaToast()
  return useThrottleFn(() => toast.showError(t('pages.mgmt.analytics.failedToLoad')), TOAST_MS)
}

/** What the dashboard shows, each part read for itself, and the windows that are chosen. */
export function useDashboard() {
  const api = useManagementApi()
  const onFailure = useFailureToast()
  const [growthDays, activeDays, retentionInterval] = [ref(30), ref(30), ref(30)]

  const analytics = useLatestRead(api.getAdminAnalytics, { onFailure })
  const headline = useLatestRead(api.getEngagementHeadline, { onFailure })
  const trends = useLatestRead(() => api.getEngagementTrends(activeDays.value, retentionInterval.value), {
    keeps: true,
    onFailure,
  })
  const growth = useLatestRead(() => api.getUserGrowth(growthDays.value), { onFailure })
  // Its box says itself what is wrong.
  const platform = useLatestRead(() => overwolfApi.getDashboard(PLATFORM_DAYS))

  void analytics.load()
  void growth.load()
  void platform.load()
  // Both are counted from the same records, which takes the service long enough once.
  void trends.load().then(headline.load)
  watch(growthDays, growth.load)
  watch([activeDays, retentionInterval], trends.load)

  return { growthDays, activeDays, retentionInterval, analytics, headline, trends, growth, platform }
}
