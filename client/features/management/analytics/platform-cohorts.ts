import { addDays, addMonths } from '../../../core/time/day.ts'
import type { OverwolfDashboard } from './overwolf-api.ts'

/** The platform groups new users by the day, week or month in which they installed the app. */
const COHORTS = {
  7: { list: 'd7', endOf: (day: string) => addDays(day, 1) },
  14: { list: 'd14', endOf: (day: string) => addDays(day, 7) },
  30: { list: 'd30', endOf: (day: string) => addMonths(day, 1) },
} as const

const isReported = (interval: number): interval is keyof typeof COHORTS => interval in COHORTS

/**
 * For each day, the platform's figure for the group to which it belongs. Undefined for intervals that the platform
 * doesn't report.
 */
export function platformRetention(
  days: readonly string[],
  interval: number,
  retention: OverwolfDashboard['retention'] | undefined,
): (number | null)[] | undefined {
  if (!isReported(interval)) return undefined
  const { list, endOf } = COHORTS[interval]
  const cohorts = (retention?.[list] ?? []).map((cohort) => ({ ...cohort, end: endOf(cohort.cohortDate) }))
  return days.map((day) => cohorts.find(({ cohortDate, end }) => cohortDate <= day && day < end)?.percent ?? null)
}
