/*
 * Mails one letter after another to active creators who still want this kind of mail, and keeps a
 * record of each broadcast that reached somebody. The record carries the request key, by which a
 * caller can find an earlier broadcast before sending again. One broadcast runs at a time for each
 * object made here.
 */
import { randomUUID } from 'node:crypto'
import { setImmediate as breathe } from 'node:timers/promises'
import type { Store } from '../data/store.ts'
import { Refusal } from '../http/refusal.ts'
import type { Circulars } from '../mail/circulars.ts'
import type { Letter } from '../mail/records.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { Creators } from './creators.ts'
import type { Broadcast } from './records.ts'

interface BroadcastsOptions {
  store: Store
  people: People
  creators: Creators
  circulars: Circulars
  now: () => number
}

interface Message {
  subject: string
  markdown: string
}

const KIND = 'CREATOR_BROADCAST'

const letterOf = ({ subject, markdown }: Message): Letter => ({
  subject,
  text: markdown,
  isMarkdown: true,
  link: { label: 'Open your creator dashboard', path: '/dashboard' },
})

/** Mails to all members of the creator program, except those who have unsubscribed. */
export function createBroadcasts({ store, people, creators, circulars, now }: BroadcastsOptions) {
  const sent = store.table<Broadcast>('creator-broadcasts', ({ broadcastId }) => broadcastId)
  let isSending = false

  const readers = () =>
    creators
      .memberships('ACTIVE')
      .map(({ userId }) => userId)
      .filter((userId) => circulars.isWanted(userId, KIND))

  return {
    // Leaves out readers without an address, whereas `recipients` in the result of `send` includes
    // them.
    audience: () => readers().filter((userId) => people.emailOf(userId)).length,
    madeBy: (requestKey: string) => sent.find((broadcast) => broadcast.requestKey === requestKey),
    test({ userId }: Player, message: Message) {
      const isSent = circulars.send(userId, KIND, letterOf(message))
      return { sent: isSent ? 1 : 0, skippedNoEmail: isSent ? 0 : 1 }
    },
    async send(message: Message, requestKey: string) {
      // There is no await between this check and setting the flag, so two calls can't both get
      // past it.
      if (isSending) throw new Refusal(409, 'IS_SENDING', 'Another email is going out')
      isSending = true
      try {
        const recipients = readers()
        let count = 0
        for (const userId of recipients) {
          if (circulars.send(userId, KIND, letterOf(message))) count++
          // Lets other requests run between letters. A second broadcast that arrives meanwhile
          // meets the flag and gets 409.
          await breathe()
        }
        const broadcast = {
          broadcastId: randomUUID(),
          requestKey,
          subject: message.subject,
          sentAt: new Date(now()).toISOString(),
          result: { sent: count, recipients: recipients.length, skippedNoEmail: recipients.length - count, failed: 0 },
        }
        // A broadcast that reached nobody isn't stored, so `madeBy` doesn't find its key and the
        // same request can be tried again.
        return count > 0 ? sent.put(broadcast) : broadcast
      } finally {
        isSending = false
      }
    },
  }
}
