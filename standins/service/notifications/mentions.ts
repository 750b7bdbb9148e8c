import { whomNamedIn } from '../people/named.ts'
import type { People } from '../people/people.ts'
import type { Player } from '../people/records.ts'
import type { Notifications } from './notifications.ts'
import type { Quoted } from './records.ts'

interface Mention {
  /** The text that others can read now. */
  text: string | undefined
  /** The text that they could read before. Players named in it were notified then. */
  before?: string | undefined
  type: 'MENTIONED_IN_CONTENT' | 'MENTIONED_IN_COMMENT' | 'MENTIONED_IN_POST'
  notice: `mentionedIn${'Post' | 'Review' | 'Activity' | 'Playlist'}`
  quoted: Quoted
  metadata: Readonly<Record<string, unknown>>
}

/** Notifies players who are named in a text, each only once. Returns who was notified. */
export function tellMentioned(
  { people, notifications }: { people: People; notifications: Notifications },
  author: Player,
  { text, before, type, notice, quoted, metadata }: Mention,
): ReadonlySet<string> {
  notifications.requote(type, quoted, text ?? '')
  const told = new Set(whomNamedIn(people, before).map(({ name }) => name))
  const named = whomNamedIn(people, text).filter(({ name }) => !told.has(name))
  for (const { userId } of named) {
    notifications.notify(userId, {
      type,
      notice,
      body: text ?? '',
      actorId: author.userId,
      metadata,
      quoted,
      oncePerDay: quoted.id,
    })
  }
  return new Set(named.map(({ userId }) => userId))
}
