/*
 * Turns a notification into the words that a row shows and a screen reader speaks, from its
 * metadata where that carries a summary, and from its plain title and body otherwise.
 */
import { flagOf, textOf } from './metadata.ts'
import type { AppNotification } from './notification-api.ts'

type Translate = (key: string) => string

export interface NotificationWords {
  /** Who or what it is about, before the rest. */
  subject: string
  summary: string
  detail: string
  /** All of it in one line, for a screen reader. */
  spoken: string
}

export function wordsOf(notification: AppNotification, t: Translate): NotificationWords {
  const { type, title, metadata, actor } = notification
  const isAchievement = type === 'ACHIEVEMENT'
  const summary = isAchievement ? t('notifications.row.achievementUnlocked') : textOf(metadata, 'summary')
  const body = flagOf(metadata, 'gifOnly') ? '' : notification.body
  const known = actor?.displayName || (isAchievement ? title : textOf(metadata, 'subject'))
  // Without a summary no unknown actor is named: the subject may stay empty, the body moves up to
  // be the summary, and the title alone is spoken.
  if (!summary) return { subject: known ?? '', summary: body || title, detail: '', spoken: title }
  const subject = known || t('notifications.row.unknownActor')
  return { subject, summary, detail: body, spoken: [subject, summary, body].filter(Boolean).join(' ') }
}
