import type { Service } from '../topics.ts'
import type { Letter } from './records.ts'

/** Whoever wears the developers' badge hears of all that players report. */
export function mailDevelopers({ people, mailbox }: Pick<Service, 'people' | 'mailbox'>, letter: Letter) {
  for (const { userId, email } of people.developers()) if (email) mailbox.send(userId, email, letter)
}
