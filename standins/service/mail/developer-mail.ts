import type { Service } from '../topics.ts'
import type { Letter } from './records.ts'

/** Sends a mail to all players with the developers' badge. */
export function mailDevelopers({ people, mailbox }: Pick<Service, 'people' | 'mailbox'>, letter: Letter) {
  for (const { userId, email } of people.developers()) if (email) mailbox.send(userId, email, letter)
}
