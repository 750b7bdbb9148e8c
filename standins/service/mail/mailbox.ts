/*
 * Stores each letter as a mail with an id, a recipient and a time, instead of handing it to a mail
 * server. Sending also trims the table, so it never needs a separate clean-up.
 */
import { randomUUID } from 'node:crypto'
import type { Store } from '../data/store.ts'
import type { Player } from '../people/records.ts'
import type { Letter, Mail } from './records.ts'

export type Mailbox = ReturnType<typeof createMailbox>

const MAX_MAILS = 500

/** All mails that the service sends. They stay on this computer, where a page shows them. */
export function createMailbox({ store, now }: { store: Store; now: () => number }) {
  const mails = store.table<Mail>('mails', ({ mailId }) => mailId)

  return {
    send(userId: string, to: string, letter: Letter) {
      const mail = mails.put({ mailId: randomUUID(), userId, to, ...letter, sentAt: new Date(now()).toISOString() })
      // Rows come oldest first. With 501 mails the slice holds the single oldest one, and with 500
      // or fewer it is empty.
      const old = new Set(mails.all().slice(0, -MAX_MAILS))
      if (old.size > 0) mails.remove((each) => old.has(each))
      return mail
    },
    newestFirst: () => mails.all().toReversed(),
    forget(player: Player) {
      mails.remove(({ userId }) => userId === player.userId)
    },
  }
}
