import type { Service } from '../topics.ts'
import type { Letter } from './records.ts'

/** How many mails one person can cause within a day. The console lists everything. */
const MOST_FROM_ONE = 20

/** Sends a mail about something that a player or guest has reported to all players with the developers' badge. */
export function mailDevelopers(
  { people, mailbox, dailyCounts }: Pick<Service, 'people' | 'mailbox' | 'dailyCounts'>,
  reporterId: string,
  letter: Letter,
) {
  if (!dailyCounts.allows({ [`mails to developers from ${reporterId}`]: MOST_FROM_ONE })) return
  for (const { userId, email } of people.developers()) if (email) mailbox.send(userId, email, letter)
}
