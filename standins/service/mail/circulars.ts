/*
 * Gives a mass mail its unsubscribe link, and turns an opened link into a changed preference. A
 * token stands for one player and one kind of mail, so ending a kind needs no session. Sending
 * doesn't look at the preferences, so a caller has to ask about them first.
 */
import { randomBytes } from 'node:crypto'
import type { Store } from '../data/store.ts'
import type { Preferences } from '../notifications/preferences.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { Mailbox } from './mailbox.ts'
import type { Letter, UnsubscribeLink } from './records.ts'

export type Circulars = ReturnType<typeof createCirculars>

interface CircularsOptions {
  store: Store
  people: People
  preferences: Preferences
  mailbox: Mailbox
}

/** Mails to many readers at once. Each copy has a link that ends this kind of mail for its reader. */
export function createCirculars({ store, people, preferences, mailbox }: CircularsOptions) {
  const links = store.table<UnsubscribeLink>('unsubscribe-links', ({ token }) => token)

  function linkOf(userId: string, kind: string) {
    // Later mails of the same kind reuse the token. That keeps the links in old mails working, and
    // the table grows by one row for each player and kind instead of one for each mail.
    const known = links.find((link) => link.userId === userId && link.kind === kind)
    return known ?? links.put({ token: randomBytes(24).toString('base64url'), userId, kind })
  }

  return {
    isWanted: (userId: string, kind: string) => preferences.isWanted(userId, kind, 'email'),
    /** Returns whether the player has an address. */
    send(userId: string, kind: string, letter: Letter): boolean {
      const email = people.emailOf(userId)
      if (!email) return false
      const { token } = linkOf(userId, kind)
      mailbox.send(userId, email, { ...letter, unsubscribePath: `/unsubscribe?token=${token}` })
      return true
    },
    knows: (token: string) => links.get(token) !== undefined,
    end(token: string): boolean {
      const link = links.get(token)
      // The link stays in the table, so posting the form a second time still answers true instead
      // of "unknown".
      if (link) preferences.change(link, link.kind, { emailEnabled: false })
      return link !== undefined
    },
    forget(player: Player) {
      // Tokens in mails that were already delivered are unknown from here on.
      links.remove(({ userId }) => userId === player.userId)
    },
  }
}
