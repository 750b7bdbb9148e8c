import { randomBytes } from 'node:crypto'
import type { DailyCounts } from '../data/daily-counts.ts'
import type { Store } from '../data/store.ts'
import { Refusal, notFound } from '../http/refusal.ts'
import type { Notifications } from '../notifications/notifications.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import { addressChanged, confirmAddress } from './letters.ts'
import type { Mailbox } from './mailbox.ts'
import type { EmailLink } from './records.ts'

interface AccountEmailOptions {
  store: Store
  people: People
  mailbox: Mailbox
  notifications: Pick<Notifications, 'signal'>
  dailyCounts: DailyCounts
  now: () => number
}

const LINK_MS = 24 * 3_600_000
/** The address may belong to somebody who has never asked for a link. */
const LINKS_A_DAY = { byPlayer: 10, toAddress: 20 }

/** Mail to "sam+games@mail.example" reaches "sam@mail.example", too. */
const inboxOf = (email: string) => email.toLowerCase().replace(/\+[^@]*/, '')

/** The players' email addresses. A new one is only used after the player has opened the link that was sent to it. */
export function createAccountEmail({ store, people, mailbox, notifications, dailyCounts, now }: AccountEmailOptions) {
  const links = store.table<EmailLink>('email-links', ({ token }) => token)

  const forget = ({ userId }: Pick<Player, 'userId'>) => void links.remove((link) => link.userId === userId)

  const statusOf = ({ userId, email }: Player) => ({
    email: email ?? null,
    pendingEmail: links.find((link) => link.userId === userId && link.email !== email)?.email ?? null,
    editable: true,
  })

  function refuseTooMany({ userId }: Player, email: string) {
    const isFine = dailyCounts.allows({
      [`links asked by ${userId}`]: LINKS_A_DAY.byPlayer,
      [`links to ${inboxOf(email)}`]: LINKS_A_DAY.toAddress,
    })
    if (!isFine) throw new Refusal(429, 'TOO_MANY_MAILS', 'There were many mails today, try again tomorrow')
  }

  return {
    statusOf,
    /** Requesting a mail for the present address cancels an unfinished change to another. */
    ask(player: Player, email: string) {
      const { userId } = player
      if (email !== player.email) refuseTooMany(player, email)
      links.remove((link) => link.userId === userId && link.email !== email)
      if (email !== player.email) {
        const token = randomBytes(24).toString('base64url')
        links.put({ token, userId, email, expiresAt: new Date(now() + LINK_MS).toISOString() })
        mailbox.send(userId, email, confirmAddress(player.displayName, token))
      }
      return statusOf(player)
    },
    /** Confirms the address. The link can be opened again, for example because the first answer was lost. */
    confirm(token: string) {
      const link = links.get(token)
      if (!link) throw notFound('link')
      const { userId, email, displayName } = people.find(link.userId)
      if (email === link.email) return
      if (Date.parse(link.expiresAt) <= now()) throw new Refusal(410, 'EXPIRED', 'This link has expired')
      people.change(link, { email: link.email })
      notifications.signal(userId, 'USER_UPDATED')
      // Warns the old address, because somebody who has stolen an account would change this first.
      if (email) mailbox.send(userId, email, addressChanged(displayName))
    },
    forget,
  }
}
