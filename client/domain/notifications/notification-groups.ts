/*
 * Splits a list of notifications into named groups by read state and age, judged against a single
 * moment per call. The order of GROUPS is the order of the result.
 */
import { midnight } from '../../core/time/relative-time.ts'
import type { AppNotification } from './notification-api.ts'

const GROUPS = ['new', 'today', 'thisWeek', 'earlier'] as const
export type NotificationGroup = (typeof GROUPS)[number]

const DAYS_THIS_WEEK = 6

/** Unread ones stand first, however old they are; empty groups are left out. */
export function groupNotifications(items: readonly AppNotification[]) {
  const now = new Date()
  const groupOf = ({ readAt, createdAt }: AppNotification): NotificationGroup => {
    if (!readAt) return 'new'
    const date = new Date(createdAt)
    if (date >= midnight(now)) return 'today'
    return date >= midnight(now, DAYS_THIS_WEEK) ? 'thisWeek' : 'earlier'
  }
  // Filtering once per name keeps the items' own order inside each group.
  return GROUPS.map((name) => ({ name, rows: items.filter((item) => groupOf(item) === name) })).filter(
    ({ rows }) => rows.length > 0,
  )
}
